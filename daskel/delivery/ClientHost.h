// What clients may ask of the program. By itself it is one without shell and feed.
#pragma once
#include "daskel/base/Kinds.h"
#include "daskel/base/ServerFacts.h"

#include <string_view>

class CLastRecType;

// Of the account that a client has sent.
enum class AccountState { Served, OnTrial, Refused };

class ClientHost {
public:
    virtual ~ClientHost() = default;

    // The feed. Without a link to a data server requests go nowhere.
    virtual void RequestSymbol(std::string_view /*text*/) {}
    virtual void QueueRelayed(std::string_view /*text*/) {}                      // a client's one-time request
    virtual void CountBlock() {}                                                 // a client has asked for a snapshot
    virtual bool RequestStory(const CLastRecType& /*request*/) { return false; } // true: taken, the story comes later
    virtual const ServerFacts* GetServerFacts() const { return nullptr; }

    // The shell.
    virtual bool IsRunning() const { return true; }
    virtual bool IsClosing() const { return false; }
    virtual void Wake() {} // work has come
    virtual int AverageLoad() const { return 0; }
    virtual void PostNotice(unsigned /*text*/) {}
    virtual void QueueNewsSymbols() {} // the news link is told again of all stocks
    virtual bool IsUnderMaintenance(int /*symbolKind*/) const { return false; }
    virtual void OnRecordChanged(std::string_view /*symbol*/) {} // stored, merged or removed

    // The commands of local clients.
    virtual void HideOnRequest(bool /*hide*/) {}
    virtual void CloseOnRequest() {}
    virtual void RequestCloseConnection() {}
    virtual AccountState ApplyRemoteSettings(std::string_view /*user*/, std::string_view /*password*/, std::string_view /*client*/) {
        return AccountState::Served;
    }
};
