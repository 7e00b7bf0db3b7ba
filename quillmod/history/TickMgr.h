// A tick feed: ticks, and bars of minutes. The manager has two, which differ in their service.
#pragma once
#include "quillmod/feeds/FeedMgr.h"
#include "quillmod/history/BarRequest.h"
#include "quillmod/history/TicRequest.h"

#include <memory>
#include <span>

class PastAnswer;

class CTickMgr : public CFeedMgr {
public:
    CTickMgr(FeedOwner& manager, std::string server, std::string user, std::string password, int secondFeed);
    ~CTickMgr() override;
    void EnableProbe() { m_probe = true; } // ask at every connect what the server can do

    int GetFeedKind() const override;
    int Connect(FeedPool& pool) override;
    int Disconnect() override;
    int OnMessage(int kind, int sub, const char* text, int textLength, const void* data, int length) override;

    // The id is set before the request is sent. 0: sent, or kept for the next connection.
    virtual int SubmitTicRequest(std::shared_ptr<CTicRequest> request, int32_t* id);
    virtual int SubmitBarRequest(std::shared_ptr<CBarRequest> request, int32_t* id);
    virtual void CancelRequest(int32_t id) { RemoveRequest(id); }

private:
    int32_t Prepare(CRequest& request, const std::string& symbol); // answers its id
    int ResultOf(int result) const;
    int SendTicRequest(CTicRequest& request, int32_t id);
    int SendBarRequest(CBarRequest& request, int32_t id);
    std::string BarOptions(CBarRequest& request) const;
    void AskMoreTics(CTicRequest& request, int32_t id, int32_t oldest);
    void OnConnected() override;
    void OnProbeAnswer(std::span<const uint8_t> message);
    void OnTicAnswer(PastAnswer answer);
    void OnBarAnswer(const PastAnswer& answer);
    static void FillBars(const PastAnswer& answer, BarSet& pending, BarSet& bars);

    bool m_secondFeed;
    bool m_probe = false;
    bool m_barCounts = false;       // the server takes a number of bars
    bool m_extendedRequests = true; // and continues long answers
};
