// Which hot list a quote sheet follows, and what it filters that by. Plain values, stored with the sheet.
#pragma once
#include <string>

class StreamData;

struct HotListRange { // both ends belong to it
    bool on = false, minimumOn = false, maximumOn = false;
    double minimum = 0, maximum = 0;

    bool IsActive() const { return on && (minimumOn || maximumOn); }
    bool Holds(double value) const { return !(minimumOn && value < minimum) && !(maximumOn && value > maximum); }
    bool operator==(const HotListRange&) const = default;
};

struct HotListFilter {
    bool exchangesOn = false;
    std::string exchanges; // like "NYSE,NASDAQ"
    HotListRange volume, averageVolume, price;
    int timeLimitSeconds = 10;
    bool showUnchecked = false; // once that time is over; else the list waits for the last quote

    bool FiltersExchanges() const { return exchangesOn && !exchanges.empty(); }
    bool IsActive() const { return FiltersExchanges() || volume.IsActive() || averageVolume.IsActive() || price.IsActive(); }
    std::string BuildDescription() const; // for the title
    bool operator==(const HotListFilter&) const = default;
};

struct HotListChoice {
    bool on = false;
    std::string name;
    HotListFilter filter;

    void Save(StreamData& stream) const;
    void Load(StreamData& stream);
    bool operator==(const HotListChoice&) const = default;
};
