// The session's connections to the two services and the threads that serve them. The threads only receive and tell the host; packets
// are dispatched on the GUI thread, in the steps of ArkwellClient::Invoke.
#pragma once
#include "ECommon/ETime.h"
#include "client/transport/EClient.h"
#include "client/transport/EServer.h"
#include "client/transport/McQueue.h"
#include "client/transport/RingBuffer.h"
#include "client/transport/ServerRegistration.h"

#include <atomic>
#include <set>
#include <string>

enum ConnectionStatus {
    kTimedOut = 1,
    kConnecting = 2,
    kConnected = 3,
    kConnectFailed = 4,
    kDisconnected = 5,
    kLoggedOn = 6,
    kLogonResult = 7,
    kLoggingOn = 8,
    kShuttingDown = 9,
    kShutDown = 10,
    kExcellent = 11,
    kBetterServer = 13,
    kUserDisconnected = 14,
    kPreparing = 15,
    kSeekingArkwell = 16,
    kSeekingZentrik = 17
};

struct ConnectionState { // as hosts show it
    int code = 0;
    std::string serverName;
    uint16_t serverPort = 0;
    uint32_t echoAverage = 0; // ms
    uint32_t bytesReceived = 0, bytesQueued = 0;
};

class EClientThread {
public:
    EClientThread();
    virtual ~EClientThread(); // the services must have been stopped: their threads call the derived class
    EClientThread(const EClientThread&) = delete;
    EClientThread& operator=(const EClientThread&) = delete;

    bool Connect_Arkwell();
    bool Connect_Zentrik();
    int8_t ConnectWithWait_Arkwell(DWORD ms); // runs the message loop meanwhile; -100 after the time
    void SetLogonValues(const char* user, const char* password, bool derive);
    bool SendLogon_Arkwell(const char* user, const char* password); // null user: the stored values; false after a forced logoff
    void NextServer() { m_userDisconnect = true; }
    void SetOverrideServer(uint32_t address, uint16_t port); // for the next attempt only
    void ChooseServer(uint32_t address, uint16_t port);      // leaves the present one for it
    void StopRemote();
    void StopLocal();
    void DisconnectArkwell();
    void DisconnectZentrik();

    bool SendEchoMsg_Arkwell();
    void SendKeepAlive();
    void RequestFile(const std::string& name, const std::string& localPath, bool withSize);
    int ReceiveFileChunk(std::span<const uint8_t> body); // the chunk's number, -1 complete, below: failed
    bool IsBetterServerAvailable();

    void SetStatus(int code);
    std::string GetStatusText();
    ConnectionState GetStatus() const;
    const std::string& GetLogonUser() const { return m_userName; }
    const std::string& GetLogonPassword(bool derived) const { return derived ? m_derivedPassword : m_password; }
    const char* GetLogonResultString() const;
    static std::string GetSocketErrorText();
    std::string GetStatsText() const;
    static std::string GetProgramFolder(); // with its separator

    void WakeLocalService() { m_localWakeEvent.Set(); } // to ask for a logon now

    // The steps of Invoke, and one packet
    void ProcessLocalPackets();
    void ProcessRemotePackets(); // at most 256; the rest is announced anew
    void ProcessAllTheLocalClientsRequests();
    void ServeRequest(std::span<const uint8_t> request) { m_server->ProcessRequest(request); } // one that the host hands back
    void ProcessMsg(std::span<const uint8_t> packet);

    bool IsLoggedOn(bool local) const { return local ? m_localLoggedOn : m_remoteLoggedOn; }
    EClient* GetClient(bool local) const { return local ? m_localClient.get() : m_remoteClient.get(); }

