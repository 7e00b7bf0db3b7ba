#include "client/include/MapSymbol.h"

#include "client/include/ArkwellClient.h"
#include "client/refdata/CompositeItem.h"
#include "platform/core/include/Text.h"

size_t MapSymbol_FindTagOrChain::FindIntervalComma(const std::string& text) {
    int depth = 0;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '(') ++depth;
        if (text[i] == ')') --depth;
        if (text[i] == ',' && depth == 0) return i;
    }
    return std::string::npos;
}

void MapSymbol_FindTagOrChain::Init(const char* symbol, int flags) {
    m_symbol = symbol ? symbol : "";
    m_suffix.clear();
    if (const size_t comma = FindIntervalComma(m_symbol); comma != std::string::npos) {
        m_suffix = m_symbol.substr(comma);
        m_symbol.resize(comma);
    }
    m_requestFlag = flags;
    m_found = 0;
    m_name.clear();
}

bool MapSymbol_FindTagOrChain::Set(const char* symbol, int flags) {
    Init(symbol, flags);
    if (m_requestFlag) pArkwellClient->SetParam(Param::CompositeSymbol, this);
    return m_found != 0;
}

int MapSymbol_FindTagOrChain::MapCompositeItem(CompositeItem* item) {
    bool fits = false;
    for (const std::string* text : {&item->firstName, &item->secondName, &item->chainWithoutMarks, &item->chain})
        fits |= CompareNoCase(m_symbol, *text) == 0;
    if (!fits) return m_found;
    m_firstName = item->firstName;
    m_name = item->secondName.substr(0, 259);
    m_nameWithInterval = item->secondName + m_suffix;
    m_thirdName = item->thirdName;
    m_outFront = item->frontText;
    m_fullOutFront = item->frontText + m_suffix;
    m_outChain = item->chain + m_suffix;
    return m_found = 1;
}

const char* MapSymbol_FindTagOrChain::GetName(int which) const {
    switch (which) {
    case 1: return m_firstName.c_str();
    case 2: return m_name.c_str();
    case 3: return m_nameWithInterval.c_str();
    case 4: return m_thirdName.c_str();
    default: return "";
    }
}
