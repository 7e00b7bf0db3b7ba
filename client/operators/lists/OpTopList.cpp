#include "client/operators/lists/OpTopList.h"

#include "ECommon/EPrice.h"
#include "client/operators/OperatorMgr.h"
#include "client/refdata/MarketTime.h"
#include "client/web/HotListsDataRequester.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"

#include <chrono>
#include <cstring>

static OperatorMakerFor<OpTopList> s_topLists(OP_TOPLIST);
static constexpr uint32_t kRefreshMs = 10000, kKeepMs = 60000;
static constexpr int32_t kMostSymbols = 100;

class TopListStrategy {
public:
    struct Row {
        std::string text;                        // a list's title, or a symbol
        std::string value;                       // of a symbol
        std::pair<int32_t, int32_t> ids{-1, -1}; // of a list
    };

    explicit TopListStrategy(OpTopList& owner) : m_owner(owner) {}
    virtual ~TopListStrategy() = default;
    virtual void request() = 0;
    virtual bool hasField(int16_t field) const = 0;

    std::vector<Row> rows;

protected:
    OpTopList& m_owner;
};

namespace {

class TopListHotlistsStrategy final : public TopListStrategy, private IHotListsReciever {
public:
    using TopListStrategy::TopListStrategy;
    void request() override { m_requester.request(*this); }
    bool hasField(int16_t field) const override { return field == TopListSet::kSymbol; }

private:
    void onHotlists(const leaders::DatasetsMap& datasets, const std::map<int32_t, leaders::HotlistsMap>& hotlists) override {
        rows.clear();
        for (const auto& [datasetId, datasetName] : datasets)
            if (const auto found = hotlists.find(datasetId); found != hotlists.end())
                for (const auto& [hotlistId, list] : found->second.lists)
                    rows.push_back({.text = datasetName + ' ' + list.name, .ids = {datasetId, hotlistId}});
        m_owner.OnRowsReplaced();
    }

    HotListsRequester m_requester;
};

class TopListContentStrategy final : public TopListStrategy, private IHotListContentReciever, private ITLSetSink {
public:
    using TopListStrategy::TopListStrategy;

    void request() override {
        if (!m_catalogue) OpenCatalogue();
        if (!m_catalogue) return;
        const char* name = m_owner.GetRequest().GetSymbol();
        int row = m_catalogue->hotlistIndex(name);
        if (row == TopListSet::kNoList) row = m_catalogue->hotlistIndex(CurrentHotListName(name).c_str());
        if (row == TopListSet::kNoList) return;
        m_ids = m_catalogue->dataAndHotlistIndex(row);
        m_requester.request(*this);
    }
    bool hasField(int16_t field) const override { return field >= TopListSet::kSymbol && field <= TopListSet::kTitle; }

private:
    void OpenCatalogue() {
        m_catalogue.reset(m_owner.GetManager().CreateTopListSet(""));
        if (!m_catalogue) return;
        m_catalogue->SetSink(this);
        m_catalogue->Init();
    }
    void OnChange(TopListSet*, int, int32_t, int32_t) override {
        if (m_owner.IsRequestPending()) m_owner.Refresh();
    }

    void onHotlistContent(leaders::SymbolsVec content) override {
        rows.clear();
        for (leaders::SymbolValue& item : content.items) rows.push_back({std::move(item.symbol), Format("%.2f", item.value)});
        m_owner.OnRowsReplaced(content.time ? std::optional(PacificToUtc(*content.time)) : std::nullopt);
    }
    void onError() override { m_owner.OnRowsLost(); }
    int32_t datasetId() const override { return m_ids.first; }
    int32_t hotlistId() const override { return m_ids.second; }
    int32_t count() const override { return kMostSymbols; }

    std::unique_ptr<TopListSet> m_catalogue;
    std::pair<int32_t, int32_t> m_ids;
    HotListContentRequester m_requester;
};

} // namespace

OpTopList::OpTopList(uint16_t type, SessionServices& session) : TopListOperator(type, session) {}
OpTopList::~OpTopList() = default;

