// The replies of the hot-list service. They are read strictly: even white space between two elements is a fault.
#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

namespace leaders {

constexpr int32_t kAllDatasets = -1;

using DatasetsMap = std::map<int32_t, std::string>; // their names

struct HotlistInfo {
    std::string name, column1, column2;
};
struct HotlistsMap {
    int32_t datasetId = kAllDatasets;
    std::map<int32_t, HotlistInfo> lists;
};

struct SymbolValue {
    std::string symbol;
    double value = 0;
};
struct SymbolsVec {
    std::string name, shortName;
    std::optional<int64_t> time; // the service's clock reading, in seconds as if it were UTC
    std::vector<SymbolValue> items;
};

// Each answers what is wrong, or "".
[[nodiscard]] std::string parseXmlResponse(std::string_view reply, DatasetsMap& out);
[[nodiscard]] std::string parseXmlResponse(std::string_view reply, HotlistsMap& out);
[[nodiscard]] std::string parseXmlResponse(std::string_view reply, SymbolsVec& out);

std::optional<std::vector<std::string>> parseErrorReply(std::string_view reply); // nothing when it is another kind of reply

} // namespace leaders
