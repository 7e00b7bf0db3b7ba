#include "market/server/WebPages.h"

#include "market/pages/SymbolPages.h"
#include "market/rules/DepthBook.h"
#include "market/rules/History.h"
#include "market/server/ServiceRecords.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"

#include <algorithm>

namespace {

constexpr struct SymbolPage {
    const char *path, *title;
    void (*write)(Page&, const Subject&);
    bool isAboutCompany = true;
} kSymbolPages[] = {
    {"/quote", "Quote", WriteQuote, false},
    {"/news", "Headlines", WriteHeadlines, false},
    {"/press", "Press Releases", WritePressReleases},
    {"/profile", "Company Profile", WriteProfile},
    {"/premium", "Premium Profile", WritePremiumProfile},
    {"/estimates", "Earnings Estimates", WriteEstimates},
    {"/filings", "SEC Filings", WriteFilings},
    {"/insiders", "Insider Trading", WriteInsiderTrades},
    {"/board", "Message Board", WriteMessageBoard, false},
};

Page NotFound(const std::string& title, const std::string& text) {
    Page page(title);
    page.Paragraph(text);
    page.found = false;
    return page;
}

Page HeadlinesOf(const HeadlineFilter& filter, const std::string& subject, Market& market) {
    Page page("Headlines", subject);
    WriteHeadlineTable(page, market.news, filter, Now());
    page.RenewItself();
    return page;
}

// A window asks so for a formula.
std::optional<Page> HeadlinesOfSeveral(const std::string& symbols, Market& market) {
    HeadlineFilter filter;
    std::string subject;
    for (const std::string& symbol : Split(symbols, ','))
        if (const auto listing = market.listings.Find(Trim(symbol), Now())) {
            filter.symbols.emplace_back(listing->root);
            subject += (subject.empty() ? "" : ", ") + listing->symbol;
        }
    if (filter.symbols.size() < 2) return {};
    return HeadlinesOf(filter, subject, market);
}

Page AboutSymbol(const SymbolPage& kind, const WebRequest& request, Market& market) {
    const int64_t now = Now();
    const std::string symbol = Upper(Trim(request.Query("symbols")));
    if (kind.write == WriteHeadlines) {
        if (symbol.empty() || symbol.ends_with(":100")) return HeadlinesOf({}, "All symbols", market); // a source's whole feed
        if (const auto page = HeadlinesOfSeveral(symbol, market)) return *page;
    }
    if (symbol.empty()) return NotFound(kind.title, "This page is about a symbol, and none was named.");
    std::optional<Listing> listing = market.listings.Find(symbol.substr(0, symbol.find(',')), now); // a formula's first
    if (!listing) return NotFound(kind.title, Format("There is no symbol %s.", symbol));
    if (kind.isAboutCompany && (listing->kind == Kind::Regional || listing->kind == Kind::Option))
        listing = market.listings.Find(std::string(listing->root), now).value_or(*listing);

    Page page(kind.title, Format("%s \xB7 %s", listing->symbol, listing->name));
    if (kind.isAboutCompany && listing->kind != Kind::Stock)
        page.Paragraph("Only the stock of a company has this page.");
    else
        kind.write(page, {*listing, market.news, now, History(*listing, now).ShownDay()});
    return page;
}

Page StoryPage(const WebRequest& request, Market& market) {
    const auto headline = market.news.WithKey(request.Path().substr(request.Path().rfind('/') + 1));
    if (!headline || headline->time > Now()) return NotFound("Story", "There is no such story.");
    Page page(headline->text, Format("%s New York \xB7 %s", TimeText(headline->time), headline->service));
    for (const std::string& line : market.news.Story(*headline)) page.Paragraph(line);
    return page;
}

// The deepest book has every maker.
Page MakerPage(const WebRequest& request, Market& market) {
    constexpr char kTitle[] = "Market Maker";
    const int64_t now = Now();
    const std::string id = Upper(Trim(request.Query("id")));
    std::vector<Row> rows;
    for (const char* symbol : {"BUSY", "XYZ"}) {
        const Listing listing = market.listings.Find(symbol, now).value();
        const Subject stock{listing, market.news, now, 0};
        for (const auto& [action, row] : DepthBook(listing, "nasdaq").Advance(now))
            if (row.name == id) rows.push_back({symbol, row.side == 'B' ? "Bid" : "Ask", stock.Price(row.price), CountText(row.size)});
    }
    if (rows.empty()) return NotFound(kTitle, Format("There is no market maker %s.", id));
    constexpr std::pair<char, const char*> kFirms[] = {{'L', "Liquidity Partners"}, {'M', "Markets"}, {'Q', "Quantitative Trading"}};
    const auto* firm = std::ranges::find(kFirms, id.back(), [](const auto& row) { return row.first; });
    Page page(Format("%s %s", kTitle, id),
              Format("%s %s", id.substr(0, id.size() - 1), firm == std::end(kFirms) ? "Capital" : firm->second));
    page.Heading("Some of its quotes");
    page.Table("llrr", {"Symbol", "Side", "Price", "Size"}, rows);
    return page;
}

Page SymbolsPage(const WebRequest&, Market& market) {
    Page page("Symbols");
    const auto future = market.listings.Find("ES 1!", Now()); // one that trades now
    page.Paragraph(Format("Besides these, any name of letters is a stock, but for those that begin with ZZ. Indices begin with $, futures "
                          "look like %s, options like IBM JAN100C, currencies like EUR A0-FX.",
                          future ? future->symbol : ""));
    std::vector<Row> rows;
    for (const char* symbol : Listings::Known())
        if (const auto listing = market.listings.Find(symbol, Now()))
            rows.push_back({{symbol, "/quote?symbols=" + UrlEncode(symbol)}, listing->name});
    page.Table("ll", {"Symbol", "Name"}, rows);
    return page;
}

Page StatusPage(const WebRequest&, Market&) {
    Page page("Service Status", TimeText(Now()) + " New York");
    page.Paragraph("All services are up.");
    return page;
}

Page ServicePage(const WebRequest&, Market&) {
    Page page("The Sample Service");
    page.Paragraph("This service runs on your own computer, so that the programs can be tried without a subscription.");
    page.Heading("Account");
    page.Paragraph("Set-up has made your account. There is nothing to order or to pay.");
    page.Heading("Downloads and news");
    page.Paragraph("The service offers no newer programs: they come the same way as these did.");
    page.Heading("Support");
    page.Paragraph("Nobody reads requests here. F1 explains the window that you are in. With a real data service, the list of addresses in "
                   "the program folder leads to its own pages instead of this one.");
    return page;
}

Page FrontPage(const WebRequest&, Market&) {
    Page page("Sample Market");
    page.Paragraph("The prices, trades and news that you see are computed, always the same for the same moment.");
    page.Links({{"Symbols", "/symbols"}, {"Headlines", "/news"}, {"Service Status", "/status"}, {"The Sample Service", "/service"}});
    return page;
}

Page EchoPage(const WebRequest& request, Market&) {
    Page page("Your Request");
    page.Preformatted(request.head);
    return page;
}

constexpr struct {
    std::string_view path;
    Page (*make)(const WebRequest&, Market&);
} kPages[] = {{"/", FrontPage},          {"/symbols", SymbolsPage}, {"/status", StatusPage},
              {"/service", ServicePage}, {"/maker", MakerPage},     {"/echo", EchoPage}};

Page PageFor(const WebRequest& request, Market& market) {
    const std::string path = request.Path();
    if (path.starts_with("/story/")) return StoryPage(request, market);
    for (const SymbolPage& kind : kSymbolPages)
        if (path == kind.path) return AboutSymbol(kind, request, market);
    for (const auto& known : kPages)
        if (path == known.path) return known.make(request, market);
    return NotFound("Sample Market", "There is no such page.");
}

void SendAnswer(Peer& peer, const char* status, const char* type, const std::string& body) {
    peer.Send(Format("HTTP/1.0 %s\r\nContent-Type: %s; charset=windows-1252\r\nContent-Length: %u\r\nCache-Control: no-store\r\n"
                     "Connection: close\r\n\r\n",
                     status, type, body.size())
              + body);
}

} // namespace

void ServePage(const WebRequest& request, Peer& peer, Market& market) {
    if (request.Path().starts_with(kFilesPath))
        if (const auto file = OfferedFile(request.Path().substr(kFilesPath.size()))) return SendAnswer(peer, "200 OK", "text/plain", *file);
    const Page page = PageFor(request, market);
    SendAnswer(peer, page.found ? "200 OK" : "404 Not Found", "text/html", page.Html());
}
