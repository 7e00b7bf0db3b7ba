// Serves one request: gets its data, keeps them and tells the sets that are attached. Operators belong to the operator manager and
// live on the GUI thread.
#pragma once
#include "client/include/Ids.h"
#include "client/include/Param.h"
#include "client/operators/OpRequest.h"

#include <optional>

class OperatorMgr;
class SessionServices;

class Operator {
public:
    Operator(uint16_t type, SessionServices& session);

    virtual void Dump(std::string& text) const;
    virtual const char* GetClassName() const { return "Operator"; }
    virtual bool Parse(const OpRequest& request); // false refuses it
    virtual bool Create() { return true; }        // subscriptions and inputs; false ends the operator
    virtual ~Operator();
    virtual void OnFirstFlag(bool /*loggedOn*/) {}
    virtual void OnSecondFlag(uint8_t /*lostServices*/) {}
    virtual void ReleaseDataManager() {} // the program closes: nothing is subscribed any more
    virtual std::string GetShortText() const;
    virtual std::string GetLongText() const { return GetTitle(); }
    // Messages under their Arkwell number; for trades (5) the data are the ETrade.
    virtual bool OnMsgDataRcv(uint8_t /*type*/, const void* /*data*/, uint32_t /*length*/) { return false; }
    virtual bool OnSymbolNotif(const char* /*lookup*/, SymbolHandle, uint8_t /*delayed*/) { return false; } // handle 0: not found
    virtual void AskAnew(SymbolHandle) {}       // the symbol names another contract now
    virtual void OnTimer(uint32_t /*clock*/) {} // about each second
    virtual void OnUserAttached(int position);
    virtual void OnUserDetached(int left);            // the last one gone: the operator ends, at once or after its keep-alive
    virtual int Compare(const Operator& other) const; // 0: serves the same request; only called for the same class
    // Operators that serve the same request have at least one of these in common; only those are compared.
    struct ShareKeys {
        std::string text;
        SymbolHandle symbol = 0; // 0: none
    };
    virtual ShareKeys GetShareKeys() const { return {}; }
    virtual uint8_t GetMinutesDelayed() const { return 0; }
    virtual bool IsRequestPending() const { return false; }
    virtual std::optional<std::string> GetFieldTitle(int16_t /*field*/) const { return std::nullopt; } // some fields have an empty one
    virtual std::string GetTitle() const { return ""; } // these are empty where there is none
    virtual std::string GetExpr(bool /*regionalPrefix*/) const { return ""; }
    virtual std::string GetNewExpr(const std::string& /*expression*/) const { return ""; } // the same request on another symbol
    virtual void EnterRead() const {}
    virtual void LeaveRead() const {}

    OpId GetId() const { return m_id; }
    uint16_t GetType() const { return m_type; }
    const OpRequest& GetRequest() const { return m_request; }
    SessionServices& GetSession() const { return m_session; }
    OperatorMgr& GetManager() const { return m_manager; } // also while it frees its operators, when the session has none any more
    bool IsQueuedForDeletion() const { return yQueuedForDeletion; }
    bool IsDeleted() const { return yDeleted; }
    void SetDispatching(bool on) { yDispatching += on ? 1 : -1; } // nests; the object is freed only while nothing is dispatched

protected:
    friend class OperatorMgr;
    // An option typed by its strike is asked for by its short name, which windows show: after a split the two mean different options.
    // Answers whether it has one.
    bool AskByShortName(SymbolHandle symbol);
    void StartKeepAlive(Param switchParameter, Param secondsParameter); // for OnUserDetached(0): idle for that long, or the base's way

    const uint16_t m_type;
    SessionServices& m_session;
    OperatorMgr& m_manager;
    OpId m_id;
    OpRequest m_request;
    ETimer m_deleteTimer;
    int32_t m_deletionId = -1; // the place in the manager's order; -1: not registered
    bool yQueuedForDeletion = false, yDeleted = false;
    int yDispatching = 0;
};

// Keeps an operator from being freed while its sets are told something.
class DispatchGuard {
public:
    explicit DispatchGuard(Operator& op) : m_operator(op) { op.SetDispatching(true); }
    ~DispatchGuard() { m_operator.SetDispatching(false); }
    DispatchGuard(const DispatchGuard&) = delete;
    DispatchGuard& operator=(const DispatchGuard&) = delete;

private:
    Operator& m_operator;
};

void ExpireOnTimer(Operator& op, ETimer& deleteTimer, uint32_t clock);                  // the common OnTimer
bool IsServiceLost(uint8_t lostServices);                                               // whether operators have nobody left to ask
void SharedOnSecondFlag(Operator& op, const ETimer& deleteTimer, uint8_t lostServices); // idle operators end with their service
