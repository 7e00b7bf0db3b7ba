// What the inputs ask of the shell and tell it. By itself it is a program without one.
#pragma once
#include "platform/core/include/MsgWnd.h"

#include <span>
#include <string>
#include <string_view>

class CDkHl;
class CDkSock;

enum class LinkState { Closed = 0, Connecting = 2, Connected = 3, Failed = 4, Ready = 6 };
enum class Profile { Other = 28, News = 29, Tick = 30 };
enum class FailoverState { None, Leaving, Away, Returning, Back };

// Why a server sends its clients away, and the statuses by which it tells so.
constexpr int kEndOfDay = 1, kAddressChange = 2;
constexpr int kEndOfDayStatus = -13, kAddressChangeStatus = -12;
constexpr int StopReasonOf(int status) {
    return status == kEndOfDayStatus ? kEndOfDay : status == kAddressChangeStatus ? kAddressChange : 0;
}

class FeedHost {
public:
    virtual ~FeedHost() = default;

    // The links, while there are any.
    virtual CDkSock* Link() const { return nullptr; }
    virtual CDkHl* News() const { return nullptr; }

    // The data-access library posts these to the window.
    enum LibraryMessage : UINT { kRawConnect = 1054, kNewsWaits, kAccountTried };
    virtual HWND LibraryWindow() const { return 0; }

    // The internet link tells how it fares.
    virtual FailoverState GetFailoverState() const { return FailoverState::None; }
    virtual void ClearFailoverCount() {}
    virtual void PostLinkState(LinkState) {}
    virtual void PostReconnect() {}
    virtual void Redirect(std::string /*address*/) {}
    virtual void SetLinkDown(bool /*down*/) {}
    virtual void TellLinkDown(UINT /*notice*/) {} // once for a series of failed attempts
    virtual void StopNewsConnection(int /*reason*/) {}
    virtual void PumpFeed() {} // something has arrived

    // The receiver
    virtual bool IsReady() const { return true; }
    virtual bool IsClosing() const { return false; }
    virtual void OnFeedStatus() {} // clients and user are told
    virtual void OnStatusCode() {} // the user is told
    virtual void OnFeedReady() {}  // clients may come
    virtual void ReconnectFeed() {}
    virtual void PostNotice(UINT /*text*/) {}

    // What has come for clients, or for the whole program.
    virtual void ForwardTypedRecord(std::string_view /*symbol*/, std::span<const uint8_t> /*fieldArea*/) {}
    virtual void OnFileArrived(const std::string& /*name*/) {}
};
