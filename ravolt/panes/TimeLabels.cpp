#include "ravolt/panes/TimeLabels.h"

#include "ECommon/EPrice.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/panes/ChartHost.h"

#include <algorithm>
#include <utility>

namespace {

struct Date {
    int year = 0, month = 1, day = 1;
    explicit Date(ETime time) { time.GetYMD(year, month, day); }
};

const char* Ordinal(int day) {
    if (day / 10 == 1) return "th";
    return day % 10 == 1 ? "st" : day % 10 == 2 ? "nd" : day % 10 == 3 ? "rd" : "th";
}

} // namespace

TimeLabels::TimeLabels(CHScalePane& scale, const TRecordSet& set, CDC& dc) : m_scale(scale), m_set(set), m_dc(dc) {
    TEXTMETRIC metrics;
    dc.GetTextMetrics(metrics);
    m_height = metrics.tmHeight - metrics.tmInternalLeading - std::max(metrics.tmDescent - 2, 0);
    m_gap = std::max(Width("0"), 5);
    m_upperLimit = m_lowerLimit = scale.m_rect.right;
    m_first = scale.XToBarIndex(0) - 1;
    m_last = scale.GetLastIndex();
}

uint32_t TimeLabels::Time(int32_t record, int kind) const {
    uint32_t time = 0;
    return m_set.GetETime(record, kind, &time) ? time : 0;
}

// Bars of a day and more belong to a date of the exchange, whatever the user's clock says.
ETime TimeLabels::Shown(int32_t record, int kind) const {
    const uint32_t time = Time(record, kind);
    return m_intraday && time ? ToDisplayTime(time) : ETime(time);
}

uint32_t TimeLabels::SessionStart(int32_t record) const { return Time(record, TRecordSet::OpenTime) - Time(record, TRecordSet::FromOpen); }

int32_t TimeLabels::LastOfSession(int32_t record) const {
    const uint32_t start = SessionStart(record);
    for (uint32_t left = ETime::kDay / std::max(m_set.GetIntervalDWord(), 1u); left > 0 && SessionStart(record + 1) == start; --left)
        ++record;
    return record;
}

// A night session opens on the evening before its day.
ETime TimeLabels::Day(int32_t record) {
    if (!m_intraday) return Time(record, TRecordSet::CloseTime);
    if (const uint32_t start = SessionStart(record); start != m_sessionStart) {
        m_sessionStart = start;
        m_sessionDay = ETime(Time(LastOfSession(record), TRecordSet::CloseTime) - 1).GetDate();
    }
    return m_sessionDay;
}

bool TimeLabels::StartsSession(int32_t record) const {
    uint32_t fromOpen = 1;
    return m_set.GetETime(record, TRecordSet::FromOpen, &fromOpen) && fromOpen == 0;
}

bool TimeLabels::Bar::Holds(uint32_t period) const { return open && (uint64_t(open) + period - 1) / period * period < close; }

// Labels

void TimeLabels::Store(int left, int width, bool upper, const std::string& text) {
    const CRect& pane = m_scale.m_rect;
    const int top = upper ? pane.top + 4 : pane.bottom - m_height - 3;
    m_scale.m_labels.push_back({.text = text, .rect = {left, top, left + width, top + m_height}});
}

bool TimeLabels::AddUpper(int x, const std::string& text, Align align, int more) {
    const int width = Width(text), left = align == Centred ? x - (width + 1) / 2 : std::max(x, m_scale.m_rect.left + 2);
    if (left < m_scale.m_rect.left || left + width > m_upperLimit) return false;
    Store(left, width, true, text);
    m_upperLimit = left - m_gap - more;
    return true;
}

// The newest one moves to the left when it would be cut off.
bool TimeLabels::AddLower(int x, const std::string& text) {
    const int width = Width(text);
    int left = std::max(x + 2, m_scale.m_rect.left + 2);
    const bool newest = m_lowerLimit == m_scale.m_rect.right;
    if (newest) left = std::min(left, m_lowerLimit - width - 2);
    if (left < m_scale.m_rect.left || left + width > m_lowerLimit) return false;
    Store(left, width, false, text);
    m_lowerLimit = left - m_gap;
    return true;
}

