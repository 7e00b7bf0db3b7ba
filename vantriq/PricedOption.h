// A European option at one volatility. Its price and sensitivities share all that is costly: logarithm, root and distributions.
#pragma once
#include "vantriq/European.h"
#include "vantriq/Normal.h"

// As in CVantriq.
struct OptionTerms {
    double S, X, T, r, b, v;
};

class PricedOption {
public:
    explicit PricedOption(const OptionTerms& terms)
        : m_terms(terms), m_option(terms.S, terms.X, terms.T, terms.r, terms.b), m_n1(m_option.D1(terms.v)), m_n2(m_option.D2(terms.v)) {}

    const OptionTerms& Terms() const { return m_terms; }
    double Price(char kind) const;
    double Delta(char kind) const;
    double Gamma() const;
    double Theta(char kind) const;
    double Vega() const;
    double Rho(char kind) const;
    double Carry(char kind) const;

private:
    OptionTerms m_terms;
    European m_option;
    Normal m_n1, m_n2; // at d1 and d2
};

double Edge(double value, int flags, double bid, double ask);
