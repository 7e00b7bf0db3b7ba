#include "ravolt/quotes/FieldText.h"

#include "ECommon/EPrice.h"
#include "ECommon/ExactPrice.h"
#include "ECommon/Globals.h"
#include "client/include/SnapshotUnits.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/quotes/LiveRows.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

// How a value becomes a text.
enum class Form : uint8_t {
    Nothing,
    // From the set
    Library, // as the client library writes it
    Units,   // as a price of the field's type, without sign or unit
    Unsigned,
    Thousands, // in full
    Decimal,
    SignedDecimal,
    Cents,
    Digits8,
    Hex8,
    YesNo,
    Date,
    DateTime,
    Currency,
    ExchangeName,
    TypeNumber,
    // From the row
    Title,
    Symbol,
    Prefix,
    Index,
    OwnText,
    // From a number of the row; keep these last
    Whole,
    Shares,
    AllDigits,
    TwoPlaces,
    Amount,
    Percent,
    OwnPrice,
    EnteredPrice,
    OwnDate,
    Bounded2, // "High" or "Low" where an option model runs away
    Bounded4,
    BoundedPercent
};
using enum Form;

enum class Sign : uint8_t { None, First, Last, OfNumber, OfValue, MinusOrPlus, BothPivots };

enum Flag : uint8_t {
    kLeft = 1,
    kLeftInSheet = 2,
    kPrice = 4,            // takes the window's number of decimals
    kSignInOptions = 8,    // the option view has fewer sign rules
    kSignedForOptions = 16 // its export writes these with a sign, and all other prices with two decimals
};

// The windows in which a field keeps its leading zeros, whatever their switch says.
constexpr uint8_t Bit(QuoteWindow window) { return uint8_t(1 << int(window)); }
constexpr uint8_t kSheet = Bit(QuoteWindow::Sheet), kOptions = Bit(QuoteWindow::OptionView), kBar = Bit(QuoteWindow::SnapshotBar),
                  kAll = 255;

struct Rule {
    FieldId id = Field::None;
    Form screen = Library, exported = Units;
    uint8_t flags = 0;
    uint8_t keepsZeros = 0;
    Sign sign = Sign::None;
};

