#include "ravolt/chart/ChartScroll.h"

#include "ECommon/DisplayTime.h"
#include "client/include/RecordSpan.h"
#include "platform/core/include/Services.h"
#include "platform/ui/include/Wnd.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/commands.h"
#include "ravolt/base/messages.h"
#include "ravolt/panes/DataPane.h"

#include <algorithm>

// All bars from there to the newest are loaded and kept: with a slip in the year, minutes of decades.
constexpr int32_t kMostBarsBack = 1'000'000;

struct ChartScroll::Goal {
    uint32_t time = 0; // none
    Position position = kCenter;
    bool isDate = false;   // the user's
    bool isNewest = false; // of each chart, rather than the time: one that trades less lies behind the others
    int32_t beyond = 0;    // records from there into the room for drawings
};
ChartScroll::Goal ChartScroll::s_shared;

// ---- By the user

void ChartScroll::ScrollRecords(int records) {
    const bool shift = IsKeyPressed(VK_SHIFT);
    if (IsLinked()) {
        if (const int32_t middle = m_chart.MiddleIndex(); !shift && middle != kNoRecord) BroadcastTime(middle + records);
    } else if (shift)
        Frame().SendMessageToAllViews(WM_VIEW_COMMAND, kScrollRecords, records);
    else
        m_chart.ScrollAndRefresh(records);
}

void ChartScroll::ScrollPages(int pages) {
    if (!IsLinked() && IsKeyPressed(VK_SHIFT)) // each chart by pages of its own
        Frame().SendMessageToAllViews(WM_VIEW_COMMAND, kScrollPages, pages);
    else
        ScrollRecords(pages * RecordsOfPage());
}

void ChartScroll::ScrollAlone(int records) {
    if (!IsLinked()) m_chart.ScrollAndRefresh(records);
}

int ChartScroll::RecordsOfPage() const { return m_chart.m_pHScale ? m_chart.m_pHScale->ComputeNRecs() / 4 * 3 : 0; }

void ChartScroll::ScrollPrice(int percent) {
    CDataPane* price = m_chart.GetPricePane();
    if (!price) return;
    m_chart.m_nAutoScale = 0;
    price->GetVScale()->ScrollPercent(percent);
}

int32_t ChartScroll::ToNewest() const { return m_chart.m_pHScale->BlankBars() - m_chart.m_pHScale->GetBarOffset(); }

void ChartScroll::ScrollToNewest() {
    if (!m_chart.m_pHScale) return;
    m_missing.reset();
    m_chart.ScrollBars(ToNewest());
    m_chart.RefreshPanes(true);
    Frame().MarkWorkspaceDirty();
}

bool ChartScroll::FollowNewestPrices() {
    CHScalePane* scale = m_chart.m_pHScale.get();
    TRecordSet* set = m_chart.GetMainRecordSet();
    const auto loaded = set ? LoadedRecords(*set) : std::nullopt;
    int32_t first = 0, last = 0;
    if (!loaded || !scale || !set->GetRecRange(&first, &last) || loaded->last >= first) return false;
    const int32_t blankBars = scale->GetBarOffset(), back = loaded->last - scale->GetNewestIndex();
    if (blankBars < 0) return false; // he looks at older bars
    m_missing.reset();
    m_chart.ScrollBars(back);
    set->scrollToData(0); // the next new bar moves the window by its distance from this one
    set->Scroll(blankBars, false);
    scale->Slide(back);
    scale->ScrollBy(-back);
    m_chart.RefreshPanes(true);
    return true;
}

bool ChartScroll::GoToDate(uint32_t date, Position position) {
    const Goal goal{date, position, true};
    if (IsLinked()) s_shared = goal; // its next symbol is shown there, too
    if (!ScrollTo(goal)) return false;
    m_chart.RefreshPanes(true); // a scale set by hand was meant for other prices
    return true;
}

