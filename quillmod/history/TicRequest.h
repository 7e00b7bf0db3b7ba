// One request for ticks, and the answers of the tick server in their two forms.
#pragma once
#include "quillmod/feeds/FeedMgr.h"
#include "quillmod/history/InternalTic.h"

#include <span>
#include <string>

// A bounded view of one answer; records are newest first.
class ITicResponse {
public:
    virtual ~ITicResponse() = default;
    virtual int IsExtendedRecord() const = 0; // 96-byte records, with identities
    virtual const char* GetSymbol() const = 0;
    virtual int GetStatus() const = 0;
    virtual int32_t GetRangeStart() const = 0;
    virtual int32_t GetRangeEnd() const = 0;
    virtual int GetCount() const = 0; // never more than the message holds
    virtual CInternalTic GetTic(int index) const = 0;
    virtual int32_t GetTurnaround() const = 0;
    virtual int IsExtendedAnswer() const = 0;
    virtual int HasMoreData() const = 0;
};

class ITicCallback {
public:
    virtual void OnTics(const ITicResponse& response, int final) = 0; // the answer lives for this call only
    virtual void OnTicRequestError(int code) = 0;

protected:
    ~ITicCallback() = default;
};

class CTicRequest : public CRequest {
public:
    CTicRequest();
    ~CTicRequest() override;
    void Init(const char* symbol, int32_t startTime, int32_t endTime);
    void SetCallback(ITicCallback* callback);
    bool HasCallback() const;
    void Deliver(const ITicResponse& response, int final);
    void OnError(int code) override;
    void Detach() override { SetCallback(nullptr); }

    std::string m_symbol;
    int32_t m_startTime = 0, m_endTime = 0;
    int m_filter = 0, m_formT = 0, m_tradesOnly = 0, m_quotesOnly = 0;
    int m_count = 0;
    uint8_t m_cid = 0;

private:
    mutable CCriticalSection m_section;
    ITicCallback* m_callback = nullptr;
};
