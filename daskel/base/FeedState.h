// What the feed has told of itself: written by whoever brings it, read by the answers to clients and by the status area. Owned by the
// shell.
#pragma once

#include <optional>
#include <set>
#include <string>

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
constexpr int kFeedDataBit = 0x01, kFeedAdjustBit = 0x02;

struct FeedState {
    int status = kFeedUp, source = 0;
    FeedCode code = FeedCode::Connected;

    bool newsServer = false;                 // headlines come from there
    bool onlyOwnServices = false;            // the data server leaves out the records of services that the account hasn't
    std::optional<std::set<int>> authorized; // the account's services there; none without a link

    bool IsCodeAuthorized(int code) const { return !authorized || authorized->contains(code); }

    unsigned PaneText() const; // the number of "OK", "NODATA" or "ADJ"
};
