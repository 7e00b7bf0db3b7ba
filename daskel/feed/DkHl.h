// The link to the news server, held by the data-access library. The main window makes it when the data link is ready.
#pragma once
#include "outside/tolbrin/tolbrin.h"

#include <span>
#include <vector>

class CLastRecType;
class CND;
class CVesk;
class FeedHost;

class CDkHl {
public:
    enum Kind { HeadlineSymbol = 0, NewsRequest = 1 };
    static constexpr int kNotConnected = -9, kBadRequest = -111;

    CDkHl(FeedHost& shell, CVesk& subscriptions, CND& db, const std::string& host, const std::string& user, const std::string& password);
    ~CDkHl();

    int GetNewsState() const; // 0 to 10; -1 when it is not open
    bool IsConnected() const { return GetNewsState() == tolbrin::kNewsConnected; }
    bool NeedsRestart() const;
    int StopReason() const { return m_stopReason; } // not 0 once the server has announced the day's end or another address

    void SubscribeNews(std::string_view text, Kind kind, bool remove);
    int RequestStory(const CLastRecType& request); // 0: taken, the story comes later
    int Pump();                                    // the number of messages handled; -1 when it is not open

private:
    void OnHeadline(int kind, std::string_view text, std::span<const uint8_t> body);
    void OnStory(std::span<const uint8_t> body);
    void OnCount(const std::string& symbol, std::span<const uint8_t> body);

    bool IsKnownStock(std::string_view symbol) const;
    void SetHeadlineCount(std::string_view symbol, int32_t count);

    FeedHost& m_shell;
    CVesk& m_subscriptions;
    CND& m_db;
    tolbrin::Handle m_handle = 0;
    bool m_allStocks = false;
    int m_stopReason = 0;
    std::vector<uint8_t> m_body;
};
