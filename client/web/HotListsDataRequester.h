// What a top-list operator asks the hot-list service through. Receivers may ask again inside their calls.
#pragma once
#include "client/web/Delay.h"
#include "client/web/HttpDataSource.h"

struct IHotListsReciever {
    virtual void onHotlists(const leaders::DatasetsMap& datasets, const std::map<int32_t, leaders::HotlistsMap>& hotlists) = 0;

protected:
    ~IHotListsReciever() = default;
};

// Collects the catalogue: all datasets, then the lists of each. A failure is only logged; the operator asks until it is answered.
class HotListsRequester {
public:
    void request(IHotListsReciever& receiver); // gives up a catalogue that is under way

private:
    void RequestHotlists(IHotListsReciever& receiver);

    leaders::DatasetsMap m_datasets;
    std::map<int32_t, leaders::HotlistsMap> m_hotlists;
    leaders::HttpDataSource m_dataSource{[] {}};
};

struct IHotListContentReciever {
    virtual void onHotlistContent(leaders::SymbolsVec content) = 0;
    virtual void onError() = 0;
    virtual int32_t datasetId() const = 0;
    virtual int32_t hotlistId() const = 0;
    virtual int32_t count() const = 0;

protected:
    ~IHotListContentReciever() = default;
};

// Fetches one list, and again after every answer and every failure, for as long as it lives.
class HotListContentRequester {
public:
    void request(IHotListContentReciever& receiver); // takes the place of the query that runs or waits

private:
    void RequestAgainIn(UINT ms);
    void OnError();

    IHotListContentReciever* m_receiver = nullptr;
    Delay m_next;
    leaders::HttpDataSource m_dataSource{[this] { OnError(); }};
};
