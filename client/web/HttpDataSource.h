// The client of the hot-list service. Each query ends in its own call or in `onError`, which follows a line in the log.
#pragma once
#include "client/web/HotlistXmlParser.h"
#include "client/web/NetworkLib.h"
#include "client/web/WebServices.h"

namespace leaders {

constexpr int32_t kNoLimit = -1;

class HttpDataSource {
public:
    template <class Reply> using Receiver = std::function<void(Reply)>;

    explicit HttpDataSource(std::function<void()> onError) : m_onError(std::move(onError)) {}

    void requestDatasets(Receiver<DatasetsMap> receiver);
    void requestHotlists(int32_t datasetId, Receiver<HotlistsMap> receiver);
    void requestHotlistContent(int32_t datasetId, int32_t hotlistId, int32_t count, Receiver<SymbolsVec> receiver);
    void cancelAll() { m_requester.cancelAll(); }

private:
    template <class Reply> void Send(const QueryItems& query, Receiver<Reply> receiver);
    void Fail(const std::string& reason) const;

    std::function<void()> m_onError;
    NetworkLib::HTTPRequester m_requester;
};

} // namespace leaders
