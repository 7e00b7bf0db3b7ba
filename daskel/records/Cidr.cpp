#include "daskel/records/Cidr.h"

#include "daskel/base/TypedText.h"
#include "daskel/records/QuoteRecord.h"
#include "formats/records/FlatBlock.h"

void CCidr::LoadTyped(std::span<const uint8_t> fieldArea) {
    SetSymbol(kSymbol);
    m_fields.assign(fieldArea.begin(), fieldArea.end());
}

int CCidr::Update(RecordStore& store, UpdateMode) {
    store.Upsert(*this);
    const auto named = FindTypedField(m_fields, fields::Symbol);
    const std::string_view symbol = named ? named->Text() : "";
    const CQuoteRecord* quote = store.FindQuote(symbol);
    const RecordRights rights = quote ? quote->Rights() : RecordRights{.symbolKind = kCorrection};

    std::vector<uint8_t> block(kBlockHeadSize + kGroupHeadSize + m_fields.size());
    if (!MakeVesk(kOutBinary, block)) return kUpdateIgnored;
    store.Audience().PassOn({kSymbol, symbol}, block, rights);
    return kUpdateDone;
}

int CCidr::Merge(const CDBBase& incoming) {
    issue.MergeStatus(incoming.issue);
    m_fields = static_cast<const CCidr&>(incoming).m_fields;
    return kUpdateDone;
}

int CCidr::MakeVesk(uint32_t, std::span<uint8_t> buffer, const OutputOptions&) const {
    return BuildRecordBlock(kTypedRecord, "", m_fields, buffer);
}
