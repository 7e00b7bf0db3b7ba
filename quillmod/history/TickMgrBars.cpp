// Bars of minutes, which the tick feeds serve too.
#include "quillmod/base/Logging.h"
#include "quillmod/base/TimeHelpers.h"
#include "quillmod/feeds/FeedOwner.h"
#include "quillmod/history/PastAnswer.h"
#include "quillmod/history/TickMgr.h"
#include "quillmod/include/Errors.h"

#include <algorithm>

static constexpr int kLaterAnswers[] = {-16, kErrorAskLater}; // another answer follows by itself

template <class... A> static void Log(int level, std::string_view format, const A&... args) {
    LogLine(LogSwitch::TickMgr, "tickmgr", 0, level, format, args...);
}

int CTickMgr::SubmitBarRequest(std::shared_ptr<CBarRequest> request, int32_t* id) {
    const int32_t number = *id = Prepare(*request, request->m_symbol);
    return RegisterRequest(number, request) ? SendBarRequest(*request, number) : -1;
}

int CTickMgr::SendBarRequest(CBarRequest& request, int32_t id) {
    request.m_lastActivity = m_manager.GetServerTime();
    const bool byCount = m_barCounts && request.m_barCount >= 1;
    if (!byCount) request.m_barCount = 0; // the requester sees by it that it will get a range
    const int32_t start = byCount ? 0 : request.m_startTime;
    const std::string options = BarOptions(request);
    Log(3, "submit(): NBARS supported=%s symbol=%s interval=%d barcount=%d starttime=%s endtime=%s", m_barCounts ? "Y" : "N",
        request.m_symbol, request.m_interval, request.m_barCount, FormatGmtTime(start), FormatGmtTime(request.m_endTime));

    const char* const symbol = request.m_symbol.c_str();
    const uint64_t key = request.m_continued ? request.m_continuationKey : 0;
    const int result = m_extendedRequests
                           ? tolbrin::RequestBars(GetHandle(), symbol, start, request.m_endTime, request.m_interval, options.c_str(), id,
                                                  uint32_t(key), uint32_t(key >> 32))
                           : tolbrin::RequestBars(GetHandle(), symbol, start, request.m_endTime, request.m_interval, options.c_str(), id);
    Log(3, "KvrRequestBarData: options=%s turnaround=%d", options, id);
    return ResultOf(result);
}

std::string CTickMgr::BarOptions(CBarRequest& request) const {
    const std::unique_ptr<CID::IEvent> correction = request.TakeCidEvent();
    if (!request.m_options.empty()) return request.m_options;
    std::string options = request.m_filterSwitch ? "FILTER=T" : "FILTER=F";
    if (request.m_formTSwitch) options += " FORMT=T";
    if (request.m_sessionOpen >= 1) options += Format(" OPENTIME=%d", request.m_sessionOpen);
    if (request.m_sessionClose >= 1) options += Format(" CLOSE_HHMM_GMT=%d", request.m_sessionClose);
    if (!request.m_midnightSwitch) options += " MIDNIGHT=F";
    if (request.m_barCount >= 1) options += Format(" NBARS=%d", request.m_barCount);
    if (correction && correction->GetType() & CID::kManual) {
        options += " CIDBAR=T";
    } else if (correction) {
        const CID::Id& id = *correction->GetNewCID();
        options += Format(" CIDBAR=%u|%u|%u", id.a, id.c, id.b & 3u);
    }
    return options;
}

void CTickMgr::OnBarAnswer(const PastAnswer& answer) {
    const int32_t id = answer.GetTurnaround();
    const auto request = std::dynamic_pointer_cast<CBarRequest>(FindRequest(id));
    if (!request) return;
    Log(3, "processBarResponse: count=%d %s:%d %s -> %s", answer.GetCount(), answer.GetSymbol(), answer.GetInterval(),
        FormatGmtTime(answer.GetRangeStart()), FormatGmtTime(answer.GetRangeEnd()));
    if (!request->HasCallback()) {
        Log(1, "client abandoned their callback.");
        return;
    }
    const int status = answer.GetStatus();
    if (std::ranges::count(kLaterAnswers, status) || (status == 0 && answer.GetInterval() == 0)) return;
    if (status != 0 && status != kErrorServed) return request->OnError(status);

    BarSet bars(&m_manager, answer.GetSymbol(), IBar::EINTERVAL(answer.GetInterval()), request->m_useSettlement, 0, 0);
    FillBars(answer, *request->m_pendingSet, bars);
    bars.SetDeliveredBegin(answer.GetRangeStart());
    bars.SetDeliveredEnd(answer.GetRangeEnd());
    bars.SetMoreData(answer.HasMoreData());
    if (request->m_splits) bars.ApplySplitAdjustment(*request->m_splits);

    request->m_continued = answer.IsExtendedAnswer() && !answer.IsLast(); // the next part comes by itself, unless the connection breaks
    request->m_continuationKey = answer.GetKey();
    if (answer.IsLast())
        RemoveRequest(id);
    else
        request->m_lastActivity = m_manager.GetServerTime();
    request->deliverSegment(bars, answer.IsLast());
}

// The newest bar of a part that others follow may go on in the next one: `pending` keeps it until then.
void CTickMgr::FillBars(const PastAnswer& answer, BarSet& pending, BarSet& bars) {
    const auto barOf = [&](int index, bool authoritative, bool complete) {
        CTolbrinBar view(answer.GetRecord(index).first<CTolbrinBar::kRecordSize>());
        view.setAuthoritative(authoritative);
        view.setComplete(complete);
        return CGenericBar(view);
    };
    int left = answer.GetCount();
    if (pending.GetCount()) {
        if (left) {
            const CGenericBar oldest = barOf(left - 1, false, false);
            if (oldest.GetStartTime() == pending.GetFirstBarTime()) { // like a live bar: it keeps the open and brings the last price
                pending.AddBar(oldest);
                --left;
            }
        }
        if (left || answer.IsLast()) {
            CGenericBar whole = pending.At(0);
            whole.setComplete(true);
            bars.AddBar(whole);
            pending.Clear();
        }
    }
    for (int i = left; i-- > 0;) {
        const bool goesOn = i == 0 && answer.IsExtendedAnswer() && !answer.IsLast();
        const CGenericBar bar = barOf(i, true, !goesOn);
        if (bar.GetStartTime() < answer.GetRangeStart() || bar.GetStartTime() > answer.GetRangeEnd())
            TraceMessage("Receiving unwanted bars.\n");
        else
            (goesOn ? pending : bars).AddBar(bar);
    }
}
