#include "ravolt/base/NewsSources.h"

#include "platform/core/include/Text.h"

constexpr std::string_view kNewsSources[] = {
    "APONLINE:", "BWIRE:", "DJ:", "INTERNETWIRE:", "NEWSBYTE:", "ON24:", "PRIMEZONE:", "PRNEWS:", "REUTERS:", "STOCKPICKER:", "WIRED:"};

std::optional<std::string> WholeFeedOf(const std::string& symbol) {
    for (const std::string_view source : kNewsSources)
        if (Upper(symbol).starts_with(source)) return std::string(source) + "100";
    return {};
}
