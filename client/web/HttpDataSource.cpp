#include "client/web/HttpDataSource.h"

#include "externals/frostel/include/Frostel/FrostelClient.h"

namespace leaders {

void HttpDataSource::requestDatasets(Receiver<DatasetsMap> receiver) { Send({{"query", "datasets"}}, std::move(receiver)); }

void HttpDataSource::requestHotlists(int32_t datasetId, Receiver<HotlistsMap> receiver) {
    QueryItems query{{"query", "hotlists"}};
    if (datasetId != kAllDatasets) query.emplace_back("datasetid", std::to_string(datasetId));
    Send(query, std::move(receiver));
}

void HttpDataSource::requestHotlistContent(int32_t datasetId, int32_t hotlistId, int32_t count, Receiver<SymbolsVec> receiver) {
    QueryItems query{{"query", "hotlist"}, {"datasetid", std::to_string(datasetId)}, {"hotlistid", std::to_string(hotlistId)}};
    if (count != kNoLimit) query.emplace_back("count", std::to_string(count));
    Send(query, std::move(receiver));
}

template <class Reply> void HttpDataSource::Send(const QueryItems& query, Receiver<Reply> receiver) {
    const WebAccount account = CurrentWebAccount();
    const std::string service =
        WithQuery(HotListServer() + "/hotlist", {{"pwd", account.password}, {"username", account.user}, {"client", "zentrik"}});
    const auto onDataReady = [this, receiver = std::move(receiver)](const std::string& body) {
        if (const auto errors = parseErrorReply(body)) {
            std::string reason = "The service answers:";
            for (const std::string& error : *errors) reason += ' ' + error;
            return Fail(reason);
        }
        Reply reply;
        if (const std::string fault = parseXmlResponse(body, reply); !fault.empty()) return Fail(fault);
        receiver(std::move(reply));
    };
    const auto onRequestError = [this](const NetworkLib::HttpError& error) {
        Fail((error.kind == NetworkLib::NetworkError::TlsHandshakeFailed ? "SSL errors detected: " : "") + error.Reason());
    };
    m_requester.get({WithQuery(service, query)}, {onDataReady, onRequestError});
}

void HttpDataSource::Fail(const std::string& reason) const {
    E_LOG("Hot lists: %s\n", reason);
    const auto onError = m_onError; // which may destroy this object
    onError();
}

} // namespace leaders
