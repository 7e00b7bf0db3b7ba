#include "market/rules/Sectors.h"

#include "market/rules/Draws.h"
#include "market/rules/Listings.h"

#include <algorithm>
#include <set>

namespace {

constexpr size_t kRankedCount = 500;

constexpr const char* kSectors[] = {"Energy",      "Materials",  "Industrials", "Consumer Goods", "Consumer Services",
                                    "Health Care", "Financials", "Technology",  "Communications", "Utilities"};
constexpr int kFirstSector = 11;

// clang-format off
constexpr Industry kIndustries[] = {
    {1101, "Oil & Gas"},            {1102, "Drilling Equipment"},   {1103, "Pipelines"},
    {1201, "Chemicals"},            {1202, "Metals & Mining"},      {1203, "Paper & Packaging"},
    {1301, "Aerospace"},            {1302, "Machinery"},            {1303, "Railroads & Trucking"},
    {1401, "Automobiles"},          {1402, "Food & Beverages"},     {1403, "Household Products"},
    {1501, "Hotels & Restaurants"}, {1502, "Retail"},               {1503, "Airlines"},
    {1601, "Biotechnology"},        {1602, "Medical Devices"},      {1603, "Pharmaceuticals"},
    {1701, "Banks"},                {1702, "Insurance"},            {1703, "Real Estate"},
    {1801, "Computers"},            {1802, "Semiconductors"},       {1803, "Software"},
    {1901, "Media"},                {1902, "Telephone Networks"},
    {2001, "Electric Utilities"},   {2002, "Water Utilities"},
};
// clang-format on

constexpr std::pair<std::string_view, int> kFamiliar[] = {{"IBM", 1801}, {"MSFT", 1803}, {"XYZ", 1302}, {"ABC", 1901}};

// Three or four letters, the second a vowel. None begins with ZZ or CX, which have meanings of their own.
std::string DrawnSymbol(uint64_t number) {
    constexpr std::string_view kConsonants = "BCDFGHJKLMNPRSTVW", kVowels = "AEIOU", kEnds = "BDLMNRVXZ";
    uint64_t draw = Mix(number);
    const auto pick = [&](std::string_view letters) { return letters[(draw = Mix(draw)) % letters.size()]; };
    std::string symbol{pick(kConsonants), pick(kVowels), pick(kEnds)};
    if (number % 2) symbol += pick("LRVXZ");
    return symbol;
}

} // namespace

const char* Industry::SectorName() const { return kSectors[SectorCode() - kFirstSector]; }

std::span<const Industry> Industries() { return kIndustries; }

const Industry& IndustryOf(std::string_view stock) {
    for (const auto& [symbol, code] : kFamiliar)
        if (symbol == stock) return *std::ranges::find(kIndustries, code, &Industry::code);
    return kIndustries[Mix(HashText(stock)) % std::size(kIndustries)];
}

const std::vector<std::string>& RankedStocks() {
    static const std::vector<std::string> stocks = [] {
        std::set<std::string> symbols{"BUSY", "WIDE"}; // which the market's short list leaves out
        symbols.insert(Listings::Known().begin(), Listings::Known().end());
        for (uint64_t number = 0; symbols.size() < kRankedCount; ++number) symbols.insert(DrawnSymbol(number));
        return std::vector(symbols.begin(), symbols.end());
    }();
    return stocks;
}
