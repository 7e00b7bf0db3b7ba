#include "ravolt/depth/PenaltyBox.h"

#include "platform/core/include/Characters.h"
#include "platform/core/include/Text.h"

#include <algorithm>

CPenaltyBox& PenaltyBox() {
    static CPenaltyBox box;
    return box;
}

const std::string& CPenaltyBox::KeyOf(const MakerQuote& quote) const {
    m_key.resize(quote.expression.size() + quote.maker.size() + 3);
    const auto capital = [](char c) { return ToUpper(c); };
    auto out = std::ranges::transform(quote.expression, m_key.begin(), capital).out;
    *out++ = quote.side == BookSide::Bid ? '\1' : '\2';
    *out++ = char(quote.order);
    *out++ = char(quote.order >> 8);
    std::ranges::transform(quote.maker, out, capital);
    return m_key;
}

void CPenaltyBox::Stale(const MakerQuote& quote, Staleness staleness) {
    if (!m_shutDown) m_items[KeyOf(quote)] = {staleness, std::string(quote.expression), std::string(quote.maker), quote.price, quote.time};
}

void CPenaltyBox::ToggleManual(const MakerQuote& quote) {
    const Item* item = Lookup(quote);
    if (item && item->staleness == Staleness::Manual)
        Unstale(quote);
    else
        Stale(quote, Staleness::Manual);
}

const CPenaltyBox::Item* CPenaltyBox::Lookup(const MakerQuote& quote) {
    const auto found = m_items.find(KeyOf(quote));
    if (found == m_items.end()) return nullptr;
    if (!found->second.time) found->second.time = quote.time;
    return &found->second;
}

std::string CPenaltyBox::GetStalenessInfo(const MakerQuote& quote) const {
    const auto found = m_items.find(KeyOf(quote));
    if (found == m_items.end())
        return Format("Ravolt has not\r\nmarked MMID %s's\r\n%s stale.", quote.maker, quote.side == BookSide::Bid ? "bid" : "ask");
    const Item& item = found->second;
    const auto is = [&](Staleness staleness) { return item.staleness == staleness ? "Y" : "N"; };
    return Format("Manually staled: %s\r\nAuto-staled: %s\r\nExpression: %s\r\nMMID: %s\r\nTimestamp: %x\r\n", is(Staleness::Manual),
                  is(Staleness::Automatic), item.expression, item.maker, item.time);
}

void CPenaltyBox::Unstale(const MakerQuote& quote) { m_items.erase(KeyOf(quote)); }

void CPenaltyBox::UnstaleExpression(std::string_view expression) {
    std::erase_if(m_items, [&](const auto& entry) { return CompareNoCase(entry.second.expression, expression) == 0; });
}

void CPenaltyBox::Clear(Staleness staleness) {
    std::erase_if(m_items, [&](const auto& entry) { return entry.second.staleness == staleness; });
}

void CPenaltyBox::Shutdown() {
    m_shutDown = true;
    m_items.clear();
}
