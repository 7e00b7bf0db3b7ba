// Prices of options and their sensitivities. Every member is a function of its arguments alone; nothing is checked, so impossible
// arguments give infinity or NaN. An option kind other than 'c' and 'p' gives kPricingError.
//
// S underlying price, F futures price, X strike, T years to expiration, r risk-free rate, b cost of carry, q dividend yield,
// v volatility; rates and volatilities are fractions a year.
#pragma once

class CVantriq {
public:
    double GBlackScholes(char kind, double S, double X, double T, double r, double b, double v) const;
    double GDelta(char kind, double S, double X, double T, double r, double b, double v) const;
    double GGamma(double S, double X, double T, double r, double b, double v) const;            // times 100
    double GTheta(char kind, double S, double X, double T, double r, double b, double v) const; // a year
    double GVega(double S, double X, double T, double r, double b, double v) const;             // times 0.01
    double GRho(char kind, double S, double X, double T, double r, double b, double v) const;
    double IntrinsicValue(char kind, double X, double S) const;        // 0 for another kind
    double Premium(char kind, double X, double S, double price) const; // price less intrinsic value
    double Edge(char kind, int flags, double S, double bid, double ask, double X, double T, double r, double b, double v) const;
    // Of a European option without dividends. 0 for a price that even the lowest volatility exceeds.
    double GBlackScholesImpliedVolatility(char kind, double S, double X, double T, double r, double price) const;

private:
    friend struct VantriqModels; // tests
    double ND(double x) const;
    double CND(double x) const;
    double CBND(double a, double b, double rho) const;
    double Sgn(double x) const;
    double Max(double a, double b) const;

    double BlackScholes(char kind, double S, double X, double T, double r, double v) const;
    double Black76(char kind, double F, double X, double T, double r, double v) const;
    double Merton73(char kind, double S, double X, double T, double r, double q, double v) const;
    double GarmanKolhagen(char kind, double S, double X, double T, double r, double foreignRate, double v) const;
    double French(char kind, double S, double X, double T, double tradingTime, double r, double b, double v) const;
    double GCarry(char kind, double S, double X, double T, double r, double b, double v) const;
    double ConvertPutValueToCallValue(double put, double S, double X, double T, double r) const;
    double ConvertCallValueToPutValue(double call, double S, double X, double T, double r) const;
    double GBlackScholesImpliedVolatilityCall(double S, double X, double T, double r, double price) const;

    // American options: Barone-Adesi and Whaley (1987), Bjerksund and Stensland (1993).
    double BAWAmericanApprox(char kind, double S, double X, double T, double r, double b, double v) const;
    double BAWAmericanCallApprox(double S, double X, double T, double r, double b, double v) const;
    double BAWAmericanPutApprox(double S, double X, double T, double r, double b, double v) const;
    double Kc(double X, double T, double r, double b, double v) const; // where the holder exercises at once
    double Kp(double X, double T, double r, double b, double v) const;
    double WhaleyPrice(char kind, double S, double X, double T, double r, double b, double v) const;
    double CriticalPrice(char kind, double X, double T, double r, double b, double v) const;
    double BSAmericanApprox(char kind, double S, double X, double T, double r, double b, double v) const;
    double BSAmericanCallApprox(double S, double X, double T, double r, double b, double v) const;
    double phi(double S, double T, double gamma, double H, double I, double r, double b, double v) const;

    // An American call on a stock that pays the dividend d at t1, and the stock price that belongs to a price of it.
    double RollGeskeWhaley(double S, double X, double t1, double T2, double r, double d, double v) const;
    double ImpliedRollGeskeWhaleyStockPrice(double epsilon, double high, double low, double X, double t1, double T2, double r, double d,
                                            double v, double price) const;

    // An option on a commodity future with moving convenience yield and rates (1998): bond price Pt, futures price FT, volatilities,
    // correlations and reversion speeds of spot (S), convenience yield (E) and forward rate (F).
    double MiltersenSwartz(char kind, double Pt, double FT, double X, double t1, double T2, double vS, double vE, double vF, double rhoSE,
                           double rhoSF, double rhoEF, double kappaE, double kappaF) const;
};