bool TimeLabels::AddMonth(int32_t record) {
    const Date date(Day(record));
    const std::string month(MonthName(date.month));
    return AddLower(X(record), date.month == 1 ? month + Format(" %d", date.year) : month);
}

// A day is named once, at its first record or at the left edge, however many sessions it has. Ticks know no sessions. New York's afternoon
// is the next morning for a user in Tokyo, whose clock the hours show.
void TimeLabels::AddDays() {
    const bool isTicks = m_set.GetIntervalDWord() == ETime::kTicks;
    const auto dayOf = [&](int32_t record) {
        const ETime shown = Shown(record, TRecordSet::OpenTime).GetDate();
        return isTicks ? shown : std::max(shown, Day(record));
    };
    ETime earlier = dayOf(m_last);
    for (int32_t record = m_last; record >= m_first; --record) {
        const ETime day = std::exchange(earlier, dayOf(record - 1));
        if (!Time(record, TRecordSet::OpenTime)) continue;
        const bool leftmost = record == m_first || X(record) <= m_scale.m_rect.left;
        if (!leftmost && earlier == day) continue;
        const Date date(day);
        AddLower(X(record), Format("%02d-%02d %s", date.month, date.day, kWeekdayNames[day.GetDayOfWeek()]));
        if (leftmost) return;
    }
}

// Grid

// Dots of the horizontal lines keep about the same distance however the bars are spaced, and move with them.
void TimeLabels::BuildFineGrid() {
    const int spacing = m_scale.GetBarSpacing();
    const int records = spacing < 3 ? (spacing + 2) / spacing : 1, parts = std::max(spacing / 4, 1);
    const int32_t right = m_last + (m_scale.m_nDataWidth - m_scale.m_xLast) / spacing + 1;
    for (int32_t record = right; record >= m_first; --record) {
        if (record % records) continue;
        for (int part = 0; part < parts; ++part) m_scale.m_fineGrid.push_back(X(record) - spacing * part / parts);
    }
}

void TimeLabels::Build() {
    BuildFineGrid();
    const int minutes = int(m_set.GetIntervalDWord() / ETime::kMinute);
    m_intraday = minutes < int(ETime::kDaily / ETime::kMinute);
    if (minutes == 0) return BuildTicks();
    if (!m_intraday) return BuildCalendar(minutes);

    const int records = std::max(m_scale.ComputeNRecs(Width("0269")), 1);
    const int64_t perLabel = int64_t(records) * minutes * 3 / 2;
    if (perLabel <= 15)
        BuildIntraday({450, 150, 450});
    else if (perLabel <= 30)
        BuildIntraday({900, 300, 900});
    else if (perLabel <= 60)
        BuildIntraday({1800, 450, 1800});
    else if (perLabel <= 90)
        BuildIntraday({1800, 900, 3600});
    else if (const int sessions = FittingSessions(); sessions < 2)
        BuildHours(perLabel);
    else if (perLabel <= 600 || sessions < 10)
        BuildSessions(perLabel > 270);
    else
        BuildCalendar(minutes);
}

// Those of currencies are three times as long as a share's, so a small window may hold no start of a day, or of a week.
int TimeLabels::FittingSessions() const {
    const uint32_t bars = Time(LastOfSession(m_last), TRecordSet::FromOpen) / m_set.GetIntervalDWord() + 1;
    return (m_last - m_first) / int(bars);
}

void TimeLabels::BuildHours(int64_t minutesPerLabel) {
    constexpr uint32_t kHoursPerLabel[] = {2, 3, 4, 6}, kWidest = 12;
    const auto fitting = std::ranges::find_if(kHoursPerLabel, [&](uint32_t hours) { return hours * kMinutesPerHour >= minutesPerLabel; });
    const uint32_t period = (fitting != std::end(kHoursPerLabel) ? *fitting : kWidest) * ETime::kHour;
    BuildIntraday({period, period / 2, period});
}

// Ticks

void TimeLabels::BuildTicks() {
    int32_t first = 0, last = 0;
    m_set.GetRecRange(&first, &last);
    m_first = std::max(m_first, first);
    m_last = std::min(m_last, last);
    while (m_last > m_first && !Time(m_last, TRecordSet::OpenTime)) --m_last; // the right margin has no ticks
    if (!BuildTicks({30, 15, 30}, true) && !BuildTicks({150, 30, 150}, true)) BuildTicks({450, 150, 450}, false);
    AddDays();
}

