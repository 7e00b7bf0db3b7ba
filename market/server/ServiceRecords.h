// The records of the data server that are no quotes. A "block" is a whole flat block.
#pragma once
#include "formats/records/LastRecType.h"
#include "market/rules/Headlines.h"
#include "market/rules/History.h"
#include "market/rules/Listings.h"

constexpr char kMarketSettings[] = "market.ini";                      // [users] name=password, [services] name=value
bool IsAccount(const std::string& user, const std::string& password); // any is, while no user is entered
constexpr char kPingSymbol[] = "$PING";

std::optional<CLastRecType> ProfileRecord(const std::string& command); // the services that a user may use; none for other commands
CLastRecType PingSymbolRecord();
CLastRecType PingRecord(int64_t now);
CLastRecType ListEndRecord(const std::string& list);
std::vector<uint8_t> MessageBlock(std::string_view name, uint16_t kind, const char* text, int32_t value);

std::vector<uint8_t> HeadlineBlock(const Headline& headline);
struct NewsAlert {
    int64_t latest = 0;
    int count = 0;
};
std::vector<uint8_t> NewsAlertBlock(const std::string& symbol, const NewsAlert& alert);

struct Mover {
    Listing listing;
    Bar today;
    int64_t previous = 0;
};
std::vector<Mover> RankedByChange(const Listings& listings, int64_t now); // the known stocks, the best first
CLastRecType GainerRecord(const std::string& symbol, const Mover& mover, int64_t now);

// The tables that clients may fetch.
constexpr std::string_view kFilesPath = "/files/";
std::vector<CLastRecType> FileNotices(int port);
std::optional<std::string> OfferedFile(std::string_view name);
