// Ranks stocks by the session that their quotes show. The market has one, which all connections share; it adds each trade only once.
#pragma once
#include "market/rules/History.h"
#include "market/rules/Listings.h"

#include <mutex>

struct StockSession {
    Listing stock;
    Bar bar;
    int64_t previousClose = 0, averageVolume = 0;
};

struct HotList {
    int id;
    const char *name, *column;
    double (*value)(const StockSession&);
    enum { Highest, Lowest } first = Highest;
};

struct HotListDataset {
    int id;
    const char* name;
    bool (*holds)(std::string_view symbol);
};

class HotLists {
public:
    struct Item {
        std::string symbol;
        double value = 0;
    };

    explicit HotLists(const Listings& listings) : m_listings(listings) {}

    static std::span<const HotListDataset> Datasets();
    static std::span<const HotList> Lists(); // every dataset has them all
    std::vector<Item> Rank(const HotListDataset& dataset, const HotList& list, size_t count, int64_t now);

private:
    void Begin(int day, int64_t now);
    void Advance(int64_t now);

    const Listings& m_listings;
    std::mutex m_lock;
    std::vector<StockSession> m_sessions;
    int m_day = 0;
    int64_t m_time = 0; // the trades up to it are in the bars
};