// clang-format off
constexpr Rule kRules[] = {
    // id                      screen          export          flags, keeps zeros, sign
    {Field::None,              Nothing,        Nothing},
    {Snap::Symbol,             Symbol,         Symbol,         kLeft, kAll},
    {Snap::Title,              Title,          Title,          kLeft, kAll},
    {Field::Exchange,          Prefix,         Prefix,         kLeft, kAll},
    {Field::Index,             Index,          Index},
    {Field::PriceType,         TypeNumber,     TypeNumber},
    {Snap::Category,           Library,        Library,        kLeftInSheet, kAll},
    {Snap::Currency,           Currency,       Currency},
    {Snap::Industry,           Library,        Library,        kLeft, kAll},
    {Snap::Sector,             Library,        Library,        kLeft, kAll},
    {Snap::HotlistRank,        Whole,          Whole},
    {Snap::HotlistValue,       OwnText,        OwnText},

    {Snap::Net,                Library,        Units,          kPrice | kSignInOptions | kSignedForOptions, 0, Sign::First},
    {Snap::NetPercent,         Library,        SignedDecimal,  kSignInOptions | kSignedForOptions, kAll, Sign::OfNumber},
    {Snap::NetSinceOpen,       Library,        Units,          kPrice, 0, Sign::First},
    {Snap::NetSinceOpenPercent, Library,       SignedDecimal,  0, kSheet, Sign::OfNumber},
    {Snap::TickHistory,        Library,        Library,        kSignInOptions, 0, Sign::Last},
    {Snap::TickMagnitude,      Library,        Library,        kSignInOptions, 0, Sign::First},
    {Snap::DayValue,           Library,        Thousands},
    {Snap::BestBidTick,        Library,        Units,          0, 0, Sign::OfValue},
    {Snap::BestAskTick,        Library,        Units,          0, 0, Sign::OfValue},
    {Field::Tidx,              TwoPlaces,      TwoPlaces,      0, 0, Sign::MinusOrPlus},
    {Field::Kod,               TwoPlaces,      TwoPlaces,      0, 0, Sign::MinusOrPlus},
    {Field::Tkod,              TwoPlaces,      TwoPlaces,      0, 0, Sign::BothPivots},

    {Snap::InRange,            Library,        Library,        0, kSheet | kOptions | kBar},
    {Snap::InYearRange,        Library,        SignedDecimal,  kSignedForOptions, kSheet | kOptions | kBar},
    {Snap::YearNetPercent,     Library,        SignedDecimal,  0, kBar},
    {Snap::TwentyDayNetPercent, Library,       SignedDecimal,  0, kSheet | kBar},
    {Snap::FiveDayNetPercent,  Library,        SignedDecimal,  0, kSheet | kBar},
    {Snap::Carried(159),       Library,        SignedDecimal,  0, kSheet},
    {Snap::ShortInterestToFloat, Library,      SignedDecimal},
    {Snap::GapPercent,         Library,        SignedDecimal},
    {Snap::UnfilledGap,        Library,        SignedDecimal},
    {Snap::AskToBidVolume,     Library,        Units,          0, kBar},
    {Snap::UpMinusDownVolume,  Library,        Units,          0, kBar},
    {Snap::UpToDownVolume,     Library,        Units,          0, kBar},

    {Snap::Sizes,              Library,        Library,        0, kAll},
    {Snap::OpenTime,           DateTime,       DateTime,       0, kAll},
    {Snap::CloseTime,          DateTime,       DateTime,       0, kAll},
    {Snap::TradingDay,         Date,           Date,           0, kAll},
    {Snap::CurrentDay,         Digits8,        Units,          0, kAll},
    {Snap::NextDay,            Digits8,        Units,          0, kAll},
    {Snap::RollTime,           Digits8,        Units,          0, kAll},
    {Snap::MarketStatus,       Hex8,           Units,          0, kAll},
    {Snap::Status,             Hex8,           Units,          0, kAll},
    {Snap::InPreMarket,        YesNo,          Units},
    {Snap::IsOpen,             YesNo,          Units},
    {Snap::ClearDown,          YesNo,          Units},

    {Field::Shares,            Shares,         Shares,         0, kAll},
    {Field::Basis,             EnteredPrice,   EnteredPrice},
    {Field::PositionDate,      OwnDate,        OwnDate,        0, kAll},
    {Field::Profit,            Amount,         TwoPlaces,      0, kAll},
    {Field::ProfitPercent,     Percent,        Percent,        0, kAll},
    {Field::ProfitToday,       Amount,         TwoPlaces,      0, kAll},
    {Field::Commission,        Amount,         TwoPlaces,      0, kAll},
    {Field::Multiplier,        Whole,          Whole},
    {Field::Value,             Amount,         TwoPlaces,      0, kAll},
    {Field::Cost,              Amount,         TwoPlaces,      0, kAll},
    {Field::Stop,              EnteredPrice,   EnteredPrice},
    {Field::Risk,              Amount,         TwoPlaces,      0, kAll},
    {Field::RiskPoints,        OwnPrice,       TwoPlaces},
    {Field::RiskPercent,       Percent,        Percent,        0, kAll},

    {Field::OptionType,        OwnText,        OwnText,        0, kAll},
    {Field::Expiration,        OwnText,        OwnText,        0, kAll},
    {Field::Strike,            TwoPlaces,      TwoPlaces},
    {Field::TimeValue,         TwoPlaces,      Bounded2},
    {Field::IntrinsicValue,    Bounded2,       Bounded2},
    {Field::TheoreticalValue,  Bounded2,       Bounded2},
    {Field::VolatilityChange,  BoundedPercent, BoundedPercent, 0, kAll},
    {Field::InTheMoneyChance,  BoundedPercent, BoundedPercent, 0, kAll},
};

// Fields that are all alike.
constexpr FieldId kPrices[] = {Snap::Open, Snap::High, Snap::Low, Snap::Last, Snap::PreviousClose, Snap::Bid, Snap::Ask, Snap::BestBid,
    Snap::BestAsk, Snap::Vwap, Snap::AverageHL, Snap::AverageHLC, Snap::AverageOHLC, Snap::AverageOC, Snap::ContractHigh, Snap::ContractLow,
    Snap::ExtendedLast};
