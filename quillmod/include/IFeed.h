// The library's connections as hosts see them, and who is told of their state.
#pragma once
#include "outside/tolbrin/tolbrin.h"

class IEntitlement {
public:
    virtual const char* GetName() const = 0;
    virtual const char* GetValue() const = 0;

protected:
    ~IEntitlement() = default;
};

class IFeed {
public:
    virtual int GetFeedKind() const = 0; // of FeedKind
    virtual const char* GetUser() const = 0;
    virtual const char* GetPassword() const = 0;
    virtual const char* GetServer() const = 0;
    virtual int IsConnected() const = 0;
    virtual const IEntitlement* GetEntitlement(int list, int index) const = 0; // null past the end
    virtual const IEntitlement* FindEntitlement(int list, const char* name) const = 0;
    virtual int GetEntitlementCount(int list) const = 0;
    virtual tolbrin::Handle GetHandle() const = 0;

protected:
    ~IFeed() = default;
};

class IStatusListener {
public:
    virtual void OnFeedRetry(IFeed* feed, int code) = 0;
    virtual void OnFeedConnected(IFeed* feed, int code) = 0;
    virtual void OnFeedDisconnected(IFeed* feed, int code) = 0;
    virtual void OnFeedEntitlements(IFeed*, int /*list*/) {}

protected:
    ~IStatusListener() = default;
};

// A host that owns the connections itself lends them to a manager through this.
class IConnectionProvider {
public:
    virtual tolbrin::Handle GetFeedHandle(int kind) = 0;
    virtual int Send(tolbrin::Handle handle, const char* text, int mode) = 0;
    virtual void ReleaseSymbol(tolbrin::Handle handle, const char* symbol) = 0;
    virtual void RequestBook(tolbrin::Handle handle, const char* key) = 0;
    virtual int ReleaseBook(tolbrin::Handle handle, const char* key) = 0; // 0: leave the book open

protected:
    ~IConnectionProvider() = default;
};
