#include "ravolt/sheet/HotListChoice.h"

#include "ravolt/base/StreamBlock.h"

#include <algorithm>

static constexpr HotListRange HotListFilter::*kStoredRanges[] = {&HotListFilter::volume, &HotListFilter::averageVolume,
                                                                 &HotListFilter::price};
static constexpr int kShortestLimit = 2, kLongestLimit = 31;

std::string HotListFilter::BuildDescription() const {
    const std::pair<bool, const char*> parts[] = {
        {exchangesOn, " Exch"}, {price.on, " Prc"}, {volume.on, " Vol"}, {averageVolume.on, " AvgVol"}};
    std::string names;
    for (const auto& [on, name] : parts)
        if (on) names += (names.empty() ? "" : ",") + std::string(name);
    return "(Filtered by" + names + ")";
}

void HotListChoice::Save(StreamData& stream) const {
    const StreamBlock outer(stream);
    stream.PutLong(on);
    stream.PutString(name);
    const StreamBlock inner(stream);
    stream.PutLong(filter.exchangesOn);
    stream.PutString(filter.exchanges);
    for (const auto member : kStoredRanges) {
        const HotListRange& range = filter.*member;
        stream.PutLong(range.on);
        stream.PutLong(range.minimumOn);
        stream.PutDouble(range.minimum);
        stream.PutLong(range.maximumOn);
        stream.PutDouble(range.maximum);
    }
    stream.PutLong(filter.timeLimitSeconds);
    stream.PutLong(filter.showUnchecked);
}

void HotListChoice::Load(StreamData& stream) {
    *this = {};
    const StreamBlock outer(stream);
    on = stream.GetLong() != 0;
    name = stream.GetString();
    on = on && !name.empty(); // the empty name is that of the master list
    const StreamBlock inner(stream);
    filter.exchangesOn = stream.GetLong() != 0;
    filter.exchanges = stream.GetString();
    for (const auto member : kStoredRanges) {
        HotListRange& range = filter.*member;
        range.on = stream.GetLong() != 0;
        range.minimumOn = stream.GetLong() != 0;
        range.minimum = stream.GetDouble();
        range.maximumOn = stream.GetLong() != 0;
        range.maximum = stream.GetDouble();
    }
    filter.timeLimitSeconds = std::clamp(stream.GetLong(filter.timeLimitSeconds), kShortestLimit, kLongestLimit);
    filter.showUnchecked = stream.GetLong() != 0;
}
