// The contracts of a chain, by where their data come from.
#include "formats/records/FieldIds.h"
#include "formats/records/QuoteBlocks.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Text.h"
#include "quillmod/quotes/InternalChain.h"

CInternalChainItem::CInternalChainItem(int threadModel, SymbolBlock block) : ChainItemBase(threadModel), m_fromRecord(true) {
    using namespace strike_item;
    const auto text = [&](size_t at, size_t width) { return ByteReader(block.subspan(at)).Text(width); };
    m_symbol = text(kSymbol, kSymbolWidth);
    m_underlying = text(kUnderlying, kSymbolWidth);
    m_side = char(block[kSide]);
    m_classCode = text(kClass, kClassWidth);
    m_optionCode = text(kCode, kCodeWidth);
    m_extraText = text(kExtra, kExtraWidth);
    m_expiration = text(kExpiry, kExpiryWidth);
    m_strike = GetDoubleLe(&block[kStrike]);
}

// "CL Z8P9500" is a put at 9500; contracts of the metal exchange name the day too.
CInternalChainItem::CInternalChainItem(int threadModel, std::string requestText, std::string symbol)
    : ChainItemBase(threadModel), m_fromRecord(false), m_underlying(std::move(requestText)), m_symbol(std::move(symbol)) {
    const size_t blank = m_symbol.find(' ');
    if (blank == m_symbol.npos) return;
    const std::string_view code = std::string_view(m_symbol).substr(blank + 1);
    const size_t side = code.size() > 4 && code.ends_with("-LME") ? 4 : 2;
    if (code.size() > side) m_side = code[side];
    if (code.size() > side + 1) m_strike = ParseInt(code.substr(side + 1));
}

CInternalBundledChainItem::CInternalBundledChainItem(int threadModel, std::string_view text, std::string_view chainSymbol)
    : ChainItemBase(threadModel), m_underlying(chainSymbol) {
    const auto next = [&] {
        const size_t end = text.find('|');
        const std::string_view part = end == text.npos ? std::string_view() : text.substr(0, end);
        text.remove_prefix(end == text.npos ? text.size() : end + 1);
        return part;
    };
    for (std::string_view id = next(); !id.empty(); id = next()) {
        const std::string_view value = next();
        if (value.empty()) break;
        switch (ParseInt(id)) {
        case fields::Symbol: m_symbol = value; break;
        case fields::Underlying: m_underlying = value; break;
        case fields::ExpiryText: m_expiration = value; break;
        case fields::Strike: m_strike = ParseDouble(value); break;
        case fields::OptionCode:
            m_optionCode = value;
            if (value.size() != 6 && value.size() != 7) break;
            m_call = value[1] == 'C';
            m_classCode = value[2];
            break;
        }
    }
}
