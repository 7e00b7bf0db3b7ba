// Stock splits, by which older prices are made comparable with today's.
#pragma once
#include "ECommon/ETime.h"
#include "client/refdata/StringDictionary.h"
#include "platform/core/include/Threads.h"

#include <unordered_set>
#include <vector>

struct CorpAction {
    ETime date;
    double first = 0, second = 0; // "2/1": two shares for one
    double factor = 1;            // of prices before it, later actions included
};

class CorpActions {
public:
    bool LoadCorpActions(const std::string& folder); // a missing file keeps what is there; numbers stay valid
    void LoadThoseOfToday();                         // where a day has begun since
    void addCorpAction(const std::string& symbol, ETime date, double first, double second);
    uint32_t GetSymbolId(const char* symbol); // 0: no actions; callers then ask no further
    bool GetFactor(uint32_t symbolId, ETime time, double& factor);
    bool IsSplitDate(uint32_t symbolId, ETime time, double& first, double& second, uint16_t& packed);
    void DumpSplits(const char* symbol, std::vector<std::string>& lines);
    void Clear(); // symbols keep their numbers

private:
    const std::vector<CorpAction>* Find(uint32_t symbolId);

    CCriticalSection m_section;
    std::string m_folder;
    ETime m_loadedOn;
    StringDictionary m_symbols;
    std::vector<std::vector<CorpAction>> m_actions; // by symbol number, by date
    std::unordered_set<uint32_t> m_reported;        // "not found" is logged once a symbol
};
