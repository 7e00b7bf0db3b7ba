#include "client/refdata/CorpActions.h"

#include "client/include/SplitShares.h"
#include "client/refdata/MarketTime.h"
#include "client/refdata/RefData.h"

#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "platform/core/include/Characters.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/ReplaceAll.h"

#include <algorithm>

static std::string UsualName(std::string symbol) {
    ReplaceAll(symbol, "NASD:", "NASDAQ:");
    ReplaceAll(symbol, "OT:", "OTCF:");
    ReplaceAll(symbol, "LON:", "LSE:");
    return symbol;
}

// Lines are dates (yyyymmdd), splits of the last date ("IBM,2/1", ":SPX" for an index) and comments (";").
bool CorpActions::LoadCorpActions(const std::string& folder) {
    CFile file;
    std::string path;
    for (const char* name : {"CorpActs.unf", "CorpActs.inf"})
        if (path = PathJoin(folder, name); file.Open(path, CFile::modeRead | CFile::typeText)) break;
    if (!file.IsOpen()) {
        E_LOG("Open %s failed!\n", path);
        return false;
    }
    E_LOG("Loading %s\n", path);

    const CSingleLock lock(m_section);
    Clear();
    const ETime now = MarketNow();
    m_folder = folder;
    m_loadedOn = now.GetDate();
    ETime date;
    for (std::string line; file.ReadLine(line);) {
        if (line.starts_with(';')) continue;
        if (StartsWithDigit(line)) {
            date.SetYMDFromNumber(ParseInt(line));
            continue;
        }
        const size_t comma = line.find(','), slash = line.find('/', comma);
        if (comma == line.npos || slash == line.npos) continue;
        const std::string ratio = line.substr(comma + 1);
        if (!StartsWithDigit(ratio)) continue;
        const std::string symbol = UsualName((line.starts_with(':') ? "INDEX" : "") + line.substr(0, comma));
        if (date > now)
            m_symbols.GetId(symbol, true); // counts from its day on, also for who holds the number
        else
            addCorpAction(symbol, date, ParseDouble(ratio), ParseDouble(line.substr(slash + 1)));
    }
    return true;
}

void CorpActions::LoadThoseOfToday() {
    if (!m_folder.empty() && m_loadedOn != MarketNow().GetDate()) LoadCorpActions(std::string(m_folder));
}

void CorpActions::addCorpAction(const std::string& symbol, ETime date, double first, double second) {
    const CSingleLock lock(m_section);
    const uint32_t id = m_symbols.GetId(UsualName(symbol), true);
    if (id >= m_actions.size()) m_actions.resize(id + 1);
    const double factor = first == 0 ? 1 : second / first;
    for (CorpAction& earlier : m_actions[id]) earlier.factor *= factor;
    m_actions[id].push_back({date, first, second, factor});
}

// The file may name a symbol with its exchange or without. A stock's trades on one exchange, like IBM=N, split with it.
uint32_t CorpActions::GetSymbolId(const char* symbol) {
    std::string name = symbol;
    name.resize(std::min(name.find('='), name.size()));
    const uint32_t id = m_symbols.GetId(name, false);
    return id ? id : m_symbols.GetId(name.substr(name.find(':') + 1), false);
}

const std::vector<CorpAction>* CorpActions::Find(uint32_t symbolId) {
    if (symbolId < m_actions.size() && !m_actions[symbolId].empty()) return &m_actions[symbolId];
    if (m_reported.insert(symbolId).second) E_LOG("Corp actions not found for %d!\n", symbolId);
    return nullptr;
}

bool CorpActions::GetFactor(uint32_t symbolId, ETime time, double& factor) {
    const CSingleLock lock(m_section);
    const std::vector<CorpAction>* actions = Find(symbolId);
    if (!actions) return false;
    // The first action of those at the end that are all later than the time.
    const auto next =
        std::find_if(actions->rbegin(), actions->rend(), [&](const CorpAction& action) { return time >= action.date; }).base();
    if (next == actions->end() || next->factor == 0) return false;
    factor = next->factor;
    return true;
}

double SharesForOne(const std::string& symbol, ETime held, ETime day) {
    CorpActions& actions = TheRefData().corpActions;
    actions.LoadThoseOfToday(); // a computer that wakes after midnight asks before the client's own turn
    const uint32_t id = actions.GetSymbolId(symbol.c_str());
    double all = 1, later = 1; // what prices of the two days are multiplied with
    if (id && actions.GetFactor(id, held, all)) actions.GetFactor(id, day, later);
    return later / all;
}

bool CorpActions::IsSplitDate(uint32_t symbolId, ETime time, double& first, double& second, uint16_t& packed) {
    const CSingleLock lock(m_section);
    const std::vector<CorpAction>* actions = Find(symbolId);
    if (!actions) return false;
    const auto sameDay = [&](const CorpAction& action) { return action.date.GetDate() == time.GetDate(); };
    const auto found = std::find_if(actions->rbegin(), actions->rend(), sameDay);
    if (found == actions->rend()) return false;
    first = found->first;
    second = found->second;
    packed = uint16_t((ToInt32(first) & 0xFF) << 8 | (ToInt32(second) & 0xFF));
    return true;
}

void CorpActions::DumpSplits(const char* symbol, std::vector<std::string>& lines) {
    const CSingleLock lock(m_section);
    const uint32_t id = GetSymbolId(symbol);
    if (id >= m_actions.size()) return;
    for (auto action = m_actions[id].rbegin(); action != m_actions[id].rend(); ++action) {
        int year, month, day;
        action->date.GetYMD(year, month, day);
        lines.push_back(Format("Split %g/%g on %d/%d/%d\r\n", action->first, action->second, month, day, year));
    }
}

void CorpActions::Clear() {
    const CSingleLock lock(m_section);
    m_actions.clear();
    m_reported.clear();
}