constexpr FieldId kCounts[] = {Snap::Volume, Snap::OpenInterest, Snap::TradeSize, Snap::BidSize, Snap::AskSize, Snap::BestBidSize,
    Snap::BestAskSize, Snap::Ticks, Snap::AverageVolume, Snap::BlockVolume, Snap::BlockTrades, Snap::VolumeAtAsk, Snap::TicksAtAsk,
    Snap::VolumeAtBid, Snap::TicksAtBid, Snap::ValueAtAsk, Snap::ValueAtBid, Snap::UpVolume, Snap::UpTicks, Snap::UpValue,
    Snap::DownVolume, Snap::DownTicks, Snap::DownValue, Snap::IndustryCode, Snap::Carried(87)};
constexpr FieldId kExchanges[] = {Snap::TradeExchange, Snap::BidExchange, Snap::AskExchange, Snap::BestBidExchange, Snap::BestAskExchange};
constexpr FieldId kTimes[] = {Snap::TradeTime, Snap::TradeDate, Snap::SinceTrade, Snap::BidTime, Snap::AskTime, Snap::FinancialsDate};
constexpr FieldId kComments[] = {Field::Comment, Field::Comment2, Field::Comment3, Field::Comment4, Field::Comment5};
constexpr FieldId kInternal[] = {Snap::Subcategory, Snap::ServerKey, Snap::SymbolHandle, Snap::Serial};
constexpr FieldId kOptionRatios[] = {Field::ImpliedVolatility, Field::PreviousVolatility, Field::Delta, Field::Gamma, Field::Theta,
    Field::Vega, Field::Rho, Field::BidEdge, Field::AskEdge};
constexpr FieldId kOptionCounts[] = {Field::DaysLeft, Field::GreeksValid, Field::OptionRow, Field::OptionLine};
// clang-format on

constexpr int kLowestId = Field::Comment5;
constexpr auto kRuleOfId = [] {
    std::array<Rule, Snap::FirstServerDefined - kLowestId> table;
    table.fill(Rule()); // with "table{}" gcc 12 leaves zeros in place of the start values as soon as it optimises
    const auto alike = [&](std::span<const FieldId> ids, Rule rule) {
        for (const FieldId id : ids) table[size_t(id - kLowestId)] = rule;
    };
    alike(kPrices, {.flags = kPrice});
    alike(kCounts, {.exported = Unsigned});
    alike(kExchanges, {.screen = ExchangeName, .exported = Library, .flags = kLeftInSheet, .keepsZeros = kAll});
    alike(kTimes, {.exported = Library, .keepsZeros = kAll});
    alike(kComments, {.screen = OwnText, .exported = OwnText, .flags = kLeft, .keepsZeros = kAll});
    alike(kInternal, {.screen = Nothing});
    alike(kOptionRatios, {.screen = Bounded4, .exported = Bounded4});
    alike(kOptionCounts, {.screen = Whole, .exported = Whole});
    for (const Rule& rule : kRules) table[size_t(rule.id - kLowestId)] = rule;
    return table;
}();

Rule RuleOf(const LiveRow& row, FieldId field) {
    if (field < kLowestId) return {.screen = Nothing, .exported = Nothing};
    if (!IsServerDefinedQuoteField(field)) return kRuleOfId[size_t(field - kLowestId)];
    const uint8_t type = row.GetSet() ? row.GetSet()->GetPriceType(field) : uint8_t(kPriceUndefined);
    if (type == kPriceAscii) return {.exported = Library, .flags = kLeftInSheet, .keepsZeros = kAll};
    return {.exported = Library, .flags = uint8_t(type == kPriceWhole ? kPrice : 0)};
}

// Values

std::optional<uint32_t> DWordOf(const SnapshotSet* set, FieldId field) {
    uint32_t value;
    return set && set->GetDWord(field, &value) ? std::optional(value) : std::nullopt;
}

std::optional<double> DoubleOf(const SnapshotSet* set, FieldId field) {
    double value;
    return set && set->GetDouble(field, &value) ? std::optional(value) : std::nullopt;
}

std::optional<double> NumberOfRow(const LiveRow& row, FieldId field) {
    const auto pivot = row.GetPivots().Get(field);
    return pivot ? pivot : row.OwnNumber(field);
}

