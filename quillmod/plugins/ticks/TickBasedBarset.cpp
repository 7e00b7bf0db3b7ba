#include "quillmod/plugins/ticks/TickBasedBarset.h"

#include "quillmod/base/Logging.h"

#include <algorithm>
#include <ranges>
#include <utility>

namespace {

constexpr int kMostBars = 1000000;
constexpr int kTicksInRound = 2000;

// Markets without trades of their own.
bool UsesQuotes(std::string_view symbol) { return symbol.ends_with("-FX") || symbol.ends_with("-GB") || symbol.ends_with("-PX"); }

int SessionStartOf(const IBarSubscriptionOptions& options) { return options.GetSessionStartHour() * 100 + options.GetSessionStartMinute(); }
int SessionEndOf(const IBarSubscriptionOptions& options) { return options.GetSessionEndHour() * 100 + options.GetSessionEndMinute(); }

} // namespace

TickBasedBarset::TickBasedBarset(ManagerServices& manager, const TickBasedSymbol& symbol, IBarSubscriptionOptions& options)
    : IBarSet(manager.IsSingleThreaded()), BarsetNotifier(manager.GetTimerHeap()), m_manager(manager), m_symbol(symbol.underlying),
      m_interval(symbol.interval), m_value(symbol.value),
      m_options(&options), m_filter{{SessionStartOf(options), SessionEndOf(options)}, UsesQuotes(m_symbol), symbol.filtered} {
    options.SetMultiplierValue(symbol.value);
}

int TickBasedBarset::GetMultiplier() const { return ToCoord(m_value); }

bool TickBasedBarset::Start() {
    ForgetBars();
    m_loading = true;
    m_barLimit = std::max(m_options.GetBarCount(), 0);
    m_filter.startTime = m_options.GetStartTime();
    if (m_options.GetRealTime()) m_options.SetEndTime(m_manager.GetServerTime());

    TicSubscriptionOptions options;
    options.SetRealTime(m_options.GetRealTime()).SetEndTime(m_options.GetEndTime()).SetTicCount(kTicksInRound);
    options.SetFilter(m_filter.withoutTyped).SetFormT(1).SetTradesOnly(!m_filter.usesQuotes);
    options.SetHourMinute(m_options.GetSessionStartHour(), m_options.GetSessionStartMinute());
    options.SetAdjust(m_options.GetSplitAdjust()).SetCID(0);
    const std::string symbol = Format("%s{%.4i-%.4i}", m_symbol, SessionStartOf(m_options), SessionEndOf(m_options));
    if (m_manager.FindTicSetPlugin(symbol.c_str())) m_ticks = m_manager.SubscribeTics(symbol.c_str(), this, &options); // no feed knows it
    if (!m_ticks) {
        TraceMessage("Failed to subscribe to tick set.");
        return false;
    }
    m_error = 0;                                   // a tick set that has failed for others is asked again
    if (m_ticks->IsComplete()) m_nextPump.Start(); // it was loaded before, and tells nothing by itself
    return true;
}

void TickBasedBarset::Close() {
    CloseNotifier();
    m_closed = true;
    ReleaseTicks();
}

void TickBasedBarset::ReleaseTicks() {
    ++m_run;
    m_nextPump.Stop();
    if (m_ticks) m_manager.UnsubscribeTics(std::exchange(m_ticks, nullptr), this);
}

void TickBasedBarset::ForgetBars() {
    m_bars.clear();
    m_builder = CreateTickBasedBarBuilder(m_interval, m_value, m_filter.session);
    m_walked = m_dayTicks = m_builtDayTicks = 0;
    m_walkedAtRequest = -1;
    m_shrunk = m_reachedStart = m_endOfData = false;
}

void TickBasedBarset::Refresh() {
    IAutoLock lock(this);
    if (m_closed) return;
    ReleaseTicks();
    if (Start()) return;
    m_error = kErrorNoData;
    m_nextPump.Start();
}

void TickBasedBarset::ShrinkToTime(int32_t time, int) {
    IAutoLock lock(this);
    DropOldest(size_t(std::ranges::lower_bound(m_bars, time, {}, &TickBasedBar::startTime) - m_bars.begin()));
}

void TickBasedBarset::ShrinkToCount(uint32_t count, int) {
    IAutoLock lock(this);
    DropOldest(m_bars.size() - std::min<size_t>(count, m_bars.size()));
}

void TickBasedBarset::DropOldest(size_t count) {
    m_bars.erase(m_bars.begin(), m_bars.begin() + ptrdiff_t(count));
    m_shrunk = m_shrunk || count > 0;
}

// --- History ---

int TickBasedBarset::RequestMoreBars(int count) {
    IAutoLock lock(this);
    if (GetCount() > kMostBars || m_loading || (m_endOfData && !m_shrunk) || m_closed || count <= 0) return 0;
    if (m_bars.empty() || !m_ticks) {
        Refresh();
        return 1;
    }
    m_barLimit = std::min(GetCount() + std::min(count, kMostBars), kMostBars + 1);
    m_filter.startTime = -1;
    m_loading = true;
    m_reachedStart = false;
    m_error = 0;
    m_nextPump.Start();
    return 1;
}

bool TickBasedBarset::WantsMore() const {
    return !m_reachedStart && GetCount() <= kMostBars && (m_barLimit == 0 || GetCount() < m_barLimit);
}

void TickBasedBarset::OnTicBackFill(ITicSet*) {
    IAutoLock lock(this);
    if (!m_loading || m_closed || !m_ticks) return;
    const int before = GetCount();
    WalkBack();
    if (GetCount() != before) BNFireOnBarBackFill(this);
}