// False when the labels come so close that most of them had to be left out.
bool TimeLabels::BuildTicks(const Periods& periods, bool mayFail) {
    m_scale.m_labels.clear();
    m_scale.m_minorGrid.clear();
    m_scale.m_majorGrid.clear();
    m_upperLimit = m_scale.m_rect.right;
    int misses = 0;
    uint32_t time = Time(m_last, TRecordSet::OpenTime);
    for (int32_t record = m_last; record > m_first; --record) {
        const uint32_t earlier = Time(record - 1, TRecordSet::OpenTime);
        if (!earlier) break;
        const auto begins = [&](uint32_t period) { return time / period != earlier / period; };
        if (begins(periods.minor)) m_scale.m_minorGrid.push_back(X(record));
        if (begins(periods.major)) m_scale.m_majorGrid.push_back(X(record));
        if (begins(periods.label)) {
            int hours, minutes, seconds;
            Shown(record, TRecordSet::OpenTime).GetHMS(hours, minutes, seconds);
            if (!AddUpper(X(record), Format("%02d%02d", hours, minutes), Centred, m_gap) && mayFail && ++misses > 3) return false;
        }
        time = earlier;
    }
    return true;
}

// Minutes

void TimeLabels::BuildIntraday(const Periods& periods) {
    const bool running = !Prefs().m_bOldStyleTimeScale;
    AddDays();
    for (int32_t record = m_last; record >= m_first; --record) {
        const int x = X(record);
        const Bar bar = At(record);
        if (bar.Holds(periods.minor)) m_scale.m_minorGrid.push_back(x);
        if (bar.Holds(periods.major)) m_scale.m_majorGrid.push_back(x);

        if (StartsSession(record)) m_scale.m_separators.push_back(x);

        if (running || !bar.Holds(periods.label)) continue;
        int hours, minutes, seconds;
        Shown(record, TRecordSet::OpenTime).GetHMS(hours, minutes, seconds);
        std::string text = Format("%02d%02d", hours, minutes);
        if (periods.label >= ETime::kHour && minutes != 30) {
            hours = (hours + (minutes > 30)) % 24;
            text = hours ? Format("%d", hours) : "12am";
        }
        AddUpper(x, text, Centred, Width(text) / 2);
    }
    if (running) BuildRunningLabels();
}

// Counted from the first visible session's start, so that they stay on their bars while the chart scrolls.
void TimeLabels::BuildRunningLabels() {
    bool approximate;
    const uint32_t open = Time(m_first, TRecordSet::OpenTime), fromOpen = Time(m_first, TRecordSet::FromOpen);
    const int32_t start = open ? std::min(m_set.GetIndex(open - fromOpen, &approximate), m_first) : m_first;
    std::vector<CScalePane::Label>& labels = m_scale.m_labels;
    const int distance = Width("00");
    const size_t others = labels.size();
    int end = INT32_MIN;
    for (int32_t record = start; record <= m_last; ++record) {
        int hours, minutes, seconds;
        Shown(record, TRecordSet::OpenTime).GetHMS(hours, minutes, seconds);
        const std::string text = minutes ? Format("%02d%02d", hours, minutes) : Format("%d", hours);
        const int width = Width(text), left = X(record) - (width + 1) / 2;
        if (left <= (end == INT32_MIN ? end : end + distance)) {
            if (!StartsSession(record)) continue;
            if (labels.size() > others) labels.pop_back(); // a session's start goes before the time shortly before it
        }
        end = left + width;
        if (left >= m_scale.m_rect.left && end <= m_scale.m_rect.right) Store(left, width, true, text);
    }
}

