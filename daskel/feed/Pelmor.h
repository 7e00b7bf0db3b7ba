// The broadcast receiver, and through it the one vocabulary of feed commands: what is said to the receiver is mirrored on the internet
// link and the news link, so callers need not know which input is in use. It also writes the feed's state. Owned by the main window.
#pragma once
#include "daskel/base/FeedState.h"
#include "daskel/feed/Comm.h"
#include "daskel/feed/DkHl.h"
#include "daskel/feed/FeedHost.h"
#include "daskel/feed/FeedParser.h"
#include "daskel/feed/PelmorSetup.h"
#include "daskel/subscriptions/Vesk.h"

#include <array>
#include <deque>

class CND;

class CPelmor : public CComm {
public:
    CPelmor(FeedHost& host, CCmdLine& options, FeedState& state, CVesk& subscriptions, CND& db, CRecDiag& totals);
    ~CPelmor();

    CPelmorSetup setup;
    CCommSetup portSetup;
    void ReadSettings();

    // The port
    bool ReopenPort();
    void ClosePort(bool release);
    void ResetReceiverSpeed(); // at the program's end
    void FinishPaced();        // likewise: waits for the slow commands
    bool HasOutputRoom() const;
    std::span<const uint8_t> TakeRecordBlock(); // good until the next call; a read error closes the port
    FeedParser& Parser() { return m_parser; }

    // Commands
    int SendCommand(std::string_view text);
    std::string GetSpeedCommand() const;
    void DrainSubscriptionQueue();
    void Subscribe(std::string_view symbol);
    void Unsubscribe(std::string_view symbol);
    bool RequestEntitlements(); // the sequence for a feed that has become ready
    void RequestProfile(Profile profile);
    int SelectChannel();

    // The feed's state
    int SetFeedStatus(int status, int source = kFeedSource);
    void SetStatusCode(FeedCode code);
    void ResetFatalErrors() { m_fatalErrors = 0; }

private:
    // The receiver takes some commands only slowly. What is said meanwhile waits behind them.
    struct PacedStep {
        std::function<void()> run;
        DWORD pause = 0;
    };
    void Pace(std::function<void()> run, DWORD pause = 0);
    void RunPacedSteps();
    void SendPaced(std::string_view text);
    void PurgePaced();
    void ResetReceiver();
    bool OnFatalError();

    int SendReceiverCommand(std::string_view text);
    int SendIfReceiverFeed(std::string_view text);
    void MirrorOnLink(std::string_view command);
    void SubscribeAtReceiver(const std::string& base);
    void SubscribeOnLink(CDkSock& link, const std::string& base, const std::string& items);
    void UnsubscribeList(std::string_view symbol);
    void AddReceiverSymbol(std::string_view symbol);
    void RemoveReceiverSymbol(std::string_view symbol);
    void RequestFromServer(CDkSock& link);
    void SendCategoryCommands();

    bool IsWanted(std::string_view name) const;
    bool IsIn(DeliveryState state) const;
    void TellNewsLink(std::string_view symbol, CDkHl::Kind kind, bool remove) const;
    std::string WithoutUnknownFilter(std::string_view symbol) const;
    int ItemsPerPass() const;

    FeedHost& m_host;
    CCmdLine& m_options;
    FeedState& m_state;
    CVesk& m_subscriptions;
    const CND& m_db;

    std::deque<PacedStep> m_paced;
    UINT m_paceTimer = 0;
    FeedParser m_parser;
    std::array<uint8_t, 5000> m_readArea;

    int m_fatalErrors = 0;
    bool m_startCommandsSent = false;
};
