#include "client/refdata/A2ZSymbolMapper.h"

#include "client/refdata/RefData.h"
#include "client/refdata/Symbology.h"

#include "ECommon/Globals.h"
#include "platform/core/include/Characters.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Text.h"

namespace {

// "ABC-A", "ABC+" and "CL05H" name preferred shares, warrants and futures; the Zentrik service writes them "ABC/PA", "ABC/W", "CL H5".
bool RewriteSuffix(const std::string& symbol, std::string& mapped) {
    const size_t n = symbol.size(), minus = symbol.rfind('-'), plus = symbol.rfind('+');
    if (n >= 2 && minus != symbol.npos && minus > 0 && minus + 2 >= n) {
        mapped = symbol.substr(0, minus) + "/P" + symbol.substr(minus + 1);
    } else if (n >= 2 && plus == n - 1) {
        mapped = symbol.substr(0, plus) + "/W";
    } else if (n > 3 && symbol.find(' ') == symbol.npos && !IsDigit(symbol[n - 1]) && IsDigit(symbol[n - 2]) && IsDigit(symbol[n - 3])) {
        mapped = symbol.substr(0, n - 3) + " " + symbol[n - 1] + symbol[n - 2];
    } else {
        return false;
    }
    return true;
}

std::string MapIndex(const std::string& symbol) {
    const std::string mapped = (symbol.starts_with('$') ? "" : "$") + symbol;
    const int ending = Symbology::EndsWithNoCase(mapped, ".X");
    return ending > 0 ? mapped.substr(0, size_t(ending)) : mapped;
}

std::string MapOption(const std::string& symbol) { // a blank before the month and strike letters
    if (symbol.size() <= 2 || symbol.find(' ') != symbol.npos) return symbol;
    return symbol.substr(0, symbol.size() - 2) + " " + symbol.substr(symbol.size() - 2);
}

} // namespace

void A2ZSymbolMapper::Load(const std::string& folder) {
    const CSingleLock lock(m_section);
    CFile file;
    if (!file.Open(PathJoin(folder, "A2ZMap.txt"), CFile::modeRead | CFile::typeText)) return;
    for (std::string line; file.ReadLine(line);) {
        line = Trim(line);
        const size_t comma = line.find(',');
        if (line.starts_with('#') || comma == line.npos || comma == 0) continue;
        m_items[Upper(Trim(line.substr(0, comma)))] = {Upper(Trim(line.substr(comma + 1))), "z_"};
    }
}

std::string A2ZSymbolMapper::Map(const char* symbol, std::string* tag, std::string* exchange, std::string* fullUserSymbol) {
    if (uint8_t(*symbol) >= 0x80) return symbol; // an internal one
    const CGlobals& globals = Globals();
    std::string unused, prefix, name;
    std::string& full = fullUserSymbol ? *fullUserSymbol : unused;
    const std::string text = Trim(Upper(symbol + (*symbol == '=')));
    if (!globals.m_bUseA2ZSymbolMapper || text.empty()) return full = symbol;

    Symbology::SplitExchangeAndSymbol(text, prefix, name);
    if (exchange) *exchange = prefix;
    if (!globals.m_LogonSettings.UseZentrik || !globals.m_bMaintainZentrikConnection) {
        full = JoinExchangeAndSymbol(prefix, name);
        if (!globals.m_bMaintainZentrikConnection || globals.m_LogonSettings.UseZentrik) return symbol;
        if (tag) *tag = "r_";
        return text;
    }

    const CSingleLock lock(m_section);
    auto found = m_items.find(text);
    if (found == m_items.end()) {
        Item item{"", "z_"};
        if (!RewriteSuffix(name, item.mapped)) {
            if (prefix == "INDEX" && !name.empty() && !name.starts_with("O:")) // options on an index keep their names
                item.mapped = MapIndex(name);
            else if (prefix == "OPRA")
                item.mapped = MapOption(name);
            else if (Symbology::EndsWithNoCase(name, "-RV") >= 0)
                item = {"RV:" + name, "r_"};
            else if (prefix == "RV")
                item = {"RV:" + name + "-RV", "r_"};
            else
                item.mapped = name;
        }
        found = m_items.emplace(text, item).first;
    }
    if (tag) *tag = found->second.tag;
    full = JoinExchangeAndSymbol(prefix, found->second.mapped);
    return found->second.mapped;
}

void A2ZSymbolMapper::Dump(std::vector<std::string>& lines) const {
    const CSingleLock lock(m_section);
    lines.emplace_back("\n\nA2Z SYMBOL MAPPER\n-----------------\n");
    lines.emplace_back("\nA2ZSymbolIMapItem map...\n\n");
    int number = 0;
    for (const auto& [key, item] : m_items) lines.push_back(Format("%d Ak='%s'  Item='not reported yet'\n", number++, key));
}

void Z2ASymbolMapper::Set(const std::string& key, const std::string& value) {
    const CSingleLock lock(m_section);
    m_items[key] = value;
}

void Z2ASymbolMapper::Dump(std::vector<std::string>& lines) const {
    const CSingleLock lock(m_section);
    lines.emplace_back("\n\nZ2A SYMBOL MAPPER\n-----------------\n");
    int number = 0;
    for (const auto& [key, value] : m_items)
        lines.push_back(Format("%d %-30s %-30s %08X\n", number++, Symbology::InternalSymbolToText(key.c_str()),
                               Symbology::InternalSymbolToText(value.c_str()), TheRefData().sessions.FindSessionId(value.c_str())));
}

std::string JoinExchangeAndSymbol(const std::string& exchange, const std::string& symbol) {
    const bool whole = exchange.empty() || symbol.empty() || symbol.starts_with("O:") || Symbology::FindPrefixColon(symbol) != symbol.npos;
    return whole ? symbol : exchange + ":" + symbol;
}
