#include "quillmod/plugins/options/StockOptionNameConverter.h"

#include "platform/core/include/Text.h"
#include "quillmod/include/ParsedSymbol.h"
#include "quillmod/plugins/ForwardingQuote.h"
#include "quillmod/plugins/options/OptionNames.h"
#include "quillmod/quotes/QuoteMgr.h"

#include <utility>

namespace {

std::string WithoutSuffix(const std::string& symbol) {
    const size_t mark = symbol.rfind('=');
    return mark == 0 ? symbol : symbol.substr(0, mark);
}

std::string RootOf(std::string_view name) {
    const size_t blank = name.find(' ');
    return blank == name.npos ? "" : std::string(name.substr(0, blank));
}

std::string NameFromOwnQuote(const IQuote& quote) {
    int32_t expiration = 0;
    double strike = 0;
    char side = 0;
    quote.GetLong(IQuote::FIELD_EXPIRATION_DATE, expiration);
    quote.GetChar(IQuote::FIELD_SIDE, side);
    const int month = expiration / 100 % 100;
    const std::string root = RootOf(quote.GetSymbol());
    if (root.empty() || month < 1 || month > 12 || !quote.GetDouble(IQuote::FIELD_STRIKE, strike) || (side != 'C' && side != 'P'))
        return "";
    return MakeOptionName(root, month, Format("%g", strike), side);
}

} // namespace

bool StockOptionNameConverter::ConvertForDailyBars(const std::string& symbol) {
    if (IsDatedOption(symbol)) return Ask(Mode::DailyFromShortName, symbol, WithoutSuffix(symbol));
    return IsParsedOption(symbol) && Ask(Mode::DailyFromQuote, symbol, WithoutSuffix(symbol));
}

bool StockOptionNameConverter::ConvertToShortName(const std::string& symbol) {
    return (IsDatedOption(symbol) || IsParsedOption(symbol)) && Ask(Mode::ShortName, symbol, WithoutSuffix(symbol));
}

bool StockOptionNameConverter::Ask(Mode mode, const std::string& symbol, const std::string& name) {
    CQuoteMgr* const feed = m_manager.GetQuoteMgr();
    if (m_request || !feed) return false;
    m_mode = mode;
    m_source = symbol;
    m_suffix = symbol.substr(name.size());
    if (!CQuoteMgr::FitsInCommand(name)) {
        m_refusal.Start();
        return true;
    }
    const std::string request = mode == Mode::DailyFromQuote ? name : "VESKCOMMAND_OPT(L2S_" + name + ')';
    m_request = feed->SubscribeQuote(request.c_str(), this, 1);
    return true;
}

void StockOptionNameConverter::Cancel() {
    m_refusal.Stop();
    IQuote* const request = std::exchange(m_request, nullptr);
    if (CQuoteMgr* const feed = request ? m_manager.GetQuoteMgr() : nullptr) feed->UnsubscribeQuote(request, this);
}

void StockOptionNameConverter::OnQuoteUpdate(IQuote* quote) {
    const std::string name = ReadAnswer(*quote);
    // Updates of an earlier subscription may come before the whole quote, which names the exchange.
    if (name.empty() && m_mode == Mode::DailyFromQuote && TextOf(*quote, IQuote::FIELD_EXCHANGE).empty()) return;
    if (!name.empty() && m_mode != Mode::ShortName) RememberOriginalName(name, m_source);
    Answer(name);
}

std::string StockOptionNameConverter::ReadAnswer(const IQuote& quote) const {
    if (m_mode == Mode::DailyFromQuote) return NameFromOwnQuote(quote);
    const std::string shortName = TextOf(quote, IQuote::FIELD_INFO_TEXT);
    if (m_mode == Mode::ShortName) return shortName.empty() ? "" : shortName + m_suffix;
    const std::string root = RootOf(shortName);
    if (root.empty()) return "";
    const OptionParts parts = *ParseSymbol(m_source)->GetOptionParts();
    return MakeOptionName(root, parts.GetMonth(), std::to_string(ToCoord(parts.GetStrike())), parts.GetSide() == kPut ? 'P' : 'C')
           + m_suffix;
}

void StockOptionNameConverter::Answer(const std::string& name) {
    Cancel();
    m_listener.OnNameConverted(name);
}
