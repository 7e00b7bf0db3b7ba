// The way of an update: into the store when somebody wants it, then to everybody who does.
#include "daskel/records/QuoteRecord.h"

#include "daskel/base/CmdLine.h"
#include "daskel/base/RecDiag.h"
#include "daskel/base/Symbols.h"
#include "daskel/records/KindTable.h"
#include "daskel/tables/DkTables.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"

using namespace interest;

// The setting only asks for a broadcast. The records of other servers and inputs name no service, and would all be refused.
static bool TakesBroadcast(const FeedState& feed) {
    return Options().directedBroadcast && Options().DataSourceMode() == 1 && !feed.onlyOwnServices;
}

// A day later, as the exchange may lie further west.
static bool IsOver(int32_t expiry) {
    constexpr int32_t kFirstDate = 19000101; // some tell only the year
    std::tm day{};
    if (expiry < kFirstDate || !LocalTime(Now() - kSecondsPerDay, day)) return false;
    return expiry < (1900 + day.tm_year) * 10000 + (1 + day.tm_mon) * 100 + day.tm_mday;
}

int CQuoteRecord::Update(RecordStore& store, UpdateMode mode) {
    if (!IsNormalSymbol(GetSymbol())) SetSymbol(NormalizeSymbol(GetSymbol()));
    if (GetSymbol().empty()) return kUpdateIgnored;
    ++store.counters.updates;

    const RecordAudience& audience = store.Audience();
    const bool storing = mode == UpdateMode::Store || mode == UpdateMode::StoreForSockets;
    CQuoteRecord* const known = storing ? FindStored(store) : nullptr;
    // Most updates don't name their exchange, so the stored record tells on which lists the symbol stands.
    uint32_t wanted = Interest(audience, known && (!exchangeCode || exchangeCode == known->exchangeCode) ? *known : *this);
    if (mode == UpdateMode::Close) wanted |= audience.CloseInterest();
    if (issue.source & kAskChanged) return known && wanted ? known->Merge(*this) : wanted ? kUpdateChanges : kUpdateChangesNothing;
    if (issue.source == kUnchanged) return kUpdateChangesNothing;
    if (known && issue.source == kFromFile) return kUpdateDone;
    if (issue.source == kFromFile && IsContract() && IsOver(GetChainValues().expiry.value_or(0))) return kUpdateIgnored;

    Stamp();
    const bool wantsStoring = storing && (wanted & kEntries) && IsStorable(audience, known, wanted) && AcceptsSource(store, known);
    const CQuoteRecord* record = wantsStoring ? Store(store, known) : nullptr;
    if (!record) {
        if (storing && TakesBroadcast(store.feed)) return kUpdateRefused;
        if (issue.source == kFromReceiverStatus) return kUpdateDone;
        m_first = true;
        record = this;
    }
    const bool tellsNothing = !HasStatus() && !record->HasPrices() && !PassesThrough();
    if ((wanted & ~kEntries) && !tellsNothing) store.Audience().Updated(*record, *this, wanted, mode);
    return kUpdateDone;
}

void CQuoteRecord::Refresh(RecordStore& store) {
    statusBytes[0] &= uint8_t(~kRealTimeBit);
    Update(store, UpdateMode::Deliver);
}

void CQuoteRecord::Stamp() {
    const MaybeNumber ownTradeTime = issue.tradeTimeSet ? MaybeNumber(issue.tradeTime) : std::nullopt;
    issue.StampUpdate(statusBytes[0], true);
    if (ownTradeTime) issue.tradeTime = int64_t(*ownTradeTime);
}

// A broadcast brings everybody's records, also those of services that this account hasn't.
bool CQuoteRecord::AcceptsSource(const RecordStore& store, const CQuoteRecord* stored) const {
    if (!(issue.source & (kFromLink | kFromShortRecord)) || !TakesBroadcast(store.feed)) return true;
    const int service = ToInt32(Number(fields::SourceId).value_or(0));
    if (!stored) return service > 0 && store.feed.IsCodeAuthorized(service);
    const int storedService = ToInt32(stored->Number(fields::SourceId).value_or(0));
    return AcceptsService(store.tables.RealTimeCodes(), store.feed, service, storedService, issue.delayedCode != 0);
}

