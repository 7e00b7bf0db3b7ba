#include "vantriq/include/Requests.h"

#include "vantriq/PricedOption.h"
#include "vantriq/include/Vantriq.h"

#include <algorithm>
#include <bit>
#include <cstdio>
#include <cstring>
#include <memory>

namespace {

constexpr int kOldestCaller = 4, kBuild = 7;
constexpr double kYearsPerDay = 1 / 365.0;

std::unique_ptr<CVantriq> s_vantriq;

char Kind(char type) { return type >= 'A' && type <= 'Z' ? char(type + 32) : type; }
double Middle(double bid, double ask) { return (bid + ask) / 2; }

double Percent(double fraction) { return fraction == kPricingError ? fraction : fraction * 100; }

double ImpliedVolatility(const VantriqData& data, double S) {
    static constexpr double kNone = kPricingError;
    const double price = (data.validFlags & 3) == 3 ? Middle(data.optionBid, data.optionAsk)
                         : data.validFlags & 1      ? data.optionBid
                         : data.validFlags & 2      ? data.optionAsk
                                                    : kNone;
    if (price == kNone) return kPricingError;
    return Percent(
        s_vantriq->GBlackScholesImpliedVolatility(Kind(data.type), S, data.strike, data.daysToExpiration * kYearsPerDay, data.rate, price));
}

bool AreSame(const OptionTerms& a, const OptionTerms& b) {
    // Bits, as zeros of either sign give other results.
    const auto same = [](double one, double other) { return std::bit_cast<uint64_t>(one) == std::bit_cast<uint64_t>(other); };
    return same(a.S, b.S) && same(a.X, b.X) && same(a.T, b.T) && same(a.r, b.r) && same(a.b, b.b) && same(a.v, b.v);
}

// Callers ask for an option's numbers one after the other.
const PricedOption& Priced(const OptionTerms& terms) {
    static PricedOption s_last{OptionTerms{}};
    if (!AreSame(s_last.Terms(), terms)) s_last = PricedOption(terms);
    return s_last;
}

double Analytics(int request, const VantriqData& data) {
    const char kind = Kind(data.type);
    const double S = Middle(data.underlyingBid, data.underlyingAsk), X = data.strike;
    const OptionTerms terms{S, X, data.daysToExpiration * kYearsPerDay, data.rate, data.carry, data.volatility * 0.01};
    switch (request) {
    case kTheoreticalPrice: return Priced(terms).Price(kind);
    case kImpliedVolatility: return ImpliedVolatility(data, S);
    case kDelta: return std::clamp(Priced(terms).Delta(kind) * 100, -100.0, 100.0);
    case kGamma: return Priced(terms).Gamma();
    case kTheta: return Priced(terms).Theta(kind) * kYearsPerDay;
    case kVega: return Priced(terms).Vega();
    case kRho: return Priced(terms).Rho(kind) * 0.01;
    case kIntrinsicValue: return s_vantriq->IntrinsicValue(kind, X, data.underlyingLast);
    case kPremium: return s_vantriq->Premium(kind, X, data.underlyingLast, Middle(data.optionBid, data.optionAsk));
    case kEdge: return Edge(Priced(terms).Price(kind), int(data.validFlags), data.optionBid, data.optionAsk);
    default: return kPricingError;
    }
}

bool Answer(double* out, double value) {
    if (out) *out = value;
    return out && value != kPricingError;
}

bool IsPossible(const VantriqData* data) {
    return s_vantriq && data && (Kind(data->type) == 'c' || Kind(data->type) == 'p') && !(data->volatility < 0);
}

} // namespace

bool Kvr_VantriqInit(int version) {
    if (version < kOldestCaller) return false;
    if (!s_vantriq) s_vantriq = std::make_unique<CVantriq>();
    return true;
}

void Kvr_VantriqExit() { s_vantriq.reset(); }

void Kvr_VantriqGetVersion(char* buffer, unsigned int size) {
    if (!buffer || !size) return;
    char text[64] = "Kvr_Vantriq Not Initialized.";
    if (s_vantriq) std::snprintf(text, sizeof text, "Zentrik Vantriq DLL  Build %d, Created on %s.", kBuild, "05/07/2001");
    const size_t length = std::strlen(text) + 1;
    if (size < length)
        *buffer = 0;
    else
        std::memcpy(buffer, text, length);
}

bool Kvr_VantriqRequestAnalytics(int request, VantriqData* data, double* out) {
    return Answer(out, IsPossible(data) ? Analytics(request, *data) : kPricingError);
}

bool Kvr_VantriqRequestAnalytics2(int request, VantriqData* data, double* out) {
    return Answer(out, IsPossible(data) && request == kImpliedVolatility ? ImpliedVolatility(*data, data->underlyingLast) : kPricingError);
}

bool Kvr_VantriqRequestVolatility(VolatilityData* data, double* out) {
    if (!s_vantriq || !data) return Answer(out, kPricingError);
    const double S = Middle(data->underlyingBid, data->underlyingAsk), T = data->daysToExpiration * kYearsPerDay;
    double sum = 0;
    for (const auto& option : data->options) {
        const double v = Percent(
            s_vantriq->GBlackScholesImpliedVolatility(Kind(option.type), S, option.strike, T, data->rate, Middle(option.bid, option.ask)));
        if (v == kPricingError) return Answer(out, kPricingError);
        sum += v;
    }
    return Answer(out, sum / std::size(data->options));
}
