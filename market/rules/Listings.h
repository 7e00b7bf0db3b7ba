// Finds what a symbol stands for, in all its spellings, and the chains of an underlying.
#pragma once
#include "market/rules/Listing.h"

struct ChainRow {
    std::string symbol, underlying;
    int expiry = 0; // yyyymmdd
    double strike = 0;
    char side = 0;
    int interest = 0;
    std::string code;
};

class Listings {
public:
    explicit Listings(uint64_t seed) : m_seed(seed) {}

    std::optional<Listing> Find(std::string_view symbol, int64_t now) const;                        // none when no feed knows it
    std::vector<ChainRow> Chain(std::string_view kind, std::string_view symbol, int64_t now) const; // kinds as in protocol.md
    // The contract for which a name stands now that it no longer means `held`: "ES 1!" rolls, "IBM LT" is next year's, and
    // a split or a month's new strikes change what "SPL FI" means. Asked once a day.
    std::optional<Listing> Successor(std::string_view name, const Listing& held, int64_t now) const;
    std::string Convert(std::string_view text, int64_t now) const; // "" when there is no other name

    // The stocks and indices that whole-market lists name.
    static std::span<const char* const> Known();

private:
    Listing Root(std::string_view symbol) const;
    std::optional<Listing> FindContract(std::string_view root, std::string_view code, std::string_view ending, int64_t now) const;
    Listing Future(std::string_view root, std::string_view ending, Contract contract) const;
    std::optional<Listing> Position(std::string_view root, std::string_view ending, int position, int64_t now) const;
    Listing Option(const Listing& underlying, Contract contract, char side, double strike, int64_t now) const;
    double MiddleStrike(const Listing& underlying, int64_t now) const;

    uint64_t m_seed;
};

Contract MonthlyContract(int year, int month);                                    // ends on the third Friday
std::vector<Contract> OpenContracts(std::string_view root, int today, int count); // the next months in which the root has one