// Texts

std::string LibraryText(const SnapshotSet& set, FieldId field) {
    char text[LiveRow::kLongestText];
    return set.FillBuff(field, text, sizeof text) ? text : "";
}

std::string WithoutMinusZero(std::string text) {
    if (text.starts_with('-') && text.find_first_not_of("0.", 1) == std::string::npos) text.erase(0, 1);
    return text;
}

std::string Fixed(double value, int decimals) { return WithoutMinusZero(Format("%.*f", decimals, value)); }

std::string Bounded(double value, int decimals, const char* unit = "") {
    if (std::isnan(value)) return "";
    if (std::abs(value) * std::pow(10, decimals) >= INT32_MAX) return value > 0 ? "High" : "Low";
    return Fixed(value, decimals) + unit;
}

// A contract that is over has no quote any more, but its row knows how prices are written.
uint8_t LastPriceType(const LiveRow& row) {
    return row.GetSet() ? row.GetSet()->GetPriceType(Snap::Last) : uint8_t(row.OwnNumber(Field::PriceType).value_or(kPriceDecimal2));
}

std::string NumberText(const LiveRow& row, Form form, double value) {
    switch (form) {
    case Whole: return Fixed(value, 0);
    case Shares: {
        std::string text = Fixed(value, 5);
        text.erase(text.find_last_not_of('0') + 1);
        if (text.ends_with('.')) text.pop_back();
        return text;
    }
    case AllDigits: return ShortestDouble(value);
    case Amount: return FormatThousands(value);
    case Percent: return Fixed(value, 2) + '%';
    case OwnPrice: return PriceDoubleToText(value, LastPriceType(row));
    case EnteredPrice: return ExactPriceToText(value, LastPriceType(row));
    case OwnDate: {
        int year, month, day;
        ETime(uint32_t(value)).GetYMD(year, month, day);
        return Format("%02d/%02d/%02d", month, day, year);
    }
    case Bounded2: return Bounded(value, 2);
    case Bounded4: return Bounded(value, 4);
    case BoundedPercent: return Bounded(value, 2, "%");
    default: return Fixed(value, 2);
    }
}

bool ShowsExchangeCodes() { return Globals().m_LogonSettings.UseZentrik && Globals().m_bAppendExchangeCodeNumbersToStrings; }

std::string SetText(const SnapshotSet& set, Form form, FieldId field) {
    switch (form) {
    case Library: return LibraryText(set, field);
    case TypeNumber: {
        const uint8_t type = set.GetPriceType(Snap::Last);
        return type == kPriceUndefined ? "" : std::to_string(type);
    }
    case YesNo: return DWordOf(&set, field).value_or(0) ? "Y" : "N";
    case Decimal:
    case SignedDecimal:
    case Cents: {
        const auto value = DoubleOf(&set, field);
        if (!value) return "";
        if (form == Cents) return Bounded(*value, 2);
        return (form == SignedDecimal && *value >= 0 ? "+" : "") + ShortestDouble(*value);
    }
    default: break;
    }
    const auto value = DWordOf(&set, field);
    if (!value) return "";
    switch (form) {
    case Units: {
        const uint8_t type = set.GetPriceType(field);
        return PriceToText(int32_t(*value), type == kPriceCommas ? uint8_t(kPriceWhole) : type); // never abbreviated
    }
    case Unsigned: return std::to_string(*value);
    case Thousands: return std::to_string(uint64_t(*value) * 1000);
    case Digits8: return Format("%08d", *value);
    case Hex8: return Format("%08X", *value);
    case Date: return ETime(*value).Format(true, false);
    case DateTime: return ETime(*value).Format(true, true);
    case Currency: return Frame().GetCurrencyName(int(*value));
    case ExchangeName: return LibraryText(set, field) + (ShowsExchangeCodes() ? Format("(%d)", *value) : "");
    default: return "";
    }
}

