// Storing headlines. Their forms are in HeadlineForms.cpp.
#include "daskel/records/Headline.h"

#include "daskel/base/CmdLine.h"
#include "daskel/base/RecDiag.h"
#include "daskel/base/Symbols.h"
#include "daskel/base/Texts.h"
#include "daskel/records/NAlert.h"

namespace {

constexpr uint32_t kStoreBits = interest::SymbolEntry | interest::ChainListEntry | interest::KindListEntry;

CHeadline* FindHeadline(const RecordStore& store, std::string_view key) { return static_cast<CHeadline*>(store.FindKey(key, kHeadline)); }
CHeadlineSymbol* FindList(const RecordStore& store, std::string_view symbol) {
    return static_cast<CHeadlineSymbol*>(store.FindKey(symbol, kHeadlineSymbol));
}

void TellAlert(const RecordStore& store, std::string_view symbol) {
    if (auto* alert = static_cast<CNAlert*>(store.FindKey(symbol, kNewsAlert))) alert->SetHeadlineCount(GetHeadlineCount(store, symbol));
}

void EnterInLists(RecordStore& store, const CHeadline& headline) {
    for (const std::string& symbol : headline.Symbols()) {
        CHeadlineSymbol* list = FindList(store, symbol);
        if (!list) {
            auto fresh = std::make_unique<CHeadlineSymbol>();
            fresh->SetSymbol(symbol);
            list = static_cast<CHeadlineSymbol*>(store.Insert(std::move(fresh)));
        }
        if (list) list->AddEntry(headline.GetSymbol());
        TellAlert(store, symbol);
    }
}

void TakeFromLists(RecordStore& store, const CHeadline& headline) {
    for (const std::string& symbol : headline.Symbols()) {
        CHeadlineSymbol* list = FindList(store, symbol);
        if (!list) continue;
        list->RemoveEntry(headline.GetSymbol());
        if (list->Entries().empty()) store.RemoveRecord(symbol, kHeadlineSymbol);
        TellAlert(store, symbol);
    }
}

} // namespace

void CHeadline::Reset() {
    CDBBase::Reset();
    m_news = {};
    m_status = {};
    m_delivered = false;
}

void CHeadline::AddSymbol(std::string_view symbol) {
    if (!symbol.empty() && std::ranges::find(m_news.symbols, symbol) == m_news.symbols.end()) m_news.symbols.emplace_back(symbol);
}

int CHeadline::Update(RecordStore& store, UpdateMode mode) {
    SetSymbol(NormalizeSymbol(GetSymbol()));
    if (GetSymbol().empty() || ((issue.source & kFromFile) && IsOfEarlierDay(store.newsDay))) return kUpdateIgnored;
    const uint32_t wanted = store.Interest(GetSymbol(), kHeadlineList);
    if (issue.source == kAskChanged && !wanted) return kUpdateChangesNothing;
    issue.StampUpdate(m_status[0], true);

    // Servers send the latest headlines again at every subscription, and a headline may come over both links. Clients get it once.
    CHeadline* stored = FindHeadline(store, GetSymbol());
    const bool known = stored && Repeats(*stored);
    const bool delivered = known && stored->m_delivered;
    const bool toAll = IsForAll(store.feed);
    if ((wanted & kStoreBits) && (mode == UpdateMode::Store || mode == UpdateMode::StoreForSockets)) stored = Store(store);
    if (!known && (issue.source & (kFromLink | kFromShortRecord))) ++store.counters.headlines;

    if (!delivered && issue.source != kFromFile && (toAll || !known)) {
        // The news server tells the counts itself.
        if (toAll && mode != UpdateMode::StoreForSockets && issue.source != kFromNewsServer) RefreshStocks(store, Symbols());
        store.Audience().Updated(*this, *this, wanted, mode);
    }
    if (stored) stored->m_delivered = delivered || toAll;
    NoteNewsDay(store);
    return kUpdateDone;
}

bool CHeadline::Repeats(const CHeadline& stored) const {
    const auto sameButSlashes = [](char a, char b) { return a == b || (Contains("/\\", a) && Contains("/\\", b)); };
    return m_news.time == stored.m_news.time && std::ranges::equal(m_news.text, stored.m_news.text, sameButSlashes);
}

bool CHeadline::IsForAll(const FeedState& feed) const { return issue.source == kFromNewsServer || !feed.newsServer; }

CHeadline* CHeadline::Store(RecordStore& store) const {
    CHeadline* stored = FindHeadline(store, GetSymbol());
    if (!stored && Options().noHeadlineInDb) return nullptr;
    if (stored && stored->Symbols() != Symbols()) {
        WriteLog("HEADLINES->symbol array not equal for " + GetSymbol());
        TakeFromLists(store, *stored);
    }
    stored = static_cast<CHeadline*>(store.Upsert(*this));
    if (stored) EnterInLists(store, *stored);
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
    m_status = incoming.m_status;
    issue.MergeStatus(incoming.issue);
    issue.RecordTick(0, 0, false, m_status[0], m_news != before);
    return kUpdateDone;
}

// The day only moves on: a late headline of yesterday must not make today's look old.
void CHeadline::NoteNewsDay(RecordStore& store) const {
    const int64_t time = m_news.time.value_or(0);
    if (!IsValidTimeValue(time) || time <= store.newsDay) return;
    if (IsValidTimeValue(store.newsDay) && !IsSameLocalDay(time, store.newsDay)) store.counters.ResetNews();
    store.newsDay = time;
}

bool CHeadlineSymbol::AddEntry(std::string_view key) {
    if (std::ranges::find(m_entries, key) != m_entries.end()) return false;
    m_entries.emplace_back(key);
    return true;
}

bool CHeadline::IsOfEarlierDay(int64_t newsDay) const {
    return m_news.time && IsValidTimeValue(newsDay) && *m_news.time <= newsDay && !IsSameLocalDay(*m_news.time, newsDay);
}

int GetHeadlineCount(const RecordStore& store, std::string_view symbol) {
    const CHeadlineSymbol* list = FindList(store, symbol);
    return list ? int(list->Entries().size()) : 0;
}

const CHeadline* GetHeadlineForSymbol(const RecordStore& store, std::string_view symbol, size_t index) {
    const CHeadlineSymbol* list = FindList(store, symbol);
    return list && index < list->Entries().size() ? FindHeadline(store, list->Entries()[index]) : nullptr;
}

void DeleteHeadline(RecordStore& store, std::string key) {
    const CHeadline* headline = FindHeadline(store, key);
    if (!headline) return;
    const std::vector<std::string> symbols = headline->Symbols();
    TakeFromLists(store, *headline);
    store.RemoveRecord(key, kHeadline);
    if (!Options().IsInternetTcpInput()) RefreshStocks(store, symbols);
}

void RefreshStocks(RecordStore& store, const std::vector<std::string>& symbols) {
    for (const std::string& symbol : symbols)
        if (CDBBase* stock = store.FindRecord(symbol, kStock)) stock->Refresh(store);
}

bool IsSameLocalDay(int64_t a, int64_t b) { return TimeOfDayOnDate(a, 12, 0) == TimeOfDayOnDate(b, 12, 0); }
