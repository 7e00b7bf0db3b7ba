#include "ECommon/OptionSymbolSetRequest.h"

#include "ECommon/Globals.h"
#include "ECommon/StreamData.h"
#include "platform/core/include/Text.h"

using Request = COptionSymbolSetRequest;

// In the order of the expression and of the stored form.
static constexpr std::string Request::*kTexts[] = {&Request::m_kind,        &Request::m_root,    &Request::m_strikeMin,
                                                   &Request::m_strikeMax,   &Request::m_putCall, &Request::m_expirations,
                                                   &Request::m_strikeRange, &Request::m_price};

std::string COptionSymbolSetRequest::ToText() const {
    std::string text;
    for (const auto member : kTexts) text += this->*member + ",";
    return text + Format("%d,%s,", Globals().m_nOptionRequestCounter, m_tail);
}

void COptionSymbolSetRequest::FromText(const std::string& text) {
    std::vector<std::string> fields = Split(text, ',');
    fields.resize(std::size(kTexts) + 2);
    auto field = fields.begin();
    for (const auto member : kTexts) this->*member = *field++;
    m_serial = ParseInt(*field++);
    m_tail = *field;

    if (m_kind.empty()) m_kind = kStockOptions;
    if (m_root.empty())
        m_root = text;
    else if (const size_t colon = m_root.find(':'); colon != std::string::npos && !m_root.starts_with("O:"))
        m_root.erase(0, colon + 1); // the exchange
}

void COptionSymbolSetRequest::CopyFrom(const COptionSymbolSetRequest& other) {
    for (const auto member : kTexts) this->*member = other.*member;
    m_serial = other.m_serial;
}

void COptionSymbolSetRequest::ClearFilters() { m_strikeMin = m_strikeMax = m_putCall = ""; }

void COptionSymbolSetRequest::Save(StreamData& stream) const {
    for (const auto member : kTexts) stream.PutString(this->*member);
}

void COptionSymbolSetRequest::Load(StreamData& stream) {
    for (const auto member : kTexts) this->*member = stream.GetString();
    m_serial = 0;
}