std::string TextOf(const LiveRow& row, Form form, FieldId field, int line) {
    if (form >= Whole) {
        const auto number = NumberOfRow(row, field);
        return number ? NumberText(row, form, *number) : row.OwnText(field);
    }
    if (const std::string label = row.Label(); !label.empty()) {
        if (form == Title || form == Symbol) return label;
        const auto volume = field == Snap::Volume ? row.OwnNumber(field) : std::nullopt;
        if (!volume) return "";
        return form == Library ? PriceToText64(int64_t(*volume), kPriceCommas) : Fixed(*volume, 0);
    }
    switch (form) {
    case Nothing: return "";
    case Title: return row.GetTitle();
    case Symbol: return GetSymbolWithoutPrefix(row.GetExpr());
    case Prefix: return GetSymbolPrefix(row.GetExpr());
    case Index: return std::to_string(line + 1);
    case OwnText: return row.OwnText(field);
    default: return row.GetSet() ? SetText(*row.GetSet(), form, field) : "";
    }
}

Accent AccentOfSign(double sign) { return sign > 0 ? Accent::High : sign < 0 ? Accent::Low : Accent::None; }
Accent AccentOfCharacter(char sign) { return AccentOfSign((sign == '+') - (sign == '-')); }

Accent SignOf(const LiveRow& row, FieldId field, Sign rule, const std::string& text) {
    switch (rule) {
    case Sign::First: return AccentOfCharacter(text.front());
    case Sign::Last: return AccentOfCharacter(text.back());
    case Sign::OfNumber: return AccentOfCharacter(GetSignChar(text));
    case Sign::OfValue: return AccentOfSign(int32_t(DWordOf(row.GetSet(), field).value_or(0)));
    case Sign::MinusOrPlus: return text.front() == '-' ? Accent::Low : Accent::High;
    case Sign::BothPivots: {
        const Accent index = AccentOfSign(*row.GetPivots().Get(Field::Tidx));
        return index == AccentOfSign(*row.GetPivots().Get(Field::Kod)) ? index : Accent::None;
    }
    case Sign::None: break;
    }
    return Accent::None;
}

// Its order is that of the times.
std::string OrderedText(const SnapshotSet* set, FieldId field, std::string shown) {
    if (shown.empty()) return shown;
    switch (field) {
    case Snap::TradeTime:
    case Snap::BidTime:
    case Snap::AskTime: return Format("%010u ", DWordOf(set, field).value_or(0)) + shown; // a clock doesn't tell the day
    case Snap::SinceTrade: return Format("%12s", shown);                                  // which may be more than 99 hours
    default: return shown;
    }
}

} // namespace

Accent FieldText::AccentOf(FieldId field, bool flashing) const {
    if (hasSignRule) return sign;
    if (!flashing || text.empty() || (field < 0 && !IsPositionField(field) && !IsOptionField(field))) return Accent::None;
    return field == Snap::High ? Accent::High : field == Snap::Low ? Accent::Low : Accent::Change;
}

FieldText ScreenText(const LiveRow& row, FieldId field, const FieldStyle& style, int line) {
    const Rule rule = RuleOf(row, field);
    const SnapshotSet* set = row.GetSet();
    const bool sheet = style.window == QuoteWindow::Sheet, options = style.window == QuoteWindow::OptionView;

    FieldText shown;
    shown.left = ((sheet || options) && rule.flags & kLeft) || (sheet && rule.flags & kLeftInSheet);
    if (field == Snap::Title && style.titleRight && row.Label().empty()) shown.left = false;
    if (set && set->IsClearedDown(field)) return shown;
    shown.text = TextOf(row, rule.screen, field, line);
    if (shown.text.empty()) return shown;

    if (rule.screen >= Whole && !NumberOfRow(row, field)) shown.left = true; // a text in its place
    shown.hasSignRule = rule.sign != Sign::None && (!options || rule.flags & kSignInOptions);
    if (shown.hasSignRule) shown.sign = SignOf(row, field, rule.sign, shown.text);

    const auto price = style.decimals >= 0 && rule.flags & kPrice ? DoubleOf(set, field) : std::nullopt;
    if (price) {
        shown.text = (*price > 0 && shown.text.front() == '+' ? "+" : "") + Fixed(*price, std::min(style.decimals, 4));
    } else if (rule.screen == EnteredPrice ? shown.text.find('.') == std::string::npos && IsFractionalPriceType(LastPriceType(row))
                                           : set && rule.screen == Library && IsFractionalPriceType(set->GetPriceType(field))) {
        shown.fraction = field != Snap::Net || ((sheet || options) && !std::isalpha(uint8_t(shown.text.front())));
    } else if (set && rule.flags & kPrice)
        shown.text = WithCurrencyDecimals(shown.text, row.GetExpr(), set->GetPriceType(field));
    if (!style.leadingZeros && !(rule.keepsZeros & Bit(style.window))) StripLeadingZeros(shown.text);
    return shown;
}

