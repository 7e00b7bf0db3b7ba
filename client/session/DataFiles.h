// The files of the data folder: fetched from the servers after each logon, loaded, and saved at the end.
#pragma once
#include "ECommon/ETime.h"
#include "client/include/HostRecords.h"
#include "client/refdata/CompositeItem.h"

#include <memory>
#include <string>
#include <vector>

class KwoMain;
class MapSymbol_FindTagOrChain;

class DataFiles {
public:
    explicit DataFiles(KwoMain& session) : m_session(session) {}
    void LoadAtStart(); // market hours, corporate actions, composite and official symbols
    void SaveOfficialSymbols();
    void AddNames(const UrlFileEntry* table); // join the next synchronisation

    void StartSynchronisation(); // after a logon of the Arkwell service
    void OnFileReceived(const std::string& name, int result);
    void OnTimer(uint32_t clock); // ends what got no answer; with each day new splits may count, and names of options mean others
    const FileSyncEntry* GetTable() const { return m_table ? m_table->data() : nullptr; }

    int MapCompositeSymbol(MapSymbol_FindTagOrChain& request);

private:
    void LoadCorpActions();
    void LoadMarketHours();
    void LoadCompositeSymbols();
    void LoadOfficialSymbols();
    void CopyNewerTables();
    KwoMain& m_session;
    ETime m_splitsOf;                  // the day for which the corporate actions were loaded
    std::vector<std::string> m_names;  // beside the library's own files
    std::vector<uint32_t> m_lastBlock; // clock, for each entry of the table
    bool m_synchronising = false;
    std::shared_ptr<std::vector<FileSyncEntry>> m_table, m_previousTable;
    std::vector<std::unique_ptr<CompositeItem>> m_composites;
};
