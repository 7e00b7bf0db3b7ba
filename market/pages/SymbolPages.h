// The pages about one symbol. Prices, fundamentals and headlines are those of the feeds; the rest follows from the symbol's own draws.
#pragma once
#include "market/pages/Page.h"
#include "market/rules/Headlines.h"
#include "market/rules/Listing.h"

struct Subject {
    const Listing& listing;
    const Headlines& news;
    int64_t now;
    int day; // whose session the quote shows

    std::string Price(int64_t units) const;
};

void WriteQuote(Page& page, const Subject& any);
void WriteHeadlines(Page& page, const Subject& any);
void WriteMessageBoard(Page& page, const Subject& any);

void WriteProfile(Page& page, const Subject& stock);
void WritePremiumProfile(Page& page, const Subject& stock);
void WriteEstimates(Page& page, const Subject& stock);
void WriteFilings(Page& page, const Subject& stock);
void WriteInsiderTrades(Page& page, const Subject& stock);
void WritePressReleases(Page& page, const Subject& stock);

void WriteHeadlineTable(Page& page, const Headlines& news, const HeadlineFilter& filter, int64_t now, size_t most = 40);
