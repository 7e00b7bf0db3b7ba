#include "client/web/HotListsDataRequester.h"

#include "ECommon/Globals.h"
#include "platform/core/include/Calendar.h"

#include <algorithm>

void HotListsRequester::request(IHotListsReciever& receiver) {
    m_dataSource.cancelAll();
    m_dataSource.requestDatasets([this, &receiver](leaders::DatasetsMap datasets) {
        m_datasets = std::move(datasets);
        RequestHotlists(receiver);
    });
}

void HotListsRequester::RequestHotlists(IHotListsReciever& receiver) {
    m_hotlists.clear();
    for (const auto& dataset : m_datasets)
        m_dataSource.requestHotlists(dataset.first, [this, &receiver](leaders::HotlistsMap hotlists) {
            const int32_t id = hotlists.datasetId;
            m_hotlists[id] = std::move(hotlists);
            if (m_hotlists.size() == m_datasets.size()) receiver.onHotlists(m_datasets, m_hotlists);
        });
}

void HotListContentRequester::request(IHotListContentReciever& receiver) {
    m_receiver = &receiver;
    m_next.Stop();
    m_dataSource.cancelAll();
    m_dataSource.requestHotlistContent(receiver.datasetId(), receiver.hotlistId(), receiver.count(), [this](leaders::SymbolsVec content) {
        RequestAgainIn(UINT(std::clamp(Globals().m_nZentrikHotlistRefreshInterval, 1, kSecondsPerDay)) * 1000);
        m_receiver->onHotlistContent(std::move(content));
    });
}

void HotListContentRequester::OnError() {
    RequestAgainIn(TheWebIntervals().retry);
    m_receiver->onError();
}

void HotListContentRequester::RequestAgainIn(UINT ms) {
    m_next.Start(ms, [this] { request(*m_receiver); });
}
