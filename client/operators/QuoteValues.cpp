#include "client/operators/QuoteValues.h"

#include "ECommon/EPrice.h"
#include "ECommon/Globals.h"
#include "client/refdata/MarketTime.h"
#include "client/refdata/RefData.h"
#include "client/refdata/Symbology.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Text.h"
#include "quillmod/include/ParsedSymbol.h"

#include <algorithm>
#include <string_view>

std::string DataManagerSymbol(const char* user) {
    std::string symbol = user;
    if (const int mark = Symbology::EndsWithNoCase(symbol, "{D}"); mark >= 0) symbol.resize(size_t(mark));
    return TheRefData().a2z.Map(symbol.c_str());
}

uint8_t PriceTypeOfBaseCode(char code) {
    constexpr struct {
        std::string_view codes;
        uint8_t first; // the following codes have the following types
    } kRows[] = {{"E", 0}, {"IMNOPWXYZ", 11}, {"DCBA", 21}, {"FGHJKLQR", 1}, {"S", 32}, {"U", 33}, {"V", 33}, {"T", 13}};
    for (const auto& row : kRows)
        if (const size_t i = row.codes.find(ToUpper(code)); i != std::string_view::npos) return uint8_t(row.first + i);
    return kPriceDecimal4;
}

bool GetQuotePriceType(const IQuote& quote, uint8_t& type) {
    char code = 0, category = 0;
    if (!quote.GetChar(IQuote::FIELD_BASE_CODE, code)) return false;
    quote.GetChar(IQuote::FIELD_CATEGORY, category);
    const bool equity = category == 'B' && Globals().m_bEnableSetEquityDisplayPrecisionToTwo;
    type = equity ? uint8_t(kPriceDecimal2) : PriceTypeOfBaseCode(code);
    return true;
}

std::string GetQuoteText(const IQuote& quote, IQuote::EFIELD field) {
    char text[256] = {};
    return quote.GetString(field, text, sizeof text) ? text : "";
}

// Hosts take an option's title apart: root, month, strike, side.
static std::string OptionTitle(const IQuote& quote) {
    const auto symbol = ParseSymbol(quote.GetSymbol());
    if (!symbol) return "";
    int side = 0, year = 0, month = 0;
    double strike = 0;
    if (const OptionParts* option = symbol->GetOptionParts()) {
        side = option->side;
        strike = option->strike;
        month = option->month;
        year = option->year;
    } else if (const auto* future = std::get_if<FuturesParts>(&symbol->parts); future && symbol->kind == kSymbolFutureOption) {
        side = future->side;
        strike = future->strike;
        month = future->month;
        year = future->GetYear();
    }
    if (int32_t expiry; quote.GetLong(IQuote::FIELD_EXPIRATION_DATE, expiry) && expiry > 0) {
        year = expiry / 10000;
        month = expiry / 100 % 100;
    }
    quote.GetDouble(IQuote::FIELD_STRIKE, strike);
    if (!side || !year || month < 1 || month > 12) return "";
    const std::string stock = StockOfOption(quote.GetSymbol());
    return Format("%s %s%02d %g %s", stock.empty() ? symbol->root : stock, UpperMonthName(month), year % 100, strike,
                  side == kPut ? "Put" : "Call");
}

std::string GetQuoteTitle(const IQuote& quote) {
    const std::string title = quote.GetBool(IQuote::FIELD_IS_OPTION) ? OptionTitle(quote) : "";
    return title.empty() ? GetQuoteText(quote, IQuote::FIELD_DESCRIPTION) : title;
}

// The titles of some shares with a letter of their class, such as "BRK.B NOV 35 Call", have no year.
static std::string OptionOfTitle(const std::string& title) {
    const std::vector<std::string> words = Split(title, ' ');
    const bool hasYear = words.size() == 4 && words[1].size() == 5, isOption = hasYear || (words.size() == 4 && words[1].size() == 3);
    const int month = isOption ? MonthOfUpperName(words[1].substr(0, 3)) : 0;
    if (!month || (words[3] != "Call" && words[3] != "Put")) return "";
    const int year = hasYear ? ParseInt(words[1].substr(3)) : YearOfNextOption(month);
    return DatedOption(words[0], year, month, ParseDouble(words[2]), words[3] == "Put" ? kPut : kCall);
}

std::vector<std::string> ContractNames(const char* user, const std::string& title) {
    std::vector<std::string> names{DataManagerSymbol(user)};
    if (const std::string option = OptionOfTitle(title); !option.empty()) names.push_back(option);
    return names;
}

int32_t GetQuoteLong(const IQuote& quote, IQuote::EFIELD field) {
    int32_t value = 0;
    quote.GetLong(field, value);
    return value;
}

QuoteTime GetQuoteTime(const IQuote& quote, IQuote::EFIELD field) {
    QuoteTime time;
    if (int32_t utc; quote.GetLong(field, utc) && utc > 0) time.time = UtcToMarket(utc, &time.odd);
    return time;
}

int32_t TimeOfLastPrice(const IQuote& quote) {
    for (const IQuote::EFIELD field : {IQuote::FIELD_LAST_TIME, IQuote::FIELD_TRADE_TIME})
        if (const int32_t time = GetQuoteLong(quote, field)) return time;
    return GetQuoteLong(quote, IQuote::FIELD_RECORD_DATE_TIME); // fixed records of funds have no other
}

uint8_t GetQuoteDelay(const IQuote& quote) {
    return quote.IsRealtime() ? uint8_t(0) : uint8_t(std::clamp(GetQuoteLong(quote, IQuote::FIELD_DELAY), 0, 255));
}
