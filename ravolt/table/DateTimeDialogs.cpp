#include "ravolt/table/DateTimeDialogs.h"

#include "ECommon/DisplayTime.h"
#include "ECommon/EPrice.h"
#include "platform/core/include/Characters.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/core/include/TypedDate.h"
#include "ravolt/base/StreamBlock.h"

using namespace dlg;

// ---- In requests and files

void DateTimeChoice::AppendRequestParameters(std::string& expr) const {
    if (on) expr += Format(",&EndETime=%u", time.GetValue());
}

void DateTimeChoice::Save(StreamData& stream) const {
    const StreamBlock block(stream);
    stream.PutLong(on);
    stream.PutDWord(time.GetValue());
}

void DateTimeChoice::Load(StreamData& stream) {
    const StreamBlock block(stream);
    on = stream.GetLong() != 0;
    time = stream.GetDWord();
}

void DateTimeRange::AppendRequestParameters(std::string& expr) const {
    if (on) expr += Format(",&EndETime2=%u", end.GetValue());
    if (on && hasStart) expr += Format(",&StartETime2=%u", start.GetValue());
}

void DateTimeRange::Save(StreamData& stream) const {
    const StreamBlock block(stream);
    stream.PutLong(on);
    stream.PutLong(hasStart);
    stream.PutDWord(start.GetValue());
    stream.PutDWord(end.GetValue());
}

void DateTimeRange::Load(StreamData& stream) {
    const StreamBlock block(stream);
    on = stream.GetLong() != 0;
    hasStart = stream.GetLong() != 0;
    start = stream.GetDWord();
    end = stream.GetDWord();
}

// ---- The dialogs

namespace {

constexpr UINT kSpecify = 1023, kSpecifyStart = 2608;
constexpr int kTmYear = 1900, kFirstRangeYear = 1981, kSecondsPerUnit = 2;

void TellInvalid(const char* what) { AfxMessageBox(Format("Invalid %s.", what), MB_ICONEXCLAMATION); }

void ToPickers(ETime shown, int64_t& date, int64_t& time) {
    date = DateForPicker(shown);
    time = shown.GetTimeOfDay() * kSecondsPerUnit;
}

std::optional<ETime> FromPickers(int64_t date, int64_t time) {
    std::tm fields{};
    if (!LocalTime(date, fields) || fields.tm_year + kTmYear < kFirstRangeYear) return {};
    ETime shown;
    shown.SetYMD(fields.tm_year + kTmYear, fields.tm_mon + 1, fields.tm_mday);
    return FromDisplayTime(shown + ETime(uint32_t(time / kSecondsPerUnit)));
}

// clang-format off
using Typed = DlgDateTime::Values;
const DlgRow kTimeRows[] = {
    Group(""),
        Check(kSpecify, "Specify Date/Time", &Typed::on),
        Text(1000, "Date (mm/dd/yy)", &Typed::date).If(kSpecify).Focus(),
        Text(1001, "Time (hh:mm)", &Typed::time).If(kSpecify),
    Buttons(), Push(IDOK, "OK"), Push(IDCANCEL, "Cancel"),
};

using Picked = DlgDateTime2::Values;
const DlgRow kRangeRows[] = {
    Check(kSpecify, "Specify Date/Time Range", &Picked::on),
    Group("End"),
        Date(2611, "Date:", &Picked::endDate).If(kSpecify).Focus(),
        Time(2610, "Time:", &Picked::endTime).If(kSpecify),
    Group("Start"),
        Check(kSpecifyStart, "Specify Start Date/Time", &Picked::hasStart).If(kSpecify),
        Date(2609, "Date:", &Picked::startDate).If(kSpecifyStart),
        Time(2612, "Time:", &Picked::startTime).If(kSpecifyStart),
    Buttons(), Push(IDOK, "OK"), Push(IDCANCEL, "Cancel"),
};
// clang-format on

} // namespace

DlgDateTime::DlgDateTime(DateTimeChoice& choice, CWnd* parent) : CDialog(170, "Date/Time", kTimeRows, &m_values, parent), m_choice(choice) {
    m_values.on = choice.on;
    if (choice.time == ETime()) return;
    m_values.date = ToDisplayTime(choice.time).Format(true, false);
    m_values.time = ToDisplayTime(choice.time).Format(false, true);
}

void DlgDateTime::OnOK() {
    if (!UpdateData()) return;
    const auto date = ReadDate(m_values.date);
    if (m_values.on && !date && !Trim(m_values.date).empty()) return TellInvalid("date"); // an empty field leaves the date as it is
    const auto time = ReadTime(m_values.time);
    const std::string typed = Trim(m_values.time);
    const bool keepsTime = typed.empty() || (typed.size() <= 2 && AllDigits(typed)); // a number too short for one does so, too
    if (m_values.on && !time && !keepsTime) return TellInvalid("time");
    ETime shown = ToDisplayTime(m_choice.time);
    if (date) shown.SetYMD(int(date->year()), int(unsigned(date->month())), int(unsigned(date->day())));
    if (time) shown = shown.GetDate() + ETime(uint32_t(time->count() / kSecondsPerUnit));
    m_choice = {m_values.on, FromDisplayTime(shown)};
    EndDialog(IDOK);
}

DlgDateTime2::DlgDateTime2(DateTimeRange& range, CWnd* parent)
    : CDialog(890, "Date/Time Range Request", kRangeRows, &m_values, parent), m_range(range), m_values{range.on, range.hasStart} {
    m_minSize.cx = 340; // has room for its caption
    const ETime today = GetLocalETime().GetDate();
    ToPickers(range.start == ETime() ? today - ETime::kDay : ToDisplayTime(range.start), m_values.startDate, m_values.startTime);
    ToPickers(range.end == ETime() ? today - 1 : ToDisplayTime(range.end), m_values.endDate, m_values.endTime);
}

void DlgDateTime2::OnOK() {
    if (!UpdateData()) return;
    const auto start = FromPickers(m_values.startDate, m_values.startTime), end = FromPickers(m_values.endDate, m_values.endTime);
    if (!start || !end) return TellInvalid("date");
    if (m_values.on && m_values.hasStart && *end < *start + ETime::kMinute) {
        AfxMessageBox("End Time must be greather than Start Time at least by 1 minute.", MB_ICONEXCLAMATION);
        return;
    }
    m_range = {m_values.on, m_values.hasStart, *start, *end};
    EndDialog(IDOK);
}
