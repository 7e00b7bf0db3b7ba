#include "daskel/base/FeedState.h"

#include "daskel/base/Strings.h"

#include <algorithm>

namespace {

// clang-format off
constexpr struct { FeedCode code; UINT text; } kCodeTexts[] = {
    {FeedCode::Connected, 1515},         {FeedCode::LookingForReceiver, 1512}, {FeedCode::MemoryTest, 1513},
    {FeedCode::Loading, 1514},           {FeedCode::NoReceiver, 1516},         {FeedCode::Error, 1517},
    {FeedCode::ScanningBaudRates, 1518}, {FeedCode::Suspended, 1519},          {FeedCode::FineTune, 1520},
    {FeedCode::CannotFindReceiver, 1521}, {FeedCode::BadDownload, 1522},       {FeedCode::ScanningPorts, 1523},
    {FeedCode::Disconnected, 1524},      {FeedCode::Reconnecting, 1525},       {FeedCode::WaitingAfterDownload, 1526},
    {FeedCode::Activating, 1527},        {FeedCode::Interrupted, 1530},        {FeedCode::AutoScan, 1531}};
// clang-format on

} // namespace

std::string FeedCodeText(FeedCode code) {
    const auto row = std::ranges::find_if(kCodeTexts, [&](const auto& each) { return each.code == code; });
    return LoadString(row == std::end(kCodeTexts) ? UINT(texts::UnknownStatus) : row->text);
}

unsigned FeedState::PaneText() const {
    if (status & kFeedAdjustBit) return texts::Adjust;
    return status & kFeedDataBit ? texts::DataOk : texts::NoDataPane;
}
