#include "client/session/DataFiles.h"

#include "ECommon/Globals.h"
#include "client/include/MapSymbol.h"
#include "client/refdata/MarketTime.h"
#include "client/refdata/RefData.h"
#include "client/session/KwoMain.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Text.h"

#include <algorithm>

namespace {

constexpr char kCorpActions[] = "CorpActs.inf", kMarketHours[] = "MktHours.inf", kComposites[] = "CompSyms2.inf";
constexpr const char* kOwnFiles[] = {kCorpActions, kMarketHours, kComposites};
constexpr int kWaiting = -2, kUnchanged = -1, kMissing = -4; // states of a file that is asked for
constexpr uint32_t kPatienceMs = 15000;                      // without a further block

constexpr char kAliases[] = "Aliases", kPermissionsFile[] = "Perms.DAT", kComplete[] = "EData.ok";

bool IsOver(const FileSyncEntry& entry) { return entry.state < 0 && entry.state != kWaiting; }

} // namespace

void DataFiles::LoadAtStart() {
    CopyNewerTables();
    LoadMarketHours();
    LoadCorpActions();
    LoadCompositeSymbols();
    LoadOfficialSymbols();
}

// The data manager's tables are newer than the files made from them when only it has been updated.
void DataFiles::CopyNewerTables() {
    for (const TableFile& file : Globals().m_TableFiles) {
        if (file.tablePath.empty() || file.infoPath.empty()) continue;
        FileStatusInfo table, info;
        const bool newer = FileStatus(file.tablePath, table) && (!FileStatus(file.infoPath, info) || table.write > info.write);
        if (newer && CopyFile(file.tablePath, file.infoPath) != kFileOk) E_LOG("Could not copy %s\r\n", file.tablePath);
    }
}

void DataFiles::LoadCorpActions() {
    m_splitsOf = MarketNow().GetDate();
    TheRefData().corpActions.LoadCorpActions(m_session.DataFolder());
}

void DataFiles::LoadMarketHours() {
    SessionStrings& sessions = TheRefData().sessions;
    const std::string folder = m_session.DataFolder();
    sessions.LoadMarketHours(folder, "MktHoursZentrik", true);
    sessions.LoadMarketHours(folder, "MktHours", Globals().m_LogonSettings.UseZentrik != 0);
}

// A line holds the four names, then the chain of contracts: "first,second,third,fourth,chain".
void DataFiles::LoadCompositeSymbols() {
    const CGlobals& globals = Globals();
    if (!(globals.m_LogonSettings.UseZentrik ? globals.m_bEnableCompSymsForZentrik : globals.m_bEnableCompSymsForArkwell)) return;
    std::string text;
    const std::string folder = m_session.DataFolder();
    if (!ReadWholeFile(folder + "CompSyms2.unf", text) && !ReadWholeFile(folder + kComposites, text)) return;
    for (const std::string& line : Split(text, '\n')) {
        std::vector<std::string> parts = Split(Trim(line), ',');
        if (parts.size() < 5) continue;
        std::vector<std::string> chain(parts.begin() + 4, parts.end());
        if (!chain[0].starts_with('('))
            while (chain.size() > 1) { // pairs of pairs, so that brackets nest as deep as they must only
                std::vector<std::string> joined;
                for (size_t i = 0; i < chain.size(); i += 2)
                    joined.push_back(i + 1 < chain.size() ? Format("(%s | %s)", chain[i], chain[i + 1]) : chain[i]);
                chain = std::move(joined);
            }
        std::string whole = chain[0];
        for (size_t i = 1; i < chain.size(); ++i) whole += "," + chain[i];
        const auto same = [&](const std::unique_ptr<CompositeItem>& item) {
            return CompareNoCase(item->firstName, parts[0]) == 0 || CompareNoCase(item->secondName, parts[1]) == 0;
        };
        std::erase_if(m_composites, same); // the later line counts
        m_composites.push_back(std::make_unique<CompositeItem>(parts[0], parts[1], parts[2], parts[3], whole));
    }
}

int DataFiles::MapCompositeSymbol(MapSymbol_FindTagOrChain& request) {
    for (const auto& item : m_composites)
        if (const int found = request.MapCompositeItem(item.get())) return found;
    return 0;
}