bool ChartScroll::ScrollTo(const Goal& goal) {
    const TRecordSet* set = m_chart.GetMainRecordSet();
    const int32_t anchor = RecordAt(goal.position);
    m_missing.reset();
    if (!set || anchor == kNoRecord) return false;
    if (goal.isNewest) {
        if (const int32_t records = ToNewest() + goal.beyond) m_chart.ScrollAndRefresh(records);
        return true;
    }
    const bool isIntraday = set->GetIntervalDWord() < ETime::kDaily; // whose times are the user's: his day begins at his midnight
    int32_t index = IndexOfTime(goal.isDate && isIntraday ? FromDisplayTime(goal.time).GetValue() : goal.time);
    if (index == kNoRecord) return true;
    if (const int32_t farthest = m_chart.m_pHScale->GetNewestIndex() - kMostBarsBack; index < farthest) {
        index = farthest;
        Frame().SetNote("Charts of minutes go back a million bars at most. Older dates need a longer interval.");
    }
    int32_t records = index - anchor;
    if (!goal.isDate && index > m_chart.m_pHScale->GetNewestIndex()) records = std::min(records, std::max(ToNewest(), 0));
    if (records) m_chart.ScrollAndRefresh(records);
    m_missing = index - anchor - records;
    return true;
}

int32_t ChartScroll::RecordAt(Position position) const {
    const TRecordSet* set = m_chart.GetMainRecordSet();
    int32_t first = 0, last = 0;
    if (!set || !set->GetRecRange(&first, &last)) return kNoRecord;
    return position == kLeft ? first : position == kRight ? last : m_chart.MiddleIndex();
}

int32_t ChartScroll::IndexOfTime(uint32_t time) const {
    const TRecordSet* set = m_chart.GetMainRecordSet();
    bool approximate = false;
    const int32_t index = set ? set->GetIndex(time, &approximate) : kNoRecord;
    return index != kNoRecord && approximate ? index + 1 : index;
}

// ---- Together with others

static int s_syncedCharts = 0;

void ChartScroll::SetTimeSync(bool on) {
    if (on == m_bTimeSync) return;
    m_bTimeSync = on;
    if (!on) {
        if (!--s_syncedCharts) s_shared = {};
    } else if (s_syncedCharts++)
        FollowSoon();
    else
        BroadcastTime(m_chart.MiddleIndex());
}

void ChartScroll::BroadcastTime(int32_t record, int32_t pulled, bool rescales) {
    constexpr uint32_t kBeforeAll = 0, kAfterAll = (ETime::MaxValue() - ETime(366 * ETime::kDay)).GetValue(); // beyond the data
    const TRecordSet* set = IsLinked() ? m_chart.GetMainRecordSet() : nullptr;
    uint32_t time = 0;
    if (!set || record == kNoRecord) return;
    const int32_t moved = record - m_chart.MiddleIndex(), beyond = moved - ToNewest();
    // Among older bars a chart with more room than the one that was scrolled may stand beyond its newest bar already. It goes on by itself.
    const bool hadRoom = s_shared.time && !s_shared.isNewest && ToNewest() + pulled < 0;
    const bool isNewest = beyond >= 0 && !hadRoom;
    const Position position = isNewest ? kCenter : s_shared.position; // a date's: narrow and wide charts have other times in their middle
    const int32_t anchor = RecordAt(position) + moved;
    if (!set->GetETime(anchor, TRecordSet::OpenTime, &time) || time == kBeforeAll || time == kAfterAll) return;
    s_shared = {.time = time, .position = position, .isNewest = isNewest, .beyond = isNewest && s_shared.isNewest ? beyond : 0};
    if (hadRoom && moved) m_chart.ScrollAndRefresh(moved);
    Frame().SendMessageToAllViews(WM_SYNC_TIME, rescales);
}

void ChartScroll::FollowSoon() {
    if (CWnd* window = m_chart.GetWnd(); window && IsLinked()) window->PostMessage(WM_SYNC_TIME);
}

void ChartScroll::OnSyncTime(bool rescales) {
    if (s_shared.time && IsLinked() && ScrollTo(s_shared) && rescales) m_chart.RefreshPanes(true);
}

// Not by the time itself: all charts that show older bars move on a little with each new one. A chart whose window grows shows its newest
// bars rather than an empty half, and finds back when it shrinks.
void ChartScroll::KeepCommonTime(Room room, const std::function<void()>& change) {
    const int32_t before = IsLinked() && m_missing ? RecordAt(s_shared.position) : kNoRecord;
    change();
    const int32_t now = RecordAt(s_shared.position);
    if (before == kNoRecord || now == kNoRecord || !m_missing) return;
    const int32_t away = before + *m_missing - now;
    const bool stays = room == Room::kSpacing && !*m_missing; // the user looks at this time
    const int32_t records = stays ? away : std::min(away, std::max(ToNewest(), 0));
    m_missing = away - records;
    if (records) m_chart.ScrollAndRefresh(records);
}
