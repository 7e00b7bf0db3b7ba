// The contracts of a chain, by where their data come from.
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Text.h"
#include "quillmod/quotes/InternalChain.h"

CInternalChainItem::CInternalChainItem(int threadModel, SymbolBlock block) : ChainItemBase(threadModel), m_fromRecord(true) {
    ByteReader in(block);
    m_symbol = in.Text(8);
    m_underlying = in.Text(8);
    m_side = char(in.U8());
    in.Skip(1);
    m_classCode = in.Text(2);
    m_optionCode = in.Text(4);
    m_extraText = in.Text(12);
    m_expiration = in.Text(12);
    m_strike = in.Double();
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
    enum Part { kUnderlying = 119, kExpiration = 122, kStrike = 123, kSymbol = 345, kOptionCode = 497 };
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
        case kSymbol: m_symbol = value; break;
        case kUnderlying: m_underlying = value; break;
        case kExpiration: m_expiration = value; break;
        case kStrike: m_strike = ParseDouble(value); break;
        case kOptionCode:
            m_optionCode = value;
            if (value.size() != 6 && value.size() != 7) break;
            m_call = value[1] == 'C';
            m_classCode = value[2];
            break;
        }
    }
}