std::string ExportText(const LiveRow& row, FieldId field, const ExportStyle& style, int line) {
    const Rule rule = RuleOf(row, field);
    Form form = rule.exported;
    if (style.window == QuoteWindow::OptionView && (form == Units || form == SignedDecimal))
        form = rule.flags & kSignedForOptions ? SignedDecimal : Cents;
    else if (form == Units && style.decimal)
        form = Decimal;
    else if (form == EnteredPrice && style.decimal)
        form = AllDigits;
    const std::string text = TextOf(row, form, field, line);
    const bool isAbbreviated = IsServerDefinedQuoteField(field) && !text.empty() && std::isalpha(uint8_t(text.back())); // 2.80M
    const auto number = isAbbreviated ? DoubleOf(row.GetSet(), field) : std::nullopt;
    return number ? ShortestDouble(*number) : text;
}

SortKey FieldSortKey(const LiveRow& row, FieldId field) {
    const auto number = [](auto value) { return value && !std::isnan(double(*value)) ? SortKey(double(*value)) : SortKey(); };
    const auto text = [](std::string value) { return value.empty() ? SortKey() : SortKey(std::move(value)); };
    const Form form = RuleOf(row, field).screen;
    const SnapshotSet* set = row.GetSet();
    if (form >= Whole || IsOptionField(field) || field == Snap::HotlistValue) {
        const auto value = NumberOfRow(row, field);
        return value || form != OwnText ? number(value) : text(row.OwnText(field));
    }
    if (form == Title) return text(Lower(row.GetTitle()));
    if (form == TypeNumber) return set ? SortKey(double(set->GetPriceType(Snap::Last))) : SortKey();

    switch (FindQuoteField(field).format) {
    case FieldFormat::Unsorted: return {};
    case FieldFormat::Count: return number(DWordOf(set, field));
    case FieldFormat::Number: return number(DoubleOf(set, field));
    case FieldFormat::Text: return text(OrderedText(set, field, TextOf(row, form, field, 0)));
    case FieldFormat::NonZero: return DWordOf(set, field).value_or(0) ? number(DWordOf(set, field)) : SortKey();
    case FieldFormat::Tick: {
        const uint32_t newest = DWordOf(set, field).value_or(0) & 3; // 1 down, 2 unchanged, 3 up
        return newest ? SortKey(double(newest)) : SortKey();
    }
    case FieldFormat::ServerDefined: {
        const auto value = DoubleOf(set, field);
        return value ? number(value) : text(TextOf(row, form, field, 0));
    }
    }
    return {};
}

char GetSignChar(const std::string& number) {
    const double value = ParseDouble(number);
    return value > 0 ? '+' : value < 0 ? '-' : '\0';
}

std::string FormatThousands(double amount) {
    std::string text = Fixed(amount, 2);
    const size_t point = text.find('.'), first = text.starts_with('-') ? 1 : 0;
    if (point == std::string::npos) return text;
    for (size_t at = point; at > first + 3;) text.insert(at -= 3, 1, ',');
    return text;
}

std::string EditableText(const std::string& symbol, FieldId field, int64_t units, uint8_t priceType) {
    if (Snap::IsInThousands(field)) units *= 1000;
    if (priceType != kPriceCommas) return WithCurrencyDecimals(Trim(PriceToText64(units, priceType)), symbol, priceType);
    const std::string text = FormatThousands(double(units));
    return text.substr(0, text.find('.'));
}

std::string EditableValue(const std::string& symbol, FieldId field, double value, uint8_t priceType) {
    if (IsServerDefinedQuoteField(field)) return ShortestDouble(value);
    return EditableText(symbol, field, std::llround(value / PriceTypeFactor(priceType)), priceType);
}