    // What the session makes of events. R remote thread, L local threads, G GUI thread.
    virtual std::vector<ServerService> GetServerList() { return {}; }           // R
    virtual void ShowStatus(const std::string&) {}                              // R G
    virtual bool OnProcessMsg(std::span<const uint8_t>) { return false; }       // G: true: handled
    virtual void OnLogOn_Arkwell(int8_t result, uint32_t value) = 0;            // G
    virtual void OnLogOn_Zentrik(int8_t result, uint32_t value) = 0;            // G
    virtual bool OnAskUserToLogOn_Arkwell() { return false; }                   // R
    virtual bool OnAskUserToLogOn_Zentrik() { return false; }                   // L
    virtual bool OnAskChangeLogon_Zentrik() = 0;                                // L
    virtual int OnAskUserToTryLogOn() { return 6; }                             // R: 7 keeps trying, others stop
    virtual void OnTimer() = 0;                                                 // G
    virtual void OnFileReceived(const std::string& /*name*/, int /*result*/) {} // G
    virtual void OnDisconnected_Arkwell() = 0;                                  // R
    virtual void OnDisconnected_Zentrik() = 0;                                  // L
    virtual void OnNotification() = 0;                                          // R L
    virtual void PostWork(int bit) = 0;                                         // any thread: message 2691 to the host
    virtual void rqPermissions_Zentrik() {}                                     // L
    virtual void rqLoggedOnMsg_Zentrik() = 0;                                   // L

protected:
    // Made by the session when it gets the globals; the local client opens what the server made.
    void CreateQueues(uint32_t ringSize);
    bool CreateLocalService();
    McQueue& ServerSends() { return *m_serverSendsQueue; }
    void CloseQueues(); // what comes later is dropped

    uint32_t m_haste = 1; // the remote connection's timers and pauses run so many times faster; for tests
    bool WasAskedFor(const std::string& name);

    std::set<std::string> m_askedFiles; // in lower case; under m_textLock
    CCriticalSection m_msgLock;         // held while one packet is dispatched
    std::unique_ptr<McQueue> m_serverSendsQueue, m_clientSendsQueue;
    std::unique_ptr<EServer> m_server;
    std::unique_ptr<EClient> m_localClient, m_remoteClient;
    std::atomic<bool> m_remoteConnected{false}, m_remoteLoggedOn{false}, m_localConnected{false}, m_localLoggedOn{false};
    std::atomic<bool> m_forcedLogoff{false}, m_userDisconnect{false};
    std::atomic<bool> m_askedRemoteLogon{false}, m_askedLocalLogon{false};
    std::atomic<bool> m_changeLogonRequested{false}, m_changeLogonHandled{false};
    std::atomic<bool> m_remoteStopping{false}, m_localStopping{false}, m_discardRemotePackets{false};
    CEvent m_remoteStopEvent{true}, m_localStopEvent{true}; // manual: every wait and pause of the service ends on them
    CEvent m_localWakeEvent, m_remotePacketsEvent, m_logonDoneEvent;

    std::atomic<int> m_statusCode{0};
    int8_t m_logonResult = 0;
    uint8_t m_logonLevel = 2;
    bool m_useDerivedPassword = false;
    bool m_logonValuesValid = false;
    mutable CCriticalSection m_textLock; // for the texts below, which both threads use
    std::string m_serverName, m_userName, m_password, m_derivedPassword;
    uint32_t m_serverAddress = 0, m_overrideAddress = 0;
    uint16_t m_serverPort = 0, m_overridePort = 0;
    std::atomic<bool> m_overridePending{false};
    std::atomic<uint32_t> m_bytesReceived{0};
    uint32_t m_echoAverage = 0, m_echoLast = 0;
    std::atomic<bool> m_fastLink{false};
    RingBuffer m_remoteRing;
    CThread m_remoteMainThread;

private:
    void ReceiveLogonResult(std::span<const uint8_t> packet);
    void ReceiveEcho(std::span<const uint8_t> packet);
    uint32_t WriteLogonLog(); // answers the address that goes into the logon
    int MainThread_Arkwell();
    bool ConnectToAServer();
    void OnConnected();
    void ServeConnection();
    bool ReceiveFrame(std::vector<uint8_t>& packet); // false when the connection is lost
    bool Pause(uint32_t ms);                         // false when the service ends
    int ProcessPacketsThread_Arkwell();
    int MainThread_Zentrik();
    int ProcessPacketsThread_Zentrik();

    CThread m_remotePacketThread, m_localMainThread, m_localPacketThread;
    ETimer m_keepAliveTimer, m_echoTimer, m_watchdogTimer, m_remoteTickTimer, m_localTickTimer;
    int m_watchdogCount = 0;
    size_t m_nextServer = 0; // also after one that took the connection: it may have stayed silent
    int m_failedRounds = 0;  // through the whole list of servers
    int m_logonCount = 0;
};
