// Shows the state of the feeds in the status bar and tells the frame when the account's permissions are there.
#pragma once
#include "quillmod/include/IFeed.h"

class CMyStatusListener : public IStatusListener {
public:
    virtual ~CMyStatusListener() = default;
    void OnFeedRetry(IFeed*, int) override {}
    void OnFeedConnected(IFeed* feed, int code) override;
    void OnFeedDisconnected(IFeed* feed, int code) override;
    void OnFeedEntitlements(IFeed* feed, int list) override;
};
