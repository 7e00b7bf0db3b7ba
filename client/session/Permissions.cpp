#include "client/session/Permissions.h"

#include "platform/core/include/Text.h"

#include <algorithm>

namespace {

constexpr int kCodesPerWord = 16, kLastInWords = 30, kNeverGranted = 10;
constexpr int kAlwaysGranted[] = {57, 59, 61, 62, 63};

constexpr struct {
    int code;
    const char* name;
} kNames[] = {{0, "INDEX"}, {1, "AMEX"}, {2, "ASE"},  {3, "CANOTC"}, {4, "CBOT"},    {5, "CME"},     {6, "COMEX"},
              {7, "KCBT"},  {8, "MACE"}, {9, "ME"},   {10, "MGE"},   {11, "NASDAQ"}, {12, "NYMEX"},  {13, "NYSE"},
              {14, "OPRA"}, {15, "TSE"}, {16, "VSE"}, {17, "WCE"},   {18, "CEC"},    {19, "FOREX"},  {20, "NYFE"},
              {21, "MOE"},  {22, "WGE"}, {23, "MC"},  {24, "EMINI"}, {25, "FUTURE"}, {57, "TRAMEL"}, {59, "KELFEED"}};
constexpr const char* kLevelTexts[] = {"", "Delayed (1)", "Realtime (2)", "Premium (3)"};

} // namespace

PermissionLevel GetPermissionLevel(std::span<const uint32_t> words, int code) {
    if (std::ranges::count(kAlwaysGranted, code)) return PermissionLevel::Premium;
    const size_t word = size_t(code / kCodesPerWord);
    if (code < 0 || code > kLastInWords || code == kNeverGranted || word >= words.size()) return PermissionLevel::None;
    return PermissionLevel(words[word] >> (30 - 2 * (code % kCodesPerWord)) & 3);
}

std::string FormatPermissionsReport(std::span<const uint32_t> words, char separator) {
    if (words.empty()) return "This ArkwellClient.dll cannot report information about the current session.";
    std::string report;
    for (const auto& [code, name] : kNames)
        if (const PermissionLevel level = GetPermissionLevel(words, code); level != PermissionLevel::None)
            report += Format("  %s:  %s%c", name, kLevelTexts[size_t(level)], separator);
    return report;
}
