#include "client/web/SectorIndustryListRequester.h"

#include "client/web/WebServices.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "platform/core/include/Text.h"
#include "platform/core/include/Xml.h"

namespace {

constexpr char kSectorList[] = "CMPST_SectorList", kIndustrySymbols[] = "CMPST_IndustrySymbols";

std::string UrlOf(const char* dataset) {
    const WebAccount account = CurrentWebAccount();
    return WithQuery(ContentServer() + "/content", {{"username", account.user}, {"pwd", account.password}, {"dataset", dataset}});
}

// For each of the content's elements of that name, the texts of its children.
std::vector<std::map<std::string, std::string>> ReadRows(std::string_view reply, const char* dataset) {
    std::vector<std::map<std::string, std::string>> rows;
    CXmlReader in(reply);
    if (!in.NextChild() || in.Name() != "content") return {};
    while (in.NextChild()) {
        if (in.Name() != dataset) {
            in.SkipElement();
            continue;
        }
        auto& row = rows.emplace_back();
        while (in.NextChild()) {
            const std::string name = in.Name();
            row[name] = in.ElementText();
        }
    }
    if (in.HasFailed()) rows.clear();
    return rows;
}

} // namespace

SectorMap ReadSectorList(std::string_view reply) {
    SectorMap sectors;
    for (auto& row : ReadRows(reply, kSectorList)) {
        const int order = IsNumber(row["GSector"]) ? ParseInt(row["GSector"]) : 0;
        Sector& sector = sectors.try_emplace(order, Sector{{row["GsectorDesc"], row["GSector"]}, {}}).first->second;
        sector.industries.push_back({row["GIndDesc"], row["GInd"]});
    }
    return sectors;
}

std::vector<std::string> ReadIndustrySymbols(std::string_view reply) {
    std::vector<std::string> symbols;
    for (auto& row : ReadRows(reply, kIndustrySymbols))
        if (std::string symbol = Trim(row["Symbol"]); !symbol.empty()) symbols.push_back(std::move(symbol));
    return symbols;
}

void SectorIndustryListRequester::requestSectorList() {
    const auto giveUp = [this](const std::string& reason) {
        E_LOG("The sector list is not loaded: %s\n", reason);
        m_pause.Start(TheWebIntervals().sectorRetry, [] {});
    };
    const auto onDataReady = [this, giveUp](const std::string& body) {
        SectorMap sectors = ReadSectorList(body);
        if (sectors.empty()) return giveUp("the reply names no sector");
        m_sectors = std::move(sectors);
    };
    m_sectorRequester.cancelAll();
    m_sectorRequester.get({UrlOf(kSectorList)}, {onDataReady, [giveUp](const NetworkLib::HttpError& error) { giveUp(error.Reason()); }});
}

const SectorMap& SectorIndustryListRequester::getSectorsAndIndustries() {
    if (m_sectors.empty() && !m_sectorRequester.isBusy() && !m_pause.IsRunning()) requestSectorList();
    return m_sectors;
}

void SectorIndustryListRequester::requestIndustrySymbols(const SectorIndustryItem& industry, ISectorIndustryListListener& listener) {
    m_queue.push_back({industry, &listener});
    ServeQueueSoon();
}

void SectorIndustryListRequester::removeListener(const ISectorIndustryListListener& listener) {
    std::erase_if(m_queue, [&](const QueueItem& item) { return item.listener == &listener; });
    if (m_current.listener == &listener) m_current.listener = nullptr;
}

void SectorIndustryListRequester::stop() {
    m_pause.Stop();
    m_processingTimer.Stop();
    m_sectorRequester.cancelAll();
    m_symbolRequester.cancelAll();
}

void SectorIndustryListRequester::ServeQueueSoon() {
    if (!m_queue.empty() && !m_symbolRequester.isBusy() && !m_processingTimer.IsRunning())
        m_processingTimer.Start(TheWebIntervals().industryQueue, [this] { LoadSymbols(); });
}

void SectorIndustryListRequester::LoadSymbols() {
    if (m_queue.empty()) return;
    m_current = m_queue.front();
    m_queue.pop_front();
    const auto onRequestError = [this](const NetworkLib::HttpError& error) {
        E_LOG("#%s symbols are not loaded: %s\n", m_current.industry.description, error.Reason());
        if (m_current.listener) m_queue.push_front(std::exchange(m_current, {}));
        m_processingTimer.Start(TheWebIntervals().retry, [this] { LoadSymbols(); });
    };
    m_symbolRequester.get({WithQuery(UrlOf(kIndustrySymbols), {{"key", m_current.industry.code}})},
                          {[this](const std::string& body) { Finish(ReadIndustrySymbols(body)); }, onRequestError});
    m_current.listener->onRequestStarted(Format("#Start to load %s industry symbols", m_current.industry.description));
}

void SectorIndustryListRequester::Finish(const std::vector<std::string>& symbols) {
    const std::string message = Format(symbols.empty() ? "#%s symbols are not loaded" : "#%s symbols:", m_current.industry.description);
    if (symbols.empty()) E_LOG("%s\n", message);
    if (m_current.listener && !symbols.empty()) m_current.listener->onSymbols(symbols);
    ServeQueueSoon();
    if (auto* listener = std::exchange(m_current.listener, nullptr)) listener->onRequestFinished(message);
}
