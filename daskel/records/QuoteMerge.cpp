// How an update changes the stored record.
#include "daskel/records/QuoteRecord.h"

#include "formats/records/BaseCode.h"

int CQuoteRecord::Merge(const CDBBase& update) {
    const auto& incoming = static_cast<const CQuoteRecord&>(update);
    if (incoming.issue.source & kFromFile) return kUpdateDone; // what is stored is newer
    if (incoming.issue.source & kAskChanged) return Differs(incoming) ? kUpdateChanges : kUpdateChangesNothing;

    if (IsContract() && IsOfOtherContract(incoming)) ClearQuote();
    m_changed = {};
    m_first = false;
    const bool hadPrices = HasPrices();
    const MaybeNumber oldLast = Number(m_table->last), newLast = incoming.Number(m_table->last);
    if (BeginsDay(incoming)) issue.ClearTicks();
    if (incoming.recordId.IsValid()) recordId = incoming.recordId;
    issue.MergeStatus(incoming.issue);
    MergeBaseCode(incoming);
    Withdraw(m_table->extrasRows);
    BeforeMerge(incoming);
    CopyValues(incoming);

    issue.RecordTick(oldLast.value_or(newLast.value_or(0)), newLast.value_or(0), newLast.has_value(), incoming.statusBytes[0], true);
    // What the server tells goes before what was counted here.
    if (incoming.issue.tradeTimeSet) issue.SetTradeTime(incoming.issue.tradeTime);
    if (incoming.issue.tickCount) issue.tickCount = incoming.issue.tickCount;
    if (incoming.Has(fields::TickHistory)) issue.ticks = incoming.issue.ticks;
    if (!hadPrices && HasPrices()) issue.status |= CIssueRecord::kTraded;

    if (incoming.subType) subType = incoming.subType;
    if (incoming.HasStatus())
        MergeStatusBytes(incoming);
    else
        statusBytes[0] &= uint8_t(~kRealTimeBit);
    AfterMerge(incoming);
    return kUpdateDone;
}

// Nothing that is stored holds then, nor after a contract's end.
bool CQuoteRecord::IsOfOtherContract(const CQuoteRecord& incoming) const {
    const auto hasEnded = [](const CQuoteRecord& record) { return record.Number(fields::DaysToExpiry).value_or(0) < 0; };
    if (hasEnded(incoming) && !hasEnded(*this)) return true;
    const std::string_view text = incoming.Text(fields::ExpiryText), ownText = Text(fields::ExpiryText);
    const MaybeNumber date = incoming.Number(fields::ExpiryDate), ownDate = Number(fields::ExpiryDate);
    return (!text.empty() && !ownText.empty() && text != ownText) || (date && ownDate && date != ownDate);
}

bool CQuoteRecord::BeginsDay(const CQuoteRecord& incoming) const {
    return (incoming.statusBytes[0] & kOpenBit) && !(statusBytes[0] & kOpenBit) && (incoming.HasPrices() || incoming.Has(fields::Volume));
}

bool CQuoteRecord::HasSameValue(int index, const CQuoteRecord& other) const {
    const auto& row = (*m_table)[index];
    if (!m_present.Has(index)) return false;
    if (IsPrice(row.cell)) return m_prices[row.place] == other.m_prices[row.place];
    if (IsNumber(row.cell)) return m_numbers[row.place] == other.m_numbers[row.place];
    constexpr size_t kCutName = 4; // binary records cut the names of exchanges
    if (row.cell == Cell::Home && other.TextAt(index).size() == kCutName) return TextAt(index).starts_with(other.TextAt(index));
    return NumberAt(index) == other.NumberAt(index) && TextAt(index) == other.TextAt(index);
}

bool CQuoteRecord::Differs(const CQuoteRecord& incoming) const {
    bool differs = incoming.statusBytes[0] & kRealTimeBit;
    (incoming.m_present & m_table->valueRows).ForEach([&](int row) { differs |= !HasSameValue(row, incoming); });
    return differs;
}

void CQuoteRecord::CopyValues(const CQuoteRecord& incoming) {
    RowSet rest = incoming.m_present & m_table->valueRows;
    (rest & m_table->priceRows).ForEach([&](int index) {
        const auto& row = (*m_table)[index];
        if (!HasSameValue(index, incoming)) m_changed.Add(index);
        m_prices[row.place] = incoming.m_prices[row.place];
        m_present = m_present.Without(row.parts) | (incoming.m_present & row.parts);
        m_present.Add(index);
        rest = rest.Without(row.parts);
    });
    // A size without its price lands here too, and leaves the stored price as it is.
    rest.Without(m_table->priceRows).ForEach([&](int index) {
        if (HasSameValue(index, incoming)) return;
        m_changed.Add(index);
        if (const MaybeNumber number = incoming.NumberAt(index))
            SetNumberAt(index, *number);
        else
            SetTextAt(index, incoming.TextAt(index));
    });
    if (incoming.exchangeCode) exchangeCode = incoming.exchangeCode;

    FieldCursor kept(incoming.m_kept);
    for (TypedField field; kept.Next(field);) Keep(field);
}

// A finer code stays for as long as it can tell the new prices.
void CQuoteRecord::MergeBaseCode(const CQuoteRecord& incoming) {
    if (!incoming.baseCode || incoming.baseCode == baseCode || (baseCode && !incoming.HasPrices())) return;
    bool stays = IsCoarserBaseCode(incoming.baseCode, baseCode);
    (incoming.m_present & m_table->priceRows).ForEach([&](int row) {
        stays = stays && EncodePrice(*incoming.NumberAt(row), baseCode).IsExact();
    });
    if (!stays) baseCode = incoming.baseCode;
}

void CQuoteRecord::ApplyWithdrawals(const CQuoteRecord& incoming) {
    if (incoming.statusBytes[2] & kWithdrawsLast) Withdraw({fields::Last});
    if (incoming.statusBytes[2] & kWithdrawsQuote) Withdraw({fields::Bid, fields::Ask});
}

void CQuoteRecord::WidenRange(bool create) {
    const MaybeNumber last = Number(fields::Last), high = Number(fields::High), low = Number(fields::Low);
    if (!last) return;
    if (high ? *high < *last : create) ChangeNumber(fields::High, *last);
    if (low ? *low > *last : create) ChangeNumber(fields::Low, *last);
}

void CQuoteRecord::ChangeNumber(fields::Id id, double value) {
    SetNumber(id, value);
    m_changed = m_changed | m_table->Rows({id});
}

void CQuoteRecord::ChangePrice(fields::Id id, const PriceField& price) {
    SetPriceAt(m_table->Find(id), price);
    m_changed = m_changed | m_table->Rows({id});
}