bool OpTopList::Parse(const OpRequest& request) {
    m_request = request;
    const std::string_view name = request.GetSymbol();
    if (name.empty() || name == TopListSet::kMasterList)
        m_strategy = std::make_unique<TopListHotlistsStrategy>(*this);
    else
        m_strategy = std::make_unique<TopListContentStrategy>(*this);
    return true;
}

bool OpTopList::Create() {
    Refresh();
    return true;
}

void OpTopList::Refresh() {
    m_refreshTimer.Start(kRefreshMs);
    m_strategy->request();
}

void OpTopList::OnRowsReplaced(std::optional<int64_t> listTime) {
    m_refreshTimer.Stop();
    if (listTime) m_listTime = listTime;
    m_sets.ForEach(*this, [](TopListSet& set) { set.Notify(1, 0, 0); });
}

// The list is not empty, it can't be had: it counts as awaited again.
void OpTopList::OnRowsLost() {
    m_strategy->rows.clear();
    m_refreshTimer.Start(kRefreshMs);
    m_sets.ForEach(*this, [](TopListSet& set) { set.Notify(1, 0, 0); });
}

void OpTopList::OnTimer(uint32_t clock) {
    if (m_refreshTimer.IsActive() && m_refreshTimer.IsExpired(clock, false)) Refresh();
    ExpireOnTimer(*this, m_deleteTimer, clock);
}

void OpTopList::OnSecondFlag(uint8_t lostServices) {
    if (!IsServiceLost(lostServices)) return;
    OnRowsLost();
    SharedOnSecondFlag(*this, m_deleteTimer, lostServices);
}

int OpTopList::Compare(const Operator& other) const { return std::strcmp(m_request.GetSymbol(), other.GetRequest().GetSymbol()); }

std::string OpTopList::GetTitle() const {
    std::string title = m_request.GetSymbol();
    if (IsRequestPending()) {
        title += " (Requesting...)";
    } else if (m_listTime) { // the catalogue has none
        bool oddSecond = false;
        int hours, minutes, seconds;
        ToDisplayTime(UtcToMarket(*m_listTime, &oddSecond)).GetHMS(hours, minutes, seconds);
        title += Format(" at %02d:%02d:%02d", hours, minutes, seconds + oddSecond);
    }
    return title;
}

// Sets

bool OpTopList::Attach(TopListSet* set) {
    OnUserAttached(m_sets.Add(set));
    return true;
}
void OpTopList::Detach(TopListSet* set) {
    if (m_sets.Remove(set) == 0) m_deleteTimer.Start(kKeepMs);
}

int OpTopList::GetRowCount() const { return int(m_strategy->rows.size()); }

const char* OpTopList::GetString(int32_t row, int16_t column) const {
    if (row < 0 || row >= GetRowCount() || !m_strategy->hasField(column)) return nullptr;
    const TopListStrategy::Row& found = m_strategy->rows[size_t(row)];
    return (column == TopListSet::kValue ? found.value : found.text).c_str();
}

int OpTopList::hotlistIndex(const char* title) const {
    const auto& rows = m_strategy->rows;
    const auto found = std::ranges::find(rows, std::string_view(title), &TopListStrategy::Row::text);
    return found != rows.end() && found->value.empty() ? int(found - rows.begin()) : TopListSet::kNoList;
}

std::pair<int32_t, int32_t> OpTopList::dataAndHotlistIndex(int row) const {
    return row >= 0 && row < GetRowCount() ? m_strategy->rows[size_t(row)].ids : TopListStrategy::Row().ids;
}

int64_t PacificToUtc(int64_t reading) {
    using namespace std::chrono;
    const sys_seconds clock{seconds(reading)};
    const year thisYear = year_month_day(floor<days>(clock)).year();
    const bool summer = clock >= sys_days(thisYear / April / Sunday[1]) + 2h && clock < sys_days(thisYear / October / Sunday[last]) + 2h;
    return reading + seconds(summer ? 7h : 8h).count();
}
