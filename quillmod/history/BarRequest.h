// One request for bars, from the requester that makes it to the feed that answers in one or more segments.
#pragma once
#include "quillmod/feeds/FeedMgr.h"
#include "quillmod/history/BarSet.h"
#include "quillmod/include/CID.h"

#include <memory>
#include <optional>
#include <string>

// Bars in it that are known already make room for those that come anew.
struct CorrectionRange {
    int32_t first = -1, last = -1; // -1: the span that the answer speaks for
};

class IBarCallback {
public:
    // The bars live for this call only, and may be taken. `corrected` is null unless they take the place of others.
    virtual void OnBars(BarSet& bars, const CorrectionRange* corrected, bool complete) = 0;
    virtual void OnBarError(int code, int reserved) = 0;

protected:
    ~IBarCallback() = default;
};

class CBarRequest : public CRequest {
public:
    static std::shared_ptr<CBarRequest> CreateBarRequest(Quillmod* manager) { return std::make_shared<CBarRequest>(manager); }
    explicit CBarRequest(Quillmod* manager) : m_manager(manager) {}
    ~CBarRequest() override;

    void Initialize(const char* symbol, int32_t startTime, int32_t endTime, IBar::EINTERVAL interval);
    void Initialize(const char* symbol, int barCount, int32_t startTime, int32_t endTime, IBar::EINTERVAL interval);
    void SetCallback(IBarCallback* callback);
    void SetCidEvent(std::unique_ptr<CID::IEvent> event);
    std::unique_ptr<CID::IEvent> TakeCidEvent();
    bool HasCallback() const;
    bool IsValid() const { return m_interval != 0 && m_interval >= IBar::kMonthly; } // no tick-based bars
    void Trace(const char* step) const;

    void OnError(int code) override;
    void Detach() override { SetCallback(nullptr); }
    void deliverSegment(BarSet& segment, bool endOfList);

    // Set by the requester before it submits; the tick feeds turn them into their options text.
    int m_filterSwitch = 0, m_formTSwitch = 0, m_midnightSwitch = 0;
    int32_t m_sessionOpen = 0;
    int m_sessionClose = 0; // hour x 100 + minute, GMT
    int m_optionSwitch = 0; // a history request then carries the value
    int32_t m_optionValue = 0;
    bool m_useSettlement = false;

    std::string m_symbol;
    int32_t m_startTime = 0, m_endTime = 0;
    IBar::EINTERVAL m_interval{};
    int m_barCount = 0;                   // 0: the request goes by its times
    std::optional<std::string> m_detail;  // of the symbol's quote, for a history request; who brings it along needs no quote
    std::unique_ptr<BarSet> m_pendingSet; // keeps a minute bar that is split between two answers

private:
    std::string Describe() const;

    mutable CCriticalSection m_section;
    Quillmod* m_manager;
    IBarCallback* m_callback = nullptr;
    std::unique_ptr<CID::IEvent> m_cidEvent;
    bool m_complete = false;
};
