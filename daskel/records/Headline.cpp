// Storing and delivering headlines. Their forms are in HeadlineForms.cpp.
#include "daskel/records/Headline.h"

#include "daskel/Daskel.h"
#include "daskel/app/MainWindow.h"
#include "daskel/base/CmdLine.h"
#include "daskel/base/RecDiag.h"
#include "daskel/base/Symbols.h"
#include "daskel/base/Texts.h"
#include "daskel/db/ND.h"
#include "daskel/delivery/DDE.h"
#include "daskel/delivery/DkSocks.h"
#include "daskel/subscriptions/Interest.h"
#include "daskel/tables/DkTables.h"

namespace {

constexpr uint32_t kStoreBits = interest::SymbolEntry | interest::ChainListEntry | interest::KindListEntry;

CHeadline* FindHeadline(std::string_view key) { return static_cast<CHeadline*>(g_db->FindRecord(key, kHeadline)); }
CHeadlineSymbol* FindList(std::string_view symbol) {
    return g_db ? static_cast<CHeadlineSymbol*>(g_db->FindRecord(symbol, kHeadlineSymbol)) : nullptr;
}

void EnterInLists(const CHeadline& headline) {
    for (const std::string& symbol : headline.Symbols()) {
        CHeadlineSymbol* list = FindList(symbol);
        if (!list) {
            auto fresh = std::make_unique<CHeadlineSymbol>();
            fresh->SetSymbol(symbol);
            list = static_cast<CHeadlineSymbol*>(g_db->Insert(std::move(fresh)));
        }
        if (list) list->AddEntry(headline.GetSymbol());
    }
}

void TakeFromLists(const CHeadline& headline) {
    for (const std::string& symbol : headline.Symbols()) {
        CHeadlineSymbol* list = FindList(symbol);
        if (!list) continue;
        list->RemoveEntry(headline.GetSymbol());
        if (list->Entries().empty()) g_db->RemoveRecord(symbol, kHeadlineSymbol);
    }
}

} // namespace

void CHeadline::Reset() {
    CDBBase::Reset();
    m_news = {};
    m_serviceCodes.clear();
    m_status = {};
    m_delivered = false;
}

void CHeadline::AddSymbol(std::string_view symbol) {
    if (!symbol.empty() && std::ranges::find(m_news.symbols, symbol) == m_news.symbols.end()) m_news.symbols.emplace_back(symbol);
}

void CHeadline::SetServiceCode(std::string_view code) {
    m_news.service = code;
    m_serviceCodes.clear();
    if (!g_tables) return;
    for (const int number : g_tables->GetServiceCodes({&m_news.service, 1}, CDkTables::kNewsServices))
        m_serviceCodes.push_back(uint32_t(number));
}

int CHeadline::Update(UpdateMode mode) {
    SetSymbol(NormalizeSymbol(GetSymbol()));
    if (!g_db || GetSymbol().empty()) return kUpdateIgnored;
    const uint32_t wanted = GetSymbolInterest(GetSymbol(), 0, kHeadlineList, InterestMode::All);
    if (issue.source == kAskChanged && !wanted) return kUpdateChangesNothing;
    issue.StampUpdate(m_status[0], true);

    // Servers send the latest headlines again at every subscription, and a headline may come over both links. Clients get it once.
    CHeadline* stored = FindHeadline(GetSymbol());
    const bool known = stored && Repeats(*stored);
    const bool delivered = known && stored->m_delivered;
    const bool toAll = issue.source == kFromNewsServer || !(g_main && g_main->HasNewsServer());
    if ((wanted & kStoreBits) && (mode == UpdateMode::Store || mode == UpdateMode::StoreForSockets)) stored = Store();
    if (g_diag && !known && (issue.source & (kFromLink | kFromShortRecord))) ++g_diag->headlines;

    if (!delivered && issue.source != kFromFile && (toAll || !known)) Deliver(wanted, toAll, mode);
    if (stored) stored->m_delivered = delivered || toAll;
    NoteNewsDay();
    return kUpdateDone;
}

bool CHeadline::Repeats(const CHeadline& stored) const {
    const auto sameButSlashes = [](char a, char b) { return a == b || (Contains("/\\", a) && Contains("/\\", b)); };
    return m_news.time == stored.m_news.time && std::ranges::equal(m_news.text, stored.m_news.text, sameButSlashes);
}

CHeadline* CHeadline::Store() const {
    CHeadline* stored = FindHeadline(GetSymbol());
    if (!stored && Options().noHeadlineInDb) return nullptr;
    if (stored && stored->Symbols() != Symbols()) {
        WriteLog("HEADLINES->symbol array not equal for " + GetSymbol());
        TakeFromLists(*stored);
    }
    stored = static_cast<CHeadline*>(g_db->Upsert(*this));
    if (stored) EnterInLists(*stored);
    return stored;
}