// Days of an intraday chart; in the weekly look only Mondays stand out
void TimeLabels::BuildSessions(bool weekly) {
    const uint32_t minor = 4 * m_set.GetIntervalDWord();
    bool newest = true;
    for (int32_t record = m_last; record >= m_first; --record) {
        const int x = X(record);
        if (!weekly && At(record).Holds(minor)) m_scale.m_minorGrid.push_back(x);
        if (!StartsSession(record)) {
            if (record == m_first) AddMonth(record);
            continue;
        }
        const ETime day = Day(record);
        const Date date(day), before(Day(record - 1));
        if (date.month != before.month) {
            m_scale.m_separators.push_back(x);
            AddMonth(record);
        }
        (!weekly || day.GetDayOfWeek() == 1 ? m_scale.m_majorGrid : m_scale.m_minorGrid).push_back(x);
        const bool isOneOfSeveral = Time(record, TRecordSet::SessionInfo) > 1; // sessions of its day
        const ETime opens = Shown(record, TRecordSet::OpenTime);
        const int named = Date(isOneOfSeveral ? opens : day).day; // beside a time that of the same clock
        std::string text = Format("%d%s", named, newest ? Ordinal(named) : "");
        if (isOneOfSeveral) {
            int hours, minutes, seconds;
            opens.GetHMS(hours, minutes, seconds);
            text += Format("/%02d:%02d", hours, minutes);
        }
        if (AddUpper(x, text, FromX)) newest = false;
    }
}

// Days and more

// The calendar reaches back for centuries; the years before the symbol's first price get no labels.
void TimeLabels::SkipEmptyPast() {
    const int16_t close = m_set.GetFieldIx("Close");
    double value;
    for (int32_t record = m_first; record <= m_last; ++record)
        if (m_set.GetRecDouble(record, close, &value)) {
            m_first = record;
            return;
        }
}

// The finest labels that have room; years always do.
void TimeLabels::BuildCalendar(int minutes) {
    SkipEmptyPast();
    const int spacing = m_scale.GetBarSpacing();
    const double barsPerDay = (m_intraday ? 390.0 : double(kMinutesPerDay)) / minutes;
    const auto fits = [&](double days, const char* text) { return spacing * barsPerDay * days >= Width(text) + m_gap; };
    if (minutes < 7200 && fits(5, "00")) return BuildWeeks();
    if (minutes <= 7200 && fits(60, "Mar")) return BuildMonths(fits(10, "Mar"));
    if (minutes < 86400 && fits(240, "0000")) return BuildYears(0, 1);
    const bool quarters = minutes <= 86400;
    BuildYears(quarters ? 1 : 5, quarters && fits(5 * 240, "0000") ? 5 : 10);
}

void TimeLabels::BuildWeeks() {
    for (int32_t record = m_last; record >= m_first; --record) {
        const ETime time = Day(record), earlier = Day(record - 1);
        const Date date(time);
        if (date.month != Date(earlier).month) {
            m_scale.m_majorGrid.push_back(X(record));
            AddMonth(record);
        }
        if (time.GetDayOfWeek() < earlier.GetDayOfWeek()) {
            m_scale.m_minorGrid.push_back(X(record));
            AddUpper(X(record), Format("%d", date.day), Centred);
        }
    }
}

// Quarters when there is no room for every month
void TimeLabels::BuildMonths(bool everyMonth) {
    for (int32_t record = m_last; record >= m_first; --record) {
        const Date date(Day(record));
        if (date.month == Date(Day(record - 1)).month) continue;
        const int x = X(record);
        m_scale.m_minorGrid.push_back(x);
        if (date.month == 1) AddUpper(x, Format("%d", date.year), FromX);
        if (!everyMonth && date.month % 3 != 1) continue;
        m_scale.m_majorGrid.push_back(x);
        AddLower(x, std::string(MonthName(date.month)));
    }
}

// Every `majorStep` years a label; `minorStep` 0: a column for each quarter
void TimeLabels::BuildYears(int minorStep, int majorStep) {
    for (int32_t record = m_last; record >= m_first; --record) {
        const Date date(Day(record)), before(Day(record - 1));
        const int x = X(record);
        if (date.year == before.year) {
            if (minorStep == 0 && date.month != before.month && date.month % 3 == 1) m_scale.m_minorGrid.push_back(x);
        } else if (date.year % majorStep == 0) {
            m_scale.m_majorGrid.push_back(x);
            AddUpper(x, Format("%d", date.year), FromX);
        } else if (minorStep && date.year % minorStep == 0) {
            m_scale.m_minorGrid.push_back(x);
        }
    }
    if (m_scale.m_labels.empty()) AddUpper(X(m_first), Format("%d", Date(Day(m_first)).year), FromX);
}
