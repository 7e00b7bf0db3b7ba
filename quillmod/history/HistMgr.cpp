#include "quillmod/history/HistMgr.h"

#include "outside/tolbrin/PastAnswers.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Clock.h"
#include "quillmod/base/Logging.h"
#include "quillmod/base/TimeHelpers.h"
#include "quillmod/feeds/FeedOwner.h"
#include "quillmod/include/Errors.h"
#include "quillmod/include/ParsedSymbol.h"

#include <algorithm>

namespace {

constexpr int kOtherKind = 4096; // what a feed with flag 0x20 reports itself as
constexpr IBar::EINTERVAL kPeriods[] = {IBar::kDaily, IBar::kWeekly, IBar::kMonthly};
constexpr int kIsOption = 0x40, kHasOptionValue = 0x80; // flags of a request

struct AnswerLayout : tolbrin::DaysLayout {
    const char* name; // for the log
};
constexpr AnswerLayout kAnswers[] = {
    {tolbrin::kShortDaysAnswer, "TOLAPI_NOTIFY_HIST_RESPONSE"},
    {tolbrin::kLongDaysAnswer, "TOLAPI_NOTIFY_HIST_RESPONSE3"},
    {tolbrin::kDaysAnswer, "TOLAPI_NOTIFY_HIST_BAR_RESPONSE"},
};
constexpr int kShortAnswer = tolbrin::kShortDaysAnswer.kind, kFullAnswer = tolbrin::kDaysAnswer.kind;

// Values that no history request is served with: its client hears of them.
constexpr bool IsRefusal(int code) { return code >= -15 && code <= -12; }

std::string LocalTimeText(const char* format, int32_t time) {
    std::tm fields;
    return LocalTime(time, fields) ? FormatTime(format, fields) : "";
}

CGenericBar ReadShortRecord(ByteReader in) { // the date is the local one of its time
    CGenericBar bar;
    std::tm date;
    if (LocalTime(in.I32(), date)) bar.SetStartTime(DateToEpochSeconds(date.tm_year + 1900, date.tm_mon + 1, date.tm_mday));
    bar.SetHigh(in.Float());
    bar.SetLow(in.Float());
    bar.SetOpen(in.Float());
    bar.SetLast(in.Float());
    bar.SetVolume(in.U32());
    return bar;
}

CGenericBar ReadLongRecord(std::span<const uint8_t> record, bool settlement) {
    using namespace tolbrin::day_bar;
    const auto value = [&](size_t at) { return GetDoubleLe(&record[at]); };
    CGenericBar bar;
    bar.SetStartTime(YyyymmddToEpochSeconds(int32_t(Get32le(&record[kDate]))));
    bar.SetOpen(value(kOpen));
    bar.SetHigh(value(kHigh));
    bar.SetLow(value(kLow));
    bar.SetLast(settlement && value(kSettlement) != 0 ? value(kSettlement) : value(kLast));
    bar.SetVolume(value(kVolume));
    bar.SetOpenInterest(value(kInterest));
    return bar;
}

} // namespace

CHistMgr::CHistMgr(FeedOwner& manager, std::string server, std::string user, std::string password, int flags)
    : CFeedMgr(manager, std::move(server), std::move(user), std::move(password), "HistMgr"), m_otherKind(flags & 0x20) {}

CHistMgr::~CHistMgr() = default;

int CHistMgr::GetFeedKind() const { return m_otherKind ? kOtherKind : int(kFeedHistory); }

int CHistMgr::Connect(FeedPool& pool) {
    DebugLog("CHistMgr::connect %s user %s\n", GetServer(), GetUser());
    return OpenConnection(pool, tolbrin::kHistory) ? -1 : 0;
}

int CHistMgr::Disconnect() {
    CloseConnection();
    ReportStatus(kStatusDisconnected, 0);
    CancelAllRequests(0);
    return 0;
}

int CHistMgr::Submit(const std::shared_ptr<CBarRequest>& request, int32_t id) {
    const bool byCount = request->m_barCount > 0;
    if (GetLoggingManager().IsEnabled()) {
        const auto text = [](int32_t time) { return LocalTimeText("%m-%d-%Y %H:%M:%S", time); };
        if (byCount)
            DebugLog("CHistMgr::submit: %s:%d barCount: %d end time: %s\n", request->m_symbol, request->m_interval, request->m_barCount,
                     text(request->m_endTime));
        else
            DebugLog("CHistMgr::submit: %s:%d start time: %s end time: %s\n", request->m_symbol, request->m_interval,
                     text(request->m_startTime), text(request->m_endTime));
    }
    if (!IBarSet::IsDWM(request->m_interval)) return -1;
    const int period = -1 - request->m_interval;
    request->m_lastActivity = m_manager.GetServerTime();
    if (!RegisterRequest(id, request) && FindRequest(id) != request) return -1;

    const int flags = (IsParsedOptionSymbol(request->m_symbol) ? kIsOption : 0) | (request->m_optionSwitch ? kHasOptionValue : 0);
    const int value = request->m_optionSwitch ? request->m_optionValue : 0;
    const int32_t endDate = EpochSecondsToYyyymmdd(request->m_endTime);
    const char* const detail = request->m_detail ? request->m_detail->c_str() : "";
    const int result =
        byCount ? tolbrin::RequestHistoryCount(GetHandle(), request->m_symbol.c_str(), request->m_barCount, endDate, period, flags, value,
                                               detail, id)
                : tolbrin::RequestHistoryDates(GetHandle(), request->m_symbol.c_str(), EpochSecondsToYyyymmdd(request->m_startTime),
                                               endDate, period, flags, value, detail, id);
    return WaitsForConnection(result) ? 0 : result;
}

