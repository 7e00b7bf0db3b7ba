// Filters of chain requests such as "IBM *(JAN2007 STRIKE>:40 STRANGE<:60)", kept by month. Owned by a connection or the subscriptions.
#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// What a filter may ask of an option, future or spread.
struct ChainValues {
    std::optional<double> volume, openInterest, strike;
    std::optional<int32_t> expiry; // YYYYMMDD, or only the year
    char monthCode = '*';          // A to L calls and futures, M to X puts
    int symbolKind = 0;
    int underlyingYear = 0;
    char underlyingMonthCode = 0;
    char exchange = 0; // of a regional quote
    int side = 0;
    std::string suffix;
    bool partial = false; // of an update: what it lacks counts as met
};

struct CDkExtwc {
    enum Comparison { AtLeast = 1, Greater, AtMost, Less, Equal, NotEqual };
    enum class Subject { Volume, OpenInterest, Year, Strike, Exchange, Side, Underlying, Suffix };
    struct Criterion {
        Subject subject = Subject::Volume;
        Comparison comparison = Equal;
        int32_t value = 0;
        int month = 0;    // of the underlying
        std::string text; // of the suffix
        bool operator==(const Criterion&) const = default;
    };

    char monthCode = '*';
    std::vector<Criterion> criteria;
    bool operator==(const CDkExtwc&) const = default;
};

int MonthOfCode(char code); // 0 for "*", -2 for no code

class CContMonths {
public:
    static constexpr int kTaken = 1, kRefused = 0, kNoFilter = -10;

    // Both answer the number of entries: a month has one for its calls and one for its puts.
    int AddFilter(std::string_view request);
    int RemoveFilter(std::string_view request);

    int MatchRecord(const ChainValues& values) const; // only kTaken passes
    int GetCount() const;

private:
    std::array<std::optional<std::vector<CDkExtwc>>, 13> m_slots; // any month, then January to December
};
