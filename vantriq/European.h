// The parts of the European formula that don't depend on the volatility, since the search for it asks a hundred times.
#pragma once
#include <cmath>

struct European {
    European(double S, double X, double T, double r, double b)
        : time(T), root(std::sqrt(T)), carry(b), logRatio(std::log(S / X)), carried(std::exp((b - r) * T)), spot(S * carried),
          strike(X * std::exp(-r * T)) {}

    double D1(double v) const { return (logRatio + (carry + v * v / 2) * time) / (v * root); }
    double D2(double v) const { return D1(v) - v * root; }

    double time, root, carry, logRatio;
    double carried;      // what is left of one share when its yield is taken out
    double spot, strike; // both as of today
};
