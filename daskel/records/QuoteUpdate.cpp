// The way of an update: into the database when somebody wants it, then to everybody who does.
#include "daskel/records/QuoteRecord.h"

#include "daskel/Daskel.h"
#include "daskel/base/CmdLine.h"
#include "daskel/base/RecDiag.h"
#include "daskel/base/Symbols.h"
#include "daskel/db/ND.h"
#include "daskel/delivery/DDE.h"
#include "daskel/delivery/DdeValues.h"
#include "daskel/delivery/DkSocks.h"
#include "daskel/feed/DkSock.h"
#include "daskel/feed/UDPFlow.h"
#include "daskel/tables/AuthRtDel.h"
#include "platform/core/include/Text.h"

using namespace interest;

// The setting only asks for a broadcast. The records of other servers and inputs name no service, and would all be refused.
static bool TakesBroadcast() {
    if (!Options().directedBroadcast || Options().DataSourceMode() != 1) return false;
    return !g_link || g_link->Broadcast().State() == BroadcastState::Enabled;
}

int CQuoteRecord::Update(UpdateMode mode) {
    if (!IsNormalSymbol(GetSymbol())) SetSymbol(NormalizeSymbol(GetSymbol()));
    if (GetSymbol().empty()) return kUpdateIgnored;
    if (g_diag) ++g_diag->updates;

    const bool storing = g_db && (mode == UpdateMode::Store || mode == UpdateMode::StoreForSockets);
    CQuoteRecord* const known = storing ? FindStored() : nullptr;
    // Most updates don't name their exchange, so the stored record tells on which lists the symbol stands.
    uint32_t wanted = Interest(known && (!exchangeCode || exchangeCode == known->exchangeCode) ? *known : *this);
    if (mode == UpdateMode::Close) wanted |= GetAllCloseInterest();
    if (issue.source & kAskChanged) return known && wanted ? known->Merge(*this) : wanted ? kUpdateChanges : kUpdateChangesNothing;
    if (issue.source == kUnchanged) return kUpdateChangesNothing;
    if (known && issue.source == kFromFile) return kUpdateDone;

    Stamp();
    const bool wantsStoring = storing && (wanted & kEntries) && IsStorable(known, wanted) && AcceptsSource(known);
    const CQuoteRecord* record = wantsStoring ? Store(known) : nullptr;
    if (!record) {
        if (storing && TakesBroadcast()) return kUpdateRefused;
        if (issue.source == kFromReceiverStatus) return kUpdateDone;
        m_first = true;
        record = this;
    }
    const bool tellsNothing = !HasStatus() && !record->HasPrices() && !PassesThrough();
    if ((wanted & ~kEntries) && !tellsNothing) record->Deliver(*this, wanted, mode);
    return kUpdateDone;
}

void CQuoteRecord::Refresh() {
    statusBytes[0] &= uint8_t(~kRealTimeBit);
    Update(UpdateMode::Deliver);
}

void CQuoteRecord::Stamp() {
    const MaybeNumber ownTradeTime = issue.tradeTimeSet ? MaybeNumber(issue.tradeTime) : std::nullopt;
    issue.StampUpdate(statusBytes[0], true);
    if (ownTradeTime) issue.tradeTime = int64_t(*ownTradeTime);
}

// A broadcast brings everybody's records, also those of services that this account hasn't.
bool CQuoteRecord::AcceptsSource(const CQuoteRecord* stored) const {
    if (!(issue.source & (kFromLink | kFromShortRecord)) || !TakesBroadcast()) return true;
    const int service = ToInt32(Number(fields::SourceId).value_or(0));
    if (!stored) return service > 0 && (!g_link || g_link->IsCodeAuthorized(service));
    return AcceptsService(service, ToInt32(stored->Number(fields::SourceId).value_or(0)), issue.delayedCode != 0);
}

CQuoteRecord* CQuoteRecord::Store(CQuoteRecord* stored) {
    if (stored) {
        stored->Merge(*this);
    } else {
        stored = StoreNew();
        if (!stored) return nullptr;
        stored->m_received = {};
        stored->m_first = true;
        stored->issue.status |= CIssueRecord::kDeliver | CIssueRecord::kTraded;
    }
    CND::TellMonitor(*stored);
    return stored;
}

CQuoteRecord* CQuoteRecord::FindStored() const { return static_cast<CQuoteRecord*>(g_db->Index(kind).Find(GetSymbol())); }

CQuoteRecord* CQuoteRecord::StoreNew() const { return static_cast<CQuoteRecord*>(g_db->Insert(Clone())); }

const DerivedNames& CQuoteRecord::Names() const {
    if (m_names.symbol != GetSymbol() || m_names.exchange != exchangeCode)
        m_names = DerivedNames(GetSymbol(), exchangeCode, RecordKindOfSymbolKind(kind));
    return m_names;
}

uint32_t CQuoteRecord::Interest(const CQuoteRecord& known) const { return known.Names().Interest(InterestMode::All); }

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

void CQuoteRecord::Deliver(const CQuoteRecord& update, uint32_t wanted, UpdateMode mode) const {
    OutputForms forms = FormsOf(update);
    DeliverUnder(Names(), wanted, mode, forms);
    if (g_socks) g_socks->CountRecordSent();
}

void CQuoteRecord::DeliverUnder(const DerivedNames& names, uint32_t wanted, UpdateMode mode, OutputForms& forms) const {
    const struct {
        std::string_view name;
        uint32_t dde, socket;
    } rows[] = {{names.symbol, SymbolDde, SymbolSocket},
                {names.chainList, ChainListDde, ChainListSocket},
                {names.kindList, KindListDde, KindListSocket},
                {names.wildcard, WildcardDde, WildcardSocket},
                {names.secondWildcard, SecondWildcardDde, SecondWildcardSocket},
                {kAllTick, TickDde, TickSocket},
                {kAllClose, CloseDde, CloseSocket}};
    for (const auto& row : rows) {
        if (g_dde && (wanted & row.dde) && mode != UpdateMode::StoreForSockets) g_dde->PostDdeTopicUpdate(row.name, {.record = this});
        if (g_socks && (wanted & row.socket)) g_socks->Output(row.name, forms);
    }
    if (!g_socks || !(wanted & FilteredChainSocket)) return;
    const ChainValues chain = GetChainValues();
    forms.chain = &chain;
    g_socks->Output(names.filteredChain, forms);
    forms.chain = nullptr;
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
    static std::array<std::array<uint8_t, CND::kLongestRecord>, 3> s_buffers;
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