void TickBasedBarset::WalkBack() {
    if (m_shrunk) ForgetBars(); // or a hole would stay where the dropped bars were
    const TickReader ticks(*m_ticks, m_filter);
    const bool forwardOnly = m_builder->IsForwardOnly();
    for (int index = ticks.GetCount() - m_walked; index-- > 0 && WantsMore();) {
        const int32_t time = ticks.TimeAt(index);
        if (m_dayTicks > 0 && time < m_dayStart) {
            RebuildOldestDay(ticks);
            m_dayTicks = m_builtDayTicks = 0;
        }
        m_reachedStart = time < m_filter.startTime;
        if (m_reachedStart) break;
        if (m_dayTicks++ == 0) m_dayStart = m_filter.session.GetSessionStart(time);
        ++m_walked;
        if (forwardOnly) continue;
        if (const auto tick = ticks.Read(index)) m_builder->AddTick(*tick, Direction::Backward, kMostBars, m_bars);
    }
    // Each older tick may move every range bar of its day. Cutting anew only when the day has doubled keeps the work in proportion.
    if (forwardOnly && m_dayTicks > 0 && m_dayTicks >= 2 * m_builtDayTicks) RebuildOldestDay(ticks);
}

void TickBasedBarset::RebuildOldestDay(const TickReader& ticks) {
    const int64_t nextDay = int64_t(m_dayStart) + kSecondsPerDay;
    const int count = ticks.GetCount(), first = std::max(count - m_walked, 0);
    const auto indices = std::views::iota(first, count);
    const int last = first + int(std::ranges::partition_point(indices, [&](int i) { return ticks.TimeAt(i) < nextDay; }) - indices.begin());
    m_bars.erase(m_bars.begin(), std::ranges::partition_point(m_bars, [&](const TickBasedBar& bar) { return bar.startTime < nextDay; }));

    auto builder = CreateTickBasedBarBuilder(m_interval, m_value, m_filter.session);
    const TickBasedBars day = ticks.BuildDay(*builder, first, last, kMostBars - GetCount());
    if (m_bars.empty()) m_builder = std::move(builder); // live ticks go on with the day's last bar
    m_builder->Reset(Direction::Backward);
    m_bars.insert(m_bars.begin(), day.begin(), day.end());
    m_builtDayTicks = m_dayTicks;
}

void TickBasedBarset::GoOn() {
    IAutoLock lock(this);
    if (!m_loading || m_closed) return;
    if (m_error) return OnTicError(m_ticks, m_error);
    const int run = m_run;
    OnTicBackFill(m_ticks);
    if (run != m_run) return;

    if (WantsMore()) {
        if (!m_ticks->IsComplete()) return; // another set has asked it
        const bool broughtNothing = std::exchange(m_walkedAtRequest, m_walked) == m_walked;
        const int32_t oldest = m_ticks->GetCount() ? m_ticks->GetFirstTime() : m_options.GetEndTime();
        if (!broughtNothing && m_ticks->RequestTicsBefore(oldest, kTicksInRound)) return;
        TraceMessage("End of data has reached. Tick count: %d, bar count: %d.", m_ticks->GetCount(), GetCount());
        m_endOfData = true;
    }
    // At the end of the data the oldest day is whole too.
    if (m_dayTicks > m_builtDayTicks && (m_endOfData || m_builder->IsForwardOnly())) RebuildOldestDay(TickReader(*m_ticks, m_filter));
    m_walkedAtRequest = -1;
    m_loading = false;
    BNFireOnBarBackFillComplete(this);
}

void TickBasedBarset::OnTicError(ITicSet*, int code) {
    IAutoLock lock(this);
    m_error = code;
    m_walkedAtRequest = -1;
    if (std::exchange(m_loading, false) || m_bars.empty()) BNFireOnBarError(this, code);
}

// --- Live ticks ---

void TickBasedBarset::OnTicUpdate(ITicSet*, ITic* live) {
    IAutoLock lock(this);
    if (m_walked == 0 && m_loading) return; // the walk begins with it
    if (m_walked++ == 0) {                  // there was no history
        m_dayStart = m_filter.session.GetSessionStart(live->GetTime());
        m_dayTicks = 1;
    }
    if (m_walkedAtRequest >= 0) ++m_walkedAtRequest;
    const std::optional<BarTick> tick = m_filter.Read(*live);
    if (!tick) return;
    if (GetLastBarTime() < m_filter.session.GetSessionStart(tick->time)) m_builder->Reset(Direction::Forward);

    const size_t count = m_bars.size();
    const TickBasedBar newest = count ? m_bars.back() : TickBasedBar();
    m_builder->AddTick(*tick, Direction::Forward, GetCount() + kMostBars, m_bars);
    TellChangedBars(count && !m_bars[count - 1].IsSame(newest) ? count - 1 : count);
}

// Each is told while it is the newest bar of the set.
void TickBasedBarset::TellChangedBars(size_t first) {
    if (first == m_bars.size()) return;
    const std::vector<TickBasedBar> later(m_bars.begin() + ptrdiff_t(first) + 1, m_bars.end());
    m_bars.resize(first + 1);
    const int run = m_run;
    BNFireOnBarUpdate(this, GetLastBar());
    for (const TickBasedBar& bar : later) {
        if (run != m_run) return;
        BNFireOnBarUpdate(this, &m_bars.emplace_back(bar));
    }
}
