// What all feeds share: one connection, its state, the draining of its messages and the requests that wait for an answer.
#pragma once
#include "outside/tolbrin/tolbrin.h"
#include "quillmod/include/IFeed.h"
#include "quillmod/include/ILock.h"
#include "quillmod/include/IMarketInfo.h"

#include <array>
#include <atomic>
#include <deque>
#include <map>
#include <memory>
#include <string>
#include <vector>

class FeedOwner;
class FeedPool;

// A question to a feed. Shared, since its listener may end it while it delivers: whoever delivers holds a pointer of its own.
class CRequest : public std::enable_shared_from_this<CRequest> {
public:
    virtual ~CRequest() = default;
    virtual void OnError(int code) = 0; // told once, then the requester is forgotten
    virtual void Detach() = 0;

    std::string m_options;      // explicit options text; usually built when the request is sent
    int32_t m_lastActivity = 0; // server time of the sending and of each partial answer
    uint8_t m_adjust = 0;       // rescale by the symbol's splits
    std::shared_ptr<const ISymbolSplitContainer> m_splits;
    bool m_continued = false;
    uint64_t m_continuationKey = 0; // the feed's place within a long answer
};

class CFeedMgr : public IFeed {
public:
    class CEntitlement : public IEntitlement {
    public:
        CEntitlement(std::string name, std::string value) : m_name(std::move(name)), m_value(std::move(value)) {}
        const char* GetName() const override { return m_name.c_str(); }
        const char* GetValue() const override { return m_value.c_str(); }

    private:
        std::string m_name, m_value;
    };

    enum Status { kNoStatus = 0, kStatusConnected = 1, kStatusDisconnected = 2, kStatusRetrying = 3 };

    CFeedMgr(FeedOwner& manager, std::string server, std::string user, std::string password, const char* name);
    CFeedMgr(const CFeedMgr&) = delete;
    CFeedMgr& operator=(const CFeedMgr&) = delete;
    virtual ~CFeedMgr();

    const char* GetUser() const override { return m_user.c_str(); }
    const char* GetPassword() const override { return m_password.c_str(); }
    const char* GetServer() const override { return m_server.c_str(); }
    int IsConnected() const override { return m_connected; }
    const IEntitlement* GetEntitlement(int list, int index) const override;
    const IEntitlement* FindEntitlement(int list, const char* name) const override;
    int GetEntitlementCount(int list) const override;
    tolbrin::Handle GetHandle() const override; // the lent one when the manager has a connection provider

    virtual int Connect(FeedPool& pool) = 0;
    virtual int Disconnect() = 0;
    // The data is valid during the call only.
    virtual int OnMessage(int kind, int sub, const char* text, int textLength, const void* data, int length) = 0;
    virtual void LoadEntitlements(tolbrin::Block* block, int list);

    void LogOnAnew(const std::string& user, const std::string& password); // nothing with the account that it has, unless it was refused

    CEvent& GetEvent() { return m_event; }
    int32_t GetLastCheckTime() const { return m_lastCheckTime; }
    void SetStatus(int status, int code) {
        m_status = status;
        m_statusCode = code;
    }
    void GetStatus(int& status, int& code) const {
        status = m_status;
        code = m_statusCode;
    }

    int ReadMessages(int limit); // 0 = all; answers the last result of the connection
    int checkTimeout();          // ends the requests that got no answer for 240 s
    int32_t NextRequestId() { return ++m_lastRequestId; }
    bool RegisterRequest(int32_t id, std::shared_ptr<CRequest> request); // false when the id belongs to another one
    std::shared_ptr<CRequest> FindRequest(int32_t id) const;
    int RemoveRequest(int32_t id);
    // Both take the requests out first: a listener may ask anew meanwhile.
    void CancelAllRequests(int code);
    void CancelSentRequests(int code); // those made without a connection wait on for the next one

protected:
    // Opens the connection towards the pool's window or this feed's event; nothing when connections are lent.
    int OpenConnection(FeedPool& pool, int service, int flags = 0);
    void CloseConnection();
    void SetConnected(bool on) { m_connected = on; } // what the feed says of itself; tells nobody
    void ReportStatus(int status, int code);         // the whole status protocol: state, connected flag, the manager's listeners
    // Whether a registered request goes out with the next connection. The news that the present one is lost may not have been read yet.
    bool WaitsForConnection(int result) const { return !IsConnected() || result == tolbrin::kNotConnected; }
    bool TakeConnectionNotice(int kind, int sub); // those that every feed gets; false for any other message
    virtual void OnConnected() { ReportStatus(kStatusConnected, 0); }
    // Tells of the new connection and answers what has waited for it, in the order of the ids. What a listener asks for meanwhile goes out
    // by itself.
    std::vector<std::pair<int32_t, std::shared_ptr<CRequest>>> ReportConnected();

    FeedOwner& m_manager;
    tolbrin::Handle m_handle = 0;

private:
    struct Waiting {
        std::shared_ptr<CRequest> request;
        bool sent; // made while connected, or there at a later connect, which sends it
    };
    // Hosts keep pointers to entries, so a list only grows and never moves them.
    using EntitlementList = std::deque<CEntitlement>;
    using EntitlementLists = std::array<EntitlementList, 4>;

    const EntitlementList& GetEntitlementList(int list) const { return m_entitlements[list >= 1 && list <= 3 ? size_t(list) : 0]; }
    template <class Test> std::vector<std::shared_ptr<CRequest>> TakeRequests(Test test);
    void ReopenConnection();

    std::string m_server, m_user, m_password;
    const char* m_name;
    CEvent m_event;
    std::atomic<int> m_connected = 0;
    bool m_refused = false; // the data manager may have been told another account since by somebody else
    int m_status = kNoStatus, m_statusCode = 0;
    int32_t m_lastCheckTime = 0;
    std::atomic<int32_t> m_lastRequestId = 0;
    ILock m_requestLock;
    std::map<int32_t, Waiting> m_requests;
    EntitlementLists m_entitlements;
    std::unique_ptr<uint8_t[]> m_buffer; // away while messages are read
    FeedPool* m_pool = nullptr;
    int m_service = 0, m_openFlags = 0;
};