// Official symbols count only when the last run saved them whole.
void DataFiles::LoadOfficialSymbols() {
    const std::string folder = m_session.DataFolder();
    std::string permissions;
    if (FileExists(folder + kComplete) && DeleteFile(folder + kComplete) == kFileOk && TheRefData().officialSymbols.Load(folder + kAliases)
        && ReadWholeFile(folder + kPermissionsFile, permissions)) {
        TheRefData().officialSymbols.ForgetOptions();
        ByteReader in(permissions);
        while (in.Left() >= 4) m_session.Permissions().push_back(in.U32());
        return;
    }
    TheRefData().officialSymbols.Clear();
    for (const char* file : {"Aliases.KEY", "Aliases.STR", "Delay.DAT"}) DeleteFile(folder + file);
}

void DataFiles::SaveOfficialSymbols() {
    const std::string folder = m_session.DataFolder();
    DeleteFile(folder + kComplete);
    ByteWriter permissions;
    for (const uint32_t word : m_session.Permissions()) permissions.U32(word);
    const std::vector<uint8_t> bytes = permissions.Release();
    const bool saved = TheRefData().officialSymbols.Save(folder + kAliases)
                       && WriteWholeFile(folder + kPermissionsFile, {reinterpret_cast<const char*>(bytes.data()), bytes.size()})
                       && WriteWholeFile(folder + kComplete, "");
    if (!saved) E_LOG("Could not save the official symbols in %s; they are fetched again at the next logon\r\n", folder);
}

// Synchronisation with the Arkwell servers

void DataFiles::AddNames(const UrlFileEntry* table) {
    for (; table && table->size; ++table)
        if (std::find(m_names.begin(), m_names.end(), table->name) == m_names.end()) m_names.push_back(table->name);
}

void DataFiles::StartSynchronisation() {
    auto table = std::make_shared<std::vector<FileSyncEntry>>();
    const auto add = [&](const std::string& name) {
        FileSyncEntry& entry = table->emplace_back();
        entry = {sizeof(FileSyncEntry), kWaiting, {}, {}};
        name.copy(entry.name, sizeof entry.name - 1);
    };
    for (const char* name : kOwnFiles) add(name);
    for (const std::string& name : m_names) add(name);
    m_previousTable = std::exchange(m_table, table); // hosts may still read the old one
    m_lastBlock.assign(table->size(), uint32_t(ClockMs()));
    m_synchronising = true;
    for (size_t i = 0; i < m_lastBlock.size(); ++i) {
        const std::string name = (*table)[i].name;
        m_session.RequestFile(name, m_session.DataFolder() + name, true);
    }
    table->emplace_back() = {}; // its end
}

void DataFiles::OnFileReceived(const std::string& name, int result) {
    for (size_t i = 0; m_table && i < m_lastBlock.size(); ++i)
        if (name == (*m_table)[i].name) {
            (*m_table)[i].state = result;
            m_lastBlock[i] = uint32_t(ClockMs());
        }
    if (result != kUnchanged) return; // that is also the state of a complete file
    if (name == kCorpActions) LoadCorpActions();
    if (name == kMarketHours) LoadMarketHours();
    if (name == kComposites) LoadCompositeSymbols();
}

void DataFiles::OnTimer(uint32_t clock) {
    if (m_splitsOf != MarketNow().GetDate()) {
        LoadCorpActions();
        TheRefData().officialSymbols.ForgetOptions();
    }
    if (!m_session.IsLoggedOn(false)) m_synchronising = false; // the next logon begins anew
    if (!m_synchronising) return;
    bool over = true;
    for (size_t i = 0; i < m_lastBlock.size(); ++i) {
        FileSyncEntry& entry = (*m_table)[i];
        if (!IsOver(entry) && clock - m_lastBlock[i] > kPatienceMs)
            entry.state = FileExists(m_session.DataFolder() + entry.name) ? kUnchanged : kMissing;
        over &= IsOver(entry);
    }
    if (!over) return;
    m_synchronising = false;
    m_session.Host().PostConnection(kFilesReady, 1);
    m_session.Host().PostStatus("Arkwell feed ready.");
}