int CHistMgr::OnMessage(int kind, int sub, const char*, int, const void* data, int length) {
    switch (kind) {
    case tolbrin::kConnected: DebugLog("CHistMgr - TOLBRIN_NOTIFY_CONNECT %d\n", sub); break;
    case tolbrin::kLost: DebugLog("CHistMgr - TOLBRIN_NOTIFY_DISCONNECT %d\n", sub); break;
    case tolbrin::kRetrying: DebugLog("CHistMgr - Received TOLBRIN_NOTIFY_RETRY\n"); break;
    }
    if (!TakeConnectionNotice(kind, sub)) OnAnswer(kind, {static_cast<const uint8_t*>(data), size_t(std::max(length, 0))});
    return 0;
}

void CHistMgr::OnConnected() {
    for (const auto& [id, request] : ReportConnected())
        if (const auto bars = std::dynamic_pointer_cast<CBarRequest>(request)) Submit(bars, id);
}

void CHistMgr::OnAnswer(int kind, std::span<const uint8_t> answer) {
    const auto layout = std::find_if(std::begin(kAnswers), std::end(kAnswers), [&](const AnswerLayout& row) { return row.kind == kind; });
    if (layout == std::end(kAnswers)) {
        DebugLog("CHistMgr - Received unknown message type %d\n", kind);
        return;
    }
    if (answer.size() < layout->records) {
        DebugLog("%s of %d bytes\n", layout->name, answer.size());
        return;
    }
    const auto number = [&](size_t at) { return int32_t(Get32le(&answer[at])); };
    const int code = number(layout->kStatus), period = number(layout->period), complete = number(layout->complete);
    const size_t count = std::min((answer.size() - layout->records) / layout->recordSize, size_t(std::max(number(layout->count), 0)));
    DebugLog("%s iRetCode=%d\n", layout->name, code);
    DebugLog("CHistMgr::RESPONSE5 %s:%d count=%d retCode=%d isComplete=%d\n",
             ByteReader(answer.subspan(layout->symbol)).Text(tolbrin::kAnswerSymbolWidth), period, count, code, complete);

    const int32_t id = number(layout->id);
    const auto request = std::dynamic_pointer_cast<CBarRequest>(FindRequest(id));
    if (!request) return;
    if (!request->HasCallback()) {
        DebugLog("Abandoned callback\n");
        return;
    }
    if (IsRefusal(code)) return request->OnError(code); // it stays until it is cancelled or forgotten
    if (code != 0 && code != kErrorServed) {
        if (code != 1) DebugLog("Unhandled return from tolbrin %d\n", code);
        return;
    }

    BarSet bars(&m_manager, request->m_symbol.c_str(), request->m_interval, request->m_useSettlement, 0, 0);
    if (layout->adjustFactor) bars.adjustFactor = number(layout->adjustFactor);
    const IBar::EINTERVAL interval = kPeriods[period >= 0 && period <= 2 ? period : 0];
    for (size_t i = 0; i < count; ++i) {
        const auto record = answer.subspan(layout->records + i * layout->recordSize, layout->recordSize);
        CGenericBar bar =
            kind == kShortAnswer ? ReadShortRecord(ByteReader(record)) : ReadLongRecord(record, kind == kFullAnswer && bars.useSettlement);
        bar.SetInterval(interval);
        bar.SetMultiplier(0);
        bar.NormalizeStartTime();
        bar.setAuthoritative(true);
        bar.setComplete(i + 1 < count); // the newest one may go on
        bars.AddBar(bar);
    }
    if (GetLoggingManager().IsEnabled()) {
        const auto text = [](int32_t time) { return LocalTimeText("%d/%m/%y %H:%M:%S", time); };
        DebugLog("CHistMgr::RESPONSE5 %s:%d %s -> %s\n", request->m_symbol, period, text(bars.GetFirstBarTime()),
                 text(bars.GetLastBarTime()));
    }
    if (complete)
        RemoveRequest(id);
    else
        request->m_lastActivity = m_manager.GetServerTime();
    request->deliverSegment(bars, complete);
}
