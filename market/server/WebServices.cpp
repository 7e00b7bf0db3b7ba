#include "market/server/WebServices.h"

#include "market/rules/Research.h"
#include "market/rules/Sectors.h"
#include "market/server/ServiceRecords.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"
#include "platform/core/include/Xml.h"

#include <algorithm>

namespace {

constexpr std::string_view kShareFolder = "/ContentRoot/RavoltHotlistWork/XML/";
constexpr size_t kUsualCount = 100, kMostDatasets = 16;
constexpr int kExpirySeconds = 600;

// Clients take white space between elements for a fault.
std::string Element(std::string_view name, std::string_view text) { return Format("<%s>%s</%s>", name, XmlEscaped(text), name); }
std::string Errors(std::string_view text) { return "<errors>" + Element("error", text) + "</errors>"; }

template <class Row> const Row* WithId(std::span<const Row> rows, std::string_view id) {
    const auto found = std::ranges::find_if(rows, [&](const Row& row) { return std::to_string(row.id) == id; });
    return found != rows.end() ? &*found : nullptr;
}

// ---- Hot lists

// Clients still read this clock by the summer time that America had until 2006.
std::string PacificClock(int64_t now) {
    constexpr int kSunday = 6, kLast = 5;
    const int64_t standard = now - 8 * kSecondsPerHour;
    const int year = DateOfDay(int(standard / kSecondsPerDay)).year;
    const auto at = [&](int month, int week, int hour) {
        return int64_t(NthWeekday(year, month, kSunday, week)) * kSecondsPerDay + hour * kSecondsPerHour;
    };
    std::tm fields{};
    UtcTime(standard + (standard >= at(4, 1, 2) && standard < at(10, kLast, 1) ? kSecondsPerHour : 0), fields);
    return FormatTime("%Y-%m-%d %H:%M:%S.0", fields);
}

std::string DatasetsXml() {
    std::string xml = "<datasets>";
    for (const HotListDataset& dataset : HotLists::Datasets())
        xml += Format("<dataset id=\"%d\">%s</dataset>", dataset.id, Element("name", dataset.name));
    return xml + "</datasets>";
}

std::string HotlistsXml(const std::string& datasetId) {
    std::string xml = Format("<hotlists datasetid=\"%s\">", datasetId);
    for (const HotList& list : HotLists::Lists())
        xml += Format("<hotlist id=\"%d\">%s%s%s</hotlist>", list.id, Element("name", list.name), Element("column1", "Symbol"),
                      Element("column2", list.column));
    return xml + "</hotlists>";
}

std::string HotlistXml(Market& market, const HotListDataset& dataset, const HotList& list, size_t count) {
    const int64_t now = Now();
    std::string xml = Format("<hotlist name=\"%s %s\" id=\"%d\" datasetid=\"%d\" time=\"%s\">", dataset.name, list.name, list.id,
                             dataset.id, PacificClock(now));
    for (const HotLists::Item& item : market.hotLists.Rank(dataset, list, count, now))
        xml += "<item>" + Element("symbol", item.symbol) + Element("value", Format("%.2f", item.value)) + "</item>";
    return xml + "</hotlist>";
}

std::string HotListService(const WebRequest& request, Market& market) {
    const std::string query = request.Query("query"), datasetId = request.Query("datasetid"), count = request.Query("count");
    if (query == "datasets") return DatasetsXml();
    if (query != "hotlists" && query != "hotlist") return Errors("Unknown query.");
    if (query == "hotlists" && datasetId.empty()) return HotlistsXml("all");
    const HotListDataset* dataset = WithId(HotLists::Datasets(), datasetId);
    if (!dataset) return Errors("Unknown dataset.");
    if (query == "hotlists") return HotlistsXml(datasetId);
    const HotList* list = WithId(HotLists::Lists(), request.Query("hotlistid"));
    if (!list) return Errors("Unknown hot list.");
    return HotlistXml(market, *dataset, *list, count.empty() ? kUsualCount : size_t(std::max(ParseInt(count), 0)));
}

// "" when there is no such file.
std::string ShareFile(const std::string& name, Market& market) {
    if (name == "datasets.xml") return DatasetsXml();
    for (const HotListDataset& dataset : HotLists::Datasets()) {
        if (name == Format("hotlists_dataset_id_%d.xml", dataset.id)) return HotlistsXml(std::to_string(dataset.id));
        for (const HotList& list : HotLists::Lists())
            if (name == Format("hotlists_dataset_id_%d_hotlist_id_%d.xml", dataset.id, list.id))
                return HotlistXml(market, dataset, list, kUsualCount);
    }
    return "";
}

// ---- Content

std::string SectorListXml() {
    std::string xml;
    for (const Industry& industry : Industries())
        xml += "<CMPST_SectorList>" + Element("GSector", std::to_string(industry.SectorCode()))
               + Element("GInd", std::to_string(industry.code)) + Element("GsectorDesc", industry.SectorName())
               + Element("GIndDesc", industry.name) + "</CMPST_SectorList>";
    return xml;
}

std::string IndustrySymbolsXml(const std::string& code) {
    std::string xml;
    for (const std::string& symbol : RankedStocks())
        if (std::to_string(IndustryOf(symbol).code) == code)
            xml += "<CMPST_IndustrySymbols>" + Element("Symbol", symbol) + "</CMPST_IndustrySymbols>";
    return xml;
}

std::string FieldsXml(const std::string& dataset, const std::string& symbol, const Market& market) {
    const int64_t now = Now();
    const auto listing = market.listings.Find(symbol, now);
    const bool isStock = listing && (listing->kind == Kind::Stock || listing->kind == Kind::Regional);
    std::string fields;
    if (isStock)
        for (const ResearchValue& value : Research(dataset, *listing, now)) fields += Element(value.code, value.text);
    return Format("<%s status=\"%s\" key=\"%s\" expiry=\"%d\">%s</%s>", dataset, fields.empty() ? "error" : "ok", XmlEscaped(symbol),
                  kExpirySeconds, fields, dataset);
}

std::string ContentService(const WebRequest& request, Market& market) {
    const std::vector<std::string> datasets = Split(request.Query("dataset"), ',', false);
    const auto isName = [](const std::string& name) { return std::ranges::all_of(name, [](uint8_t c) { return isalnum(c) || c == '_'; }); };
    if (datasets.size() > kMostDatasets || !std::ranges::all_of(datasets, isName)) return Errors("Unknown dataset.");
    std::string xml = "<content>";
    for (const std::string& dataset : datasets) {
        if (dataset == "CMPST_SectorList")
            xml += SectorListXml();
        else if (dataset == "CMPST_IndustrySymbols")
            xml += IndustrySymbolsXml(request.Query("key"));
        else
            for (const std::string& symbol : Split(request.Query("key"), ',', false)) xml += FieldsXml(dataset, symbol, market);
    }
    return xml + "</content>";
}

void Answer(Peer& peer, const char* status, const std::string& xml) {
    const std::string body = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>" + ToUtf8(xml);
    peer.Send(Format("HTTP/1.1 %s\r\nContent-Type: text/xml\r\nContent-Length: %d\r\nConnection: close\r\n\r\n", status, body.size())
              + body);
}

} // namespace

void ServeWebService(Peer& peer, Market& market) {
    const std::optional<WebRequest> request = ReadWebRequest(peer);
    if (!request) return;
    if (!request->head.starts_with("GET ")) return Answer(peer, "405 Method Not Allowed", Errors("Only GET is served."));
    if (!IsAccount(request->Query("username"), request->Query("pwd")))
        return Answer(peer, "401 Unauthorized", Errors("The user name or the password is wrong."));
    const std::string path = request->Path();
    std::string xml;
    if (path == "/hotlist") xml = HotListService(*request, market);
    if (path == "/content") xml = ContentService(*request, market);
    if (path.starts_with(kShareFolder)) xml = ShareFile(path.substr(kShareFolder.size()), market);
    if (xml.empty()) return Answer(peer, "404 Not Found", Errors("There is no such page."));
    Answer(peer, "200 OK", xml);
}
