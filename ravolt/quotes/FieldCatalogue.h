// The fields that a column or a cell can show, with their names. Layouts store the ids: 0 to 179 are a quote's own (Snap::Id), from 180 on
// the service defines them, and the negative ones are worked out by the program.
#pragma once
#include "client/include/SnapshotIds.h"

#include <string>
#include <vector>

using FieldId = int16_t;

namespace Field {
enum Id : FieldId {
    None = -1, // an empty column or cell
    Index = -2,
    Exchange = -3,
    Comment = -12,
    Comment2 = -103,
    Comment3 = -104,
    Comment4 = -105,
    Comment5 = -106,
    PriceType = -46,

    Shares = -4,
    Basis = -5,
    PositionDate = -6,
    Profit = -7,
    ProfitPercent = -8,
    ProfitToday = -9,
    Commission = -10,
    Multiplier = -11,
    Value = -13,
    Cost = -14,
    Stop = -15,
    Risk = -16,
    RiskPoints = -17,
    RiskPercent = -18,

    AllOptionFields = -20, // a menu item, never a column
    BidEdge = -21,
    AskEdge = -22,
    InTheMoneyChance = -23,
    TheoreticalValue = -24,
    Strike = -25,
    TimeValue = -26,
    GreeksValid = -27,
    IntrinsicValue = -28,
    DaysLeft = -30,
    Theta = -31,
    Vega = -32,
    Gamma = -33,
    Delta = -34,
    Rho = -35,
    Expiration = -36,
    OptionType = -37,
    ImpliedVolatility = -38,
    VolatilityChange = -39,
    PreviousVolatility = -40,
    OptionRow = -41, // no menu offers these two
    OptionLine = -42,

    Tidx = -43,
    Kod = -44,
    Tkod = -45
};
} // namespace Field

// What the values of a field are compared as.
enum class FieldFormat : uint8_t { Unsorted, Count, Number, NonZero, Text, Tick, ServerDefined };

enum class FieldGroup : uint8_t {
    Instrument,
    Prices,
    Trades,
    BidAsk,
    RecentQuotes,
    Indicators,
    BalanceSheet, // from here to Performance they are sub-menus of "Fundamentals"
    Corporate,
    Earnings,
    Operations,
    Ownership,
    Performance,
    Position,
    Option
};

struct QuoteField {
    enum Flag : uint8_t { kAlerts = 1, kZentrikOnly = 2, kArkwellOnly = 4, kNewMenuColumn = 8 };

    FieldId id = Field::None;
    const char* name = "";
    const char* abbreviation = "";
    const char* meaning = ""; // a sentence for hints and help
    FieldFormat format = FieldFormat::Unsorted;
    uint8_t flags = 0;
    FieldGroup group = FieldGroup::Instrument;

    bool AllowsAlerts() const { return flags & kAlerts; }
    bool IsSortable() const { return format != FieldFormat::Unsorted; }
    const char* Title(bool abbreviated) const { return abbreviated && *abbreviation ? abbreviation : name; }
};

const QuoteField& FindQuoteField(FieldId id);            // one with Field::None and empty texts for what the service in use lacks
FieldId FindQuoteFieldIdByName(const std::string& name); // the first of exactly this name
const std::vector<QuoteField>& BuiltInQuoteFields();     // of all services; those that one may define have no id of their own
std::vector<const QuoteField*> QuoteFields();            // of the service in use, in the order of the menus

constexpr FieldId kLastServerDefinedField = 255; // changes are told in bytes
constexpr bool IsServerDefinedQuoteField(FieldId id) { return id >= Snap::FirstServerDefined; }
constexpr bool IsPositionField(FieldId id) { return id <= Field::Shares && id >= Field::RiskPercent && id != Field::Comment; }
constexpr bool IsOptionField(FieldId id) { return id <= Field::AllOptionFields && id >= Field::OptionLine; }
constexpr bool IsCommentField(FieldId id) { return id == Field::Comment || (id <= Field::Comment2 && id >= Field::Comment5); }

bool IsQuoteFieldAvailable(FieldId id);  // does the service in use supply it?
FieldId FieldOfStoredId(FieldId stored); // old layouts have other numbers for some
