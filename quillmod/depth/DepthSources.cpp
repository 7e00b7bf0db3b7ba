#include "quillmod/depth/DepthSources.h"

#include "quillmod/include/Quillmod.h"

using Book = tolbrin::Book;

static constexpr DepthSource kSources[] = {
    {DepthSource::kLevel2, "Level2", Quillmod::kLevel2, false, Book::Nasdaq}, // stands for the one that the exchange decides
    {DepthSource::kNasdaq, "NL2", -1, true, Book::Nasdaq},
    {DepthSource::kRegional, "Regional", Quillmod::kRegionals, false, Book::Nasdaq},
    {DepthSource::kRegionalOptions, "RO", -1, false, Book::Nasdaq},
    {DepthSource::kNyseOpen, "NYOB", -1, true, Book::NyseOpen},
    {DepthSource::kArca, "Arca", Quillmod::kArca, true, Book::Ecn, 0x20},
    {DepthSource::kSingleBook, "SingleBook", Quillmod::kSingleBook, true, Book::Ecn, 8},
    {DepthSource::kCbot, "CBOT", -1, true, Book::Cbot},
    {DepthSource::kCme, "CME", -1, true, Book::Cme},
    {DepthSource::kTotalView, "TotalView", Quillmod::kTotalView, true, Book::TotalView},
    {DepthSource::kLse, "LSE", -1, true, Book::Lse},
    {DepthSource::kOtc, "OTC", -1, true, Book::Otc},
    {DepthSource::kEuronext, "EuroNext", -1, true, Book::Euronext},
    {DepthSource::kMilan, "Milan", -1, true, Book::Euronext},
    {DepthSource::kOslo, "Oslo", -1, true, Book::Euronext},
    {DepthSource::kCopenhagen, "Copenhagen", -1, true, Book::Euronext},
    {DepthSource::kHelsinki, "Helsinki", -1, true, Book::Euronext},
    {DepthSource::kStockholm, "Stockholm", -1, true, Book::Euronext},
    {DepthSource::kVirtX, "Virt-X", -1, true, Book::Euronext},
    {DepthSource::kTsx, "TSX", -1, true, Book::Tsx, 2, true},
    {DepthSource::kTsxBook, "TSXBook", -1, true, Book::Tsx, 1, true},
    {DepthSource::kOpenView, "OpenView", -1, true, Book::OpenView},
};

std::span<const DepthSource> DepthSources() { return kSources; }

DepthSource::Kind SourceOfExchange(std::string_view exchange) {
    constexpr struct {
        std::string_view exchange;
        DepthSource::Kind kind;
    } kRows[] = {
        {"OT", DepthSource::kOtc},   {"NASD", DepthSource::kNasdaq},    {"BB", DepthSource::kNasdaq},    {"CBT", DepthSource::kCbot},
        {"CME", DepthSource::kCme},  {"LSE", DepthSource::kLse},        {"EEB", DepthSource::kEuronext}, {"MSE", DepthSource::kMilan},
        {"OSL", DepthSource::kOslo}, {"CSE", DepthSource::kCopenhagen}, {"HSE", DepthSource::kHelsinki}, {"SSE", DepthSource::kStockholm},
        {"TC", DepthSource::kTsx},   {"VC", DepthSource::kTsx},         {"SWE", DepthSource::kVirtX},
    };
    for (const auto& row : kRows)
        if (row.exchange == exchange) return row.kind;
    return DepthSource::kTotalView;
}

bool IsTsxSymbol(std::string_view symbol) { return symbol.find("-TC") != symbol.npos || symbol.find("-VC") != symbol.npos; }