int CHeadline::Merge(const CDBBase& record) {
    const auto& incoming = static_cast<const CHeadline&>(record);
    if (incoming.issue.source & kFromFile) return kUpdateDone;
    const News before = m_news;
    const News& news = incoming.m_news;
    if (!news.symbols.empty()) m_news.symbols = news.symbols;
    if (!news.text.empty()) m_news.text = news.text;
    if (!news.storyNumber.empty()) m_news.storyNumber = news.storyNumber;
    if (news.time) m_news.time = news.time;
    if (news.value1) m_news.value1 = news.value1;
    if (news.value2) m_news.value2 = news.value2;
    m_news.service = news.service;
    m_serviceCodes = incoming.m_serviceCodes;
    m_status = incoming.m_status;
    issue.MergeStatus(incoming.issue);
    issue.RecordTick(0, 0, false, m_status[0], m_news != before);
    return kUpdateDone;
}

void CHeadline::Deliver(uint32_t wanted, bool toAll, UpdateMode mode) const {
    const std::string_view list = GetAllListName(kHeadlineList);
    if (toAll && mode != UpdateMode::StoreForSockets) {
        if (g_dde) {
            if (wanted & interest::SymbolDde) g_dde->PostDdeTopicUpdate(GetSymbol(), {this});
            if (wanted & interest::KindListDde) g_dde->PostDdeTopicUpdate(list, {this});
            for (const std::string& symbol : Symbols()) g_dde->PostDdeTopicUpdate("HL_" + symbol, {this});
        }
        if (issue.source != kFromNewsServer) RefreshStocks(Symbols()); // the news server tells the counts itself
    }
    if (!g_socks || !(wanted & (interest::SymbolSocket | interest::KindListSocket))) return;

    std::vector<uint8_t> block(CND::kLongestRecord);
    block.resize(size_t(MakeVesk(kOutBinary, block, {.offsetMinutes = -Options().timeZoneOffset})));
    OutputForms forms{Bytes(block)};
    std::vector<uint32_t> codes;
    forms.rights = GetRecordServiceCodes(*this, codes);
    forms.deliveryFlags |= OutputForms::NeverQueue | (toAll ? 0u : OutputForms::NewsServersOnly);
    g_socks->Output(GetSymbol(), forms);
    g_socks->Output(list, forms);
    g_socks->CountRecordSent();
}

// The day only moves on: a late headline of yesterday must not make today's look old.
void CHeadline::NoteNewsDay() const {
    const int64_t time = m_news.time.value_or(0);
    if (!IsValidTimeValue(time) || time <= g_db->newsDay) return;
    if (g_main && IsValidTimeValue(g_db->newsDay) && !IsSameLocalDay(time, g_db->newsDay)) g_main->ResetNewsCounters();
    g_db->newsDay = time;
}

bool CHeadlineSymbol::AddEntry(std::string_view key) {
    if (std::ranges::find(m_entries, key) != m_entries.end()) return false;
    m_entries.emplace_back(key);
    return true;
}

int GetHeadlineCount(std::string_view symbol) {
    const CHeadlineSymbol* list = FindList(symbol);
    return list ? int(list->Entries().size()) : 0;
}

int CountVisibleHeadlines(std::string_view symbol, const ServiceRights& rights) {
    const CHeadlineSymbol* list = FindList(symbol);
    if (!list) return 0;
    return int(std::ranges::count_if(list->Entries(), [&](const std::string& key) {
        const CHeadline* headline = FindHeadline(key);
        return headline && rights.CanSendRecord(*headline);
    }));
}

const CHeadline* GetHeadlineForSymbol(std::string_view symbol, size_t index) {
    const CHeadlineSymbol* list = FindList(symbol);
    return list && index < list->Entries().size() ? FindHeadline(list->Entries()[index]) : nullptr;
}

void DeleteHeadline(std::string key) {
    const CHeadline* headline = FindHeadline(key);
    if (!headline) return;
    const std::vector<std::string> symbols = headline->Symbols();
    TakeFromLists(*headline);
    g_db->RemoveRecord(key, kHeadline);
    if (!Options().IsInternetTcpInput()) RefreshStocks(symbols);
}

void RefreshStocks(const std::vector<std::string>& symbols) {
    for (const std::string& symbol : symbols)
        if (CDBBase* stock = g_db->FindRecord(symbol, kStock)) stock->Refresh();
}

bool IsSameLocalDay(int64_t a, int64_t b) { return TimeOfDayOnDate(a, 12, 0) == TimeOfDayOnDate(b, 12, 0); }
