// Answers of the data-manager program that are no quotes: roots and contracts of chains, translated symbols, what the user may see.
#include "formats/records/FieldIds.h"
#include "formats/records/QuoteBlocks.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Text.h"
#include "quillmod/base/Logging.h"
#include "quillmod/feeds/FeedOwner.h"
#include "quillmod/include/Errors.h"
#include "quillmod/quotes/QuoteMgr.h"
#include "quillmod/quotes/RecordFields.h"

// "VESKCOMMAND_OPT(IBM)" is about IBM.
static std::string InBrackets(const std::string& key) {
    const size_t open = key.find('('), close = key.find(')', open);
    return open == key.npos ? "" : key.substr(open + 1, close == key.npos ? close : close - open - 1);
}

// The other name of an option, asked for by subscribing to the question.
void ChainRequests::TakeOptionName(const std::string& key, const std::string& name) {
    IAutoLock lock(&m_feed.GetSubscriptionLock());
    CInternalQuote* const quote = m_feed.FindQuote(key);
    if (!quote) return;
    FieldStore record;
    record.SetText(IQuote::FIELD_SYMBOL, key);
    record.SetText(IQuote::FIELD_INFO_TEXT, name);
    quote->ApplyUpdate(UpdateKind::Full, record);
}

void ChainRequests::EndConversion(const std::string& key) {
    if (!key.starts_with("VESKCOMMAND_OPT(L2S_")) return;
    IAutoLock lock(&m_feed.GetSubscriptionLock());
    CInternalQuote* const quote = m_feed.FindQuote(key);
    char text[2];
    if (!quote || quote->GetString(IQuote::FIELD_INFO_TEXT, text, sizeof text)) return;
    FieldStore record;
    record.SetText(IQuote::FIELD_SYMBOL, key);
    quote->LoadValues(record);
    quote->NotifyError(kErrorNotConverted);
}

void ChainRequests::ProcessInfoLrt(tolbrin::Block* block) {
    constexpr int kMostFields = 200;
    std::string key, asked, translation;
    int count = 0;
    for (int result = tolbrin::FirstField(block); result == tolbrin::kOk; result = tolbrin::NextField(block)) {
        const int id = tolbrin::FieldId(block);
        if (id == 0) break;
        if (++count > kMostFields) {
            TraceMessage("ProcessInfoLrt error: nFields [%s]", key);
            break;
        }
        switch (id) {
        case fields::Key: key = ReadText(block); break;
        case fields::NewsProfile: m_feed.LoadEntitlements(block, 2); break;
        case fields::TickProfile: m_feed.LoadEntitlements(block, 1); break;
        case fields::OtherProfile: m_feed.LoadEntitlements(block, 0); break;
        case fields::HistoryProfile: m_feed.LoadEntitlements(block, 3); break;
        case fields::OptionMonths: TraceMessage("Received LRT_TYPE_OPTION_MONTHS\n"); break;
        case fields::OptionRoots: TakeRoots(key, ReadTexts(block)); break;
        case fields::OptionName: TakeOptionName(key, ReadText(block)); break;
        case fields::NoRoots: {
            TraceMessage("Received LRT_TYPE_ROOTS_DESCRIPTIONS\r\n");
            const std::vector<std::string> descriptions = ReadTexts(block);
            for (size_t i = 0; i < descriptions.size(); ++i) TraceMessage("DESCRIPTIONS[%i] [%s]\r\n", int(i), descriptions[i]);
            if (const ChainPointer chain = descriptions.empty() ? FindChain(InBrackets(key), kChainOptionRoots) : nullptr)
                chain->ReportError("No option roots for symbol.");
            break;
        }
        case fields::AskedName: asked = ReadText(block); break;
        case fields::ItsContract: translation = ReadText(block); break;
        case fields::PingSymbol: m_feed.SetPingSymbol(ReadText(block)); break;
        case fields::ContractList: TakeItems(key, ReadTexts(block)); break;
        }
    }
    EndConversion(key);
    if (asked.empty() && key.starts_with("VESKCOMMAND_OPT(%")) asked = InBrackets(key); // it has no contract
    if (asked.empty()) return;
    m_translationListeners.ForEach([&](auto* listener) { listener->OnSymbolTranslated(asked.c_str(), translation.c_str()); });
}

// Each root stands for lists of its own, which complete the chain when all have ended.
void ChainRequests::TakeRoots(const std::string& key, const std::vector<std::string>& roots) {
    const ChainPointer chain = FindChain(InBrackets(key), kChainOptionRoots);
    if (!chain) return;
    for (const std::string& entry : roots) {
        TraceMessage("RootInfo for %s = %s\n", key, entry);
        const std::string text = TrimLeft(entry), root = text.substr(0, text.find_first_of(" \t"));
        if (!root.empty() && CQuoteMgr::IsHarmlessRequest(root)) chain->AddPendingText(RequestRootInfo(root));
    }
}

bool ChainRequests::ProcessStrikes(std::span<const uint8_t> block, const std::string& key, std::span<const std::string> names) {
    ByteReader in(block);
    in.Seek(block_head::kCount);
    const uint32_t count = in.U32();
    TraceMessage("Recieved LRT for Key %s and StrikeCount = %d\n", key, count);
    in.Seek(block_head::kSize);
    bool taken = false;
    for (uint32_t i = 0; i < count; ++i) {
        const auto entry = in.Take(strike_entry::kSize);
        if (entry.empty()) break;
        in.Skip(Get32le(&entry[strike_entry::kRegionalCount]) * series_quote::kSize);
        if (in.bad) break;
        auto item = std::make_unique<CInternalChainItem>(m_manager.IsSingleThreaded(),
                                                         entry.subspan(strike_entry::kItem).first<strike_item::kSize>());
        if (i < names.size()) {
            const CInternalBundledChainItem whole(m_manager.IsSingleThreaded(), names[i], item->GetUnderlying());
            item->SetNames(whole.GetSymbol(), whole.GetUnderlying());
        }
        if (!*item->GetSymbol()) {
            TraceMessage("Empty occ data for key %s\n", key);
            TraceMessage("Null option data\n");
            continue;
        }
        constexpr size_t kRootLength = 5;
        if (std::string_view(item->GetSymbol()).substr(0, kRootLength) != key.substr(0, kRootLength))
            TraceMessage("key doesnt match symbol\n");
        const ChainPointer chain = FindChain(item->GetUnderlying(), kChainOptionRoots);
        if (!chain) continue;
        taken = true;
        if (chain->FindItem(item->GetSymbol())) continue; // it has been asked for again
        chain->AddItem(std::move(item));
        chain->DeliverNewItems();
    }
    return taken;
}
