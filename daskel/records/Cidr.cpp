#include "daskel/records/Cidr.h"

#include "daskel/Daskel.h"
#include "daskel/base/TypedText.h"
#include "daskel/db/ND.h"
#include "daskel/delivery/DkSocks.h"
#include "daskel/records/QuoteRecord.h"

void CCidr::LoadTyped(std::span<const uint8_t> fieldArea) {
    SetSymbol(kSymbol);
    m_fields.assign(fieldArea.begin(), fieldArea.end());
}

int CCidr::Update(UpdateMode) {
    if (!g_db) return kUpdateIgnored;
    g_db->Upsert(*this);
    if (!g_socks) return kUpdateDone;
    const auto named = FindTypedField(m_fields, fields::Symbol);
    const std::string_view symbol = named ? named->Text() : "";
    const CQuoteRecord* quote = g_db->FindQuote(symbol);
    const RecordRights rights = quote ? quote->Rights() : RecordRights{.symbolKind = kCorrection};

    std::vector<uint8_t> block(kBlockHeadSize + kGroupHeadSize + m_fields.size());
    if (!MakeVesk(kOutBinary, block)) return kUpdateIgnored;
    g_socks->OutputBlock(kSymbol, block, rights);
    g_socks->OutputBlock(symbol, block, rights);
    g_socks->CountRecordSent();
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
