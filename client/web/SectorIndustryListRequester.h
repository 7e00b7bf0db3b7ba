// The content server's sectors with their industries, and the symbols of one industry after the other.
#pragma once
#include "client/web/Delay.h"
#include "client/web/NetworkLib.h"

#include <deque>

struct SectorIndustryItem {
    std::string description, code;
};
struct Sector : SectorIndustryItem {
    std::vector<SectorIndustryItem> industries;
};
using SectorMap = std::map<int, Sector>; // by the value of the code

// While the server can't be asked, a request is started again and again. Its symbols, if any, come before its end.
struct ISectorIndustryListListener {
    virtual void onSymbols(const std::vector<std::string>& symbols) = 0;
    virtual void onRequestStarted(const std::string& /*message*/) {}
    virtual void onRequestFinished(const std::string& message) = 0;

protected:
    ~ISectorIndustryListListener() = default;
};

class SectorIndustryListRequester {
public:
    void requestSectorList();
    const SectorMap& getSectorsAndIndustries(); // while it is empty, this asks for it again
    void requestIndustrySymbols(const SectorIndustryItem& industry, ISectorIndustryListListener& listener);
    void removeListener(const ISectorIndustryListListener& listener);
    void stop();

private:
    struct QueueItem {
        SectorIndustryItem industry;
        ISectorIndustryListListener* listener = nullptr;
    };
    void ServeQueueSoon();
    void LoadSymbols();
    void Finish(const std::vector<std::string>& symbols);

    SectorMap m_sectors;
    Delay m_pause; // after a request for the sectors that brought none
    std::deque<QueueItem> m_queue;
    QueueItem m_current; // without a listener when nobody waits for it
    Delay m_processingTimer;
    NetworkLib::HTTPRequester m_sectorRequester, m_symbolRequester;
};

// A damaged reply gives nothing.
SectorMap ReadSectorList(std::string_view reply);
std::vector<std::string> ReadIndustrySymbols(std::string_view reply);