CQuoteRecord* CQuoteRecord::Store(RecordStore& store, CQuoteRecord* stored) {
    if (stored) {
        stored->Merge(*this);
    } else {
        stored = StoreNew(store);
        if (!stored) return nullptr;
        stored->m_received = {};
        stored->m_first = true;
        stored->issue.status |= CIssueRecord::kDeliver | CIssueRecord::kTraded;
    }
    store.Audience().Stored(stored->GetSymbol());
    return stored;
}

CQuoteRecord* CQuoteRecord::FindStored(const RecordStore& store) const {
    return static_cast<CQuoteRecord*>(store.FindKey(GetSymbol(), kind));
}

CQuoteRecord* CQuoteRecord::StoreNew(RecordStore& store) const { return static_cast<CQuoteRecord*>(store.Insert(Clone())); }

const DerivedNames& CQuoteRecord::Names() const {
    if (m_names.symbol != GetSymbol() || m_names.exchange != exchangeCode)
        m_names = DerivedNames(GetSymbol(), exchangeCode, RecordKindOfSymbolKind(kind));
    return m_names;
}

uint32_t CQuoteRecord::Interest(const RecordAudience& audience, const CQuoteRecord& known) const {
    return audience.Interest(known.Names(), InterestMode::All);
}

uint32_t RecordStore::Interest(std::string_view symbol, int recordKind) const {
    return m_audience->Interest(DerivedNames(symbol, 0, recordKind), InterestMode::All);
}

RecordRights CQuoteRecord::Rights() const {
    m_service = uint32_t(ToInt32(Number(fields::SourceId).value_or(0)));
    return {.byServices = issue.delayedCode != 0,
            .serviceLetter = exchangeCode == ' ' ? '\0' : exchangeCode,
            .symbolKind = kind,
            .services = {&m_service, m_service ? 1u : 0u}};
}

ChainValues CQuoteRecord::GetChainValues() const {
    ChainValues chain{.volume = Number(fields::Volume), .openInterest = Number(fields::Interest), .strike = Number(fields::Strike)};
    chain.symbolKind = kind;
    chain.exchange = GetRegionalSuffix(GetSymbol());
    chain.suffix = GetExchangeSuffix(GetSymbol());
    return chain;
}

OutputForms CQuoteRecord::FormsOf(const CQuoteRecord& update) const {
    OutputForms forms([this, &update](OutputForms::Form form) { return BuildForm(form, update); });
    forms.label = GetSymbol();
    if (issue.status & CIssueRecord::kTraded) forms.deliveryFlags |= OutputForms::Traded;
    if (!(flags & kStoredFlags)) forms.deliveryFlags |= OutputForms::QueueAsData; // nobody could ask for it again
    forms.rights = Rights();
    forms.recordLetter = Letter();
    return forms;
}

Bytes CQuoteRecord::BuildForm(OutputForms::Form form, const CQuoteRecord& update) const {
    static std::array<std::array<uint8_t, kLongestRecord>, 3> s_buffers;
    const std::span<uint8_t> buffer = s_buffers[form];
    const OutputOptions options{.offsetMinutes = -Options().timeZoneOffset};
    const bool realTime = update.statusBytes[0] & kRealTimeBit;
    const uint32_t binary = kOutBinary | (realTime ? 0u : kOutImage);
    const bool whole = m_first || (m_changed & m_table->rareRows).Any();

    int length = 0;
    if (form == OutputForms::Main) {
        length = MakeVesk(binary, buffer, options);
    } else if (form == OutputForms::Typed && m_table->losesNothing) {
        length = MakeTypedUpdate(update, binary, buffer);
    } else if (form == OutputForms::Typed && whole) {
        length = MakeVesk(binary | kOutTyped, buffer, options);
    } else if (form == OutputForms::Extras && HasShortForm() && Options().cid && !Options().noCid) {
        // The server's image is marked as a quote that brings nothing. The short form would make a real quote of it.
        const bool image = (m_first || update.Has(m_table->last)) && !IsTrade(statusBytes[0]) && !(statusBytes[5] & kBringsAny);
        length = MakeVesk(binary | kOutShort | (whole ? kOutTyped : 0u) | (image ? kOutImage : 0u), buffer, options);
    }
    return buffer.first(size_t(std::max(length, 0)));
}
