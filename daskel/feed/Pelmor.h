// The broadcast receiver, and through it the one vocabulary of feed commands: what is said to the receiver is mirrored on the internet
// link and the news link, so callers need not know which input is in use. It also keeps the feed's state. Owned by the main window.
#pragma once
#include "daskel/feed/Comm.h"
#include "daskel/feed/FeedParser.h"
#include "daskel/feed/PelmorSetup.h"

#include <array>
#include <deque>

enum class Profile;

// clang-format off
enum class FeedCode {
    Connected = 0, LookingForReceiver = 1, MemoryTest = 2, Loading = 3, NoReceiver = 4, Error = 5, ScanningBaudRates = 6, Suspended = 7,
    FineTune = 8, CannotFindReceiver = 9, BadDownload = 10, ScanningPorts = 11, Disconnected = 12, Reconnecting = 13,
    WaitingAfterDownload = 14, Activating = 15, Interrupted = 18, AutoScan = 20
};
// clang-format on
std::string FeedCodeText(FeedCode code);

// Status bytes. Clients read bit 0 as "data flow", and 96 as "the account was refused".
constexpr int kFeedUp = 65, kFeedDown = 64, kFeedRefused = 96;
constexpr int kFeedSource = 65;

class CPelmor : public CComm {
public:
    CPelmor();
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
    FeedCode GetStatusCode() const { return m_code; }
    int GetStatusByte() const { return m_status; }
    uint32_t GetStatusWord() const;
    UINT GetPaneText() const; // the number of "OK", "NODATA" or "ADJ"
    void ResetFatalErrors() { m_fatalErrors = 0; }

    bool IsPastDailyCutoff(int64_t time) const; // has a daily reset passed since then?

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
    void SubscribeOnLink(const std::string& base, const std::string& items);
    void UnsubscribeList(std::string_view symbol);
    void AddReceiverSymbol(std::string_view symbol);
    void RemoveReceiverSymbol(std::string_view symbol);
    void RequestFromServer();
    void SendCategoryCommands();

    std::deque<PacedStep> m_paced;
    UINT m_paceTimer = 0;
    FeedParser m_parser;
    std::array<uint8_t, 5000> m_readArea;

    FeedCode m_code = FeedCode::Connected;
    int m_status = kFeedUp, m_source = 0;
    int m_fatalErrors = 0;
    bool m_startCommandsSent = false;
};
