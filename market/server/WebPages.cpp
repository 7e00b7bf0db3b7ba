#include "market/server/WebPages.h"

#include "market/rules/History.h"
#include "market/server/ServiceRecords.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"
#include "platform/core/include/Xml.h"

namespace {

struct Request {
    std::string path;    // without the query
    std::string symbols; // of the query
    std::string_view whole;
};

std::string Price(const Listing& listing, int64_t units) {
    return Format(listing.Unit() < 0.01 ? "%.4f" : "%.2f", double(units) * listing.Unit());
}

std::string NewsLines(Market& market, const std::string& symbols) {
    std::string page;
    const HeadlineFilter filter{Split(symbols, ',', false), {}, {}, {}};
    for (const Headline& headline : market.news.Find(filter, 0, Now(), 20))
        page += Format("<p><a href=\"/story/%s\">%s</a></p>\n", headline.Key(), XmlEscaped(headline.text));
    return page.empty() ? "<p>No news.</p>\n" : page;
}

std::string EchoPage(const Request& request, Market&) { return "<pre>" + XmlEscaped(request.whole) + "</pre>\n"; }

std::string StoryPage(const Request& request, Market& market) {
    const auto headline = market.news.WithKey(std::string_view(request.path).substr(request.path.rfind('/') + 1));
    if (!headline || headline->time > Now()) return {};
    std::string page = "<h1>" + XmlEscaped(headline->text) + "</h1>\n";
    for (const std::string& line : market.news.Story(*headline)) page += "<p>" + XmlEscaped(line) + "</p>\n";
    return page;
}

std::string SymbolPage(const Request& request, Market& market) {
    const int64_t now = Now();
    const auto listing = market.listings.Find(request.symbols, now);
    if (!listing) return "<p>There is no symbol " + XmlEscaped(request.symbols) + ".</p>\n";
    const History history(*listing, now);
    const int today = listing->exchange->DayAt(now);
    std::string page =
        "<h1>" + XmlEscaped(listing->name) + "</h1>\n<table><tr><th>Day</th><th>Open</th><th>High</th><th>Low</th><th>Last</th></tr>\n";
    for (const Bar& bar : history.Days(Period::Day, history.FirstOf(Period::Day, 5, today), today, {}).rows)
        page += Format("<tr><td>%d</td><td>%s</td><td>%s</td><td>%s</td><td>%s</td></tr>\n", bar.start, Price(*listing, bar.open),
                       Price(*listing, bar.high), Price(*listing, bar.low), Price(*listing, bar.last));
    return page + "</table>\n" + NewsLines(market, listing->root);
}

std::string NewsPage(const Request& request, Market& market) { return "<h1>News</h1>\n" + NewsLines(market, request.symbols); }

std::string SymbolsPage(const Request&, Market&) {
    std::string page = "<h1>Symbols</h1>\n<p>";
    for (const char* symbol : Listings::Known()) page += Format("<a href=\"/symbol?symbols=%s\">%s</a> ", symbol, symbol);
    return page
           + "</p>\n<p>Any other name of letters is a stock as well, but for those that begin with ZZ. Indices begin with $, futures look "
             "like ES U6, options like IBM JAN100C, currencies like EUR A0-FX.</p>\n";
}

std::string StatusPage(const Request&, Market&) {
    std::tm time{};
    UtcTime(Now(), time);
    return "<h1>All services are up</h1>\n<p>" + FormatTime("%Y-%m-%d %H:%M:%S", time) + " UTC</p>\n";
}

std::string FrontPage(const Request&, Market&) {
    return "<h1>Sample market</h1>\n<p>The prices, trades and news that you see are computed, always the same for the same moment. Nothing "
           "in "
           "them is real.</p>\n<p><a href=\"/symbols\">Symbols</a> <a href=\"/news\">News</a> <a href=\"/status\">Status</a></p>\n";
}

constexpr struct {
    std::string_view path; // the request's begins with it
    std::string (*make)(const Request&, Market&);
} kPages[] = {
    {"/echo", EchoPage}, {"/story/", StoryPage},  {"/symbols", SymbolsPage}, {"/symbol", SymbolPage},
    {"/news", NewsPage}, {"/status", StatusPage}, {"/", FrontPage},
};

void SendAnswer(Peer& peer, const char* status, const char* type, const std::string& body) {
    peer.Send(Format("HTTP/1.0 %s\r\nContent-Type: %s; charset=windows-1252\r\nContent-Length: %u\r\nConnection: close\r\n\r\n", status,
                     type, body.size())
              + body);
}

} // namespace

void ServePage(const WebRequest& asked, Peer& peer, Market& market) {
    const std::string& address = asked.address;
    Request request{address.substr(0, address.find('?')), {}, asked.head};
    if (const size_t query = address.find('?'); query != std::string::npos)
        for (const std::string& pair : Split(std::string_view(address).substr(query + 1), '&'))
            if (pair.starts_with("symbols=")) request.symbols = UrlDecode(std::string_view(pair).substr(8));

    if (request.path.starts_with(kFilesPath))
        if (const auto file = OfferedFile(request.path.substr(kFilesPath.size()))) return SendAnswer(peer, "200 OK", "text/plain", *file);

    std::string page;
    for (const auto& known : kPages) {
        if (known.path == "/" ? request.path != "/" : !request.path.starts_with(known.path)) continue;
        page = known.make(request, market);
        break;
    }
    const char* status = page.empty() ? "404 Not Found" : "200 OK";
    if (page.empty()) page = "<p>There is no such page.</p>\n";
    page = "<!DOCTYPE html>\n<html><head><title>Sample market</title></head><body>\n" + page + "</body></html>\n";
    SendAnswer(peer, status, "text/html", page);
}
