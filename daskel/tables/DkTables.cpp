#include "daskel/tables/DkTables.h"

#include "daskel/base/CmdLine.h"
#include "daskel/base/Exchanges.h"
#include "daskel/base/Texts.h"
#include "formats/tables/ParamFile.h"
#include "outside/implode/implode.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Text.h"

namespace {

constexpr size_t kLargestTable = 16 << 20;

// In the file folder, then in the one above it; empty when it is in neither.
std::string FindTable(std::string_view name) {
    const std::string folder = Options().FileFolder();
    for (const std::string& place : {folder, PathFolder(folder.substr(0, folder.size() - 1))})
        if (FileExists(place + std::string(name))) return place + std::string(name);
    WriteLog(Format("TABLES: %s is missing", name));
    return "";
}

// A bad line ends the table.
std::vector<ParamRecord> ReadEntries(std::string text) {
    ParamFile file(-1, ParamKind::RtDelCode);
    file.OpenText(std::move(text));
    std::vector<ParamRecord> entries;
    for (ParamRecord entry; file.ReadNextAny(entry) == kParamOk;) entries.push_back(entry);
    return entries;
}

std::string ReadTable(const std::string& path) {
    std::string text;
    return !path.empty() && ReadWholeFile(path, text) ? text : "";
}

std::vector<ExchangeCode> ReadExchangeCodes(const std::string& path) {
    std::vector<ExchangeCode> codes;
    for (const ParamRecord& entry : ReadEntries(ReadTable(path)))
        if (entry.kind == ParamKind::ExgCode) codes.push_back({entry.Text(), char(entry.numbers[0]), char(entry.numbers[1])});
    return codes;
}

} // namespace

void CDkTables::Load() {
    LoadServices(FindTable("dksvcice.tab"));
    m_realTimeCodes.Load(FindTable("RtDelCode.tab"));
    SetExchangeCodes(ReadExchangeCodes(FindTable("exgcode.tab")));
    LoadStartupSymbols(FindTable("startup.tab"));
    m_options.Open(FindTable("optdb.odb"));
    m_specs.BuildExchangeIndex();
}

void CDkTables::LoadServices(const std::string& path) {
    m_services.clear();
    std::string text;
    const std::vector<ParamRecord> entries = ReadEntries(ExplodeText(ReadTable(path), text, kLargestTable) ? text : "");
    if (entries.empty() || entries[0].kind != ParamKind::String || !Contains(entries[0].Text(), "Kvr SERVICE Table")) {
        if (!path.empty()) WriteLog("TABLES: " + path + " is no service table");
        return;
    }
    for (const ParamRecord& entry : entries)
        if (entry.kind == ParamKind::ACode) m_services.push_back({entry.Text(), entry.Text(1), entry.numbers[0], entry.numbers[1]});
}

void CDkTables::LoadStartupSymbols(const std::string& path) {
    m_startupSymbols.clear();
    for (const ParamRecord& entry : ReadEntries(ReadTable(path)))
        if (entry.kind == ParamKind::String && IsNumber(entry.name)) m_startupSymbols.emplace(ParseInt(entry.name), entry.Text());
}

void CDkTables::GetServiceEntries(int number, std::vector<std::string>& entries) const {
    for (const Service& service : m_services)
        if (service.number == number) entries.push_back(Format("%s,%d", service.code, number));
}

void CDkTables::ReadServiceEntries(std::string_view flagsText, int group, std::vector<std::string>& entries) const {
    for (int flag = 0; flag < kServicesPerText; ++flag)
        if (ReadServiceBits(flagsText, flag)) GetServiceEntries(group * kServicesPerText + flag + 1, entries);
}

std::vector<int> CDkTables::GetServiceCodes(std::span<const std::string> names, int mask) const {
    std::vector<int> codes;
    for (const std::string& name : names)
        for (const Service& service : m_services)
            if (service.code == Before(name, ',') && (service.mask & mask)) codes.push_back(service.number);
    return codes;
}

std::vector<int> CDkTables::GetProfileCodes(std::span<const std::string> entries) {
    std::vector<int> codes;
    for (const std::string& entry : entries)
        if (Contains(entry, ',')) codes.push_back(ParseInt(After(entry, ',')));
    return codes;
}

void CDkTables::AppendServiceCodes(std::string_view name, std::vector<int>& codes) const {
    for (const Service& service : m_services)
        if (service.code == name) codes.push_back(service.number);
}

std::vector<std::string> CDkTables::GetStartupSymbols(int feedType) const {
    std::vector<std::string> symbols;
    for (const auto& [type, symbol] : m_startupSymbols)
        if (type == feedType) symbols.push_back(symbol);
    return symbols;
}
