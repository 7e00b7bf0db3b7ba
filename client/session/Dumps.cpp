// Reports for support: what the session's parts hold, as a text that is opened for the user, and received packets in files.
#include "ECommon/GUtil.h"
#include "ECommon/Globals.h"
#include "client/bridge/MyBarListener.h"
#include "client/bridge/MyChainListener.h"
#include "client/bridge/MyMarketDepthListener.h"
#include "client/bridge/MyQuoteListener.h"
#include "client/bridge/MyTicSetListener.h"
#include "client/operators/OperatorMgr.h"
#include "client/refdata/RefData.h"
#include "client/session/KwoMain.h"
#include "client/transport/McQueue.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

#include <set>

struct SessionDumps {
    using Lines = std::vector<std::string>;

    static void Identify(Lines& lines) {
        const CGlobals& globals = Globals();
        VersionDetails version;
        VersionInfo(ProgramPath(), version);
        lines.emplace_back("\nSESSION IDENTIFICATION\n----------------------\n");
        lines.push_back(Format("Program: %s\n", globals.m_sProgramFileName.empty() ? ProgramPath() : globals.m_sProgramFileName));
        lines.push_back(Format("Version: %d.%d.%d.%d\n", version.file[0], version.file[1], version.file[2], version.file[3]));
        lines.push_back(Format("Use Zentrik data by default: %d\n", int(globals.m_LogonSettings.UseZentrik != 0)));
        lines.push_back(Format("Maintain Arkwell connection: %d\n", int(globals.m_bMaintainArkwellConnection != 0)));
        lines.push_back(Format("Maintain Zentrik connection: %d\n", int(globals.m_bMaintainZentrikConnection != 0)));
    }
    static void ServerKeys(KwoMain& session, Lines& lines) {
        lines.push_back(TheRefData().serverKeys.Dump(
            [&](const std::string& symbol, ServerKey key) { return session.m_symbols.ListOfficialSymbols(symbol, key, true); }));
    }
    static void OneSymbol(KwoMain&, Lines& lines) {
        const std::string& symbol = Globals().m_sReportSymbol;
        lines.push_back(Format("//\n// ONE SYMBOL: %s\n//-------------%s\n//\n\n", symbol, std::string(symbol.size(), '-')));
        for (ListenerMap* map : ListenerMap::All())
            map->ForEach([&](MyListener& adapter) {
                if (CompareNoCase(adapter.GetSymbol(), symbol) == 0) adapter.Dump(lines);
            });
        if (const MySymbolEventLog* log = Globals().m_pSymbolEventLog)
            for (const std::string& event : log->GetEvents(symbol)) lines.push_back(event + "\n");
    }
    template <auto& map> static void Adapters(KwoMain&, Lines& lines) { map().Dump(lines); }
    template <void (OperatorMgr::*dump)(Lines&) const> static void Operators(KwoMain& session, Lines& lines) {
        if (session.m_operators) (*session.m_operators.*dump)(lines);
    }
    static void Queues(KwoMain& session, Lines& lines) {
        for (const auto& [title, queue] :
             {std::pair("TO CLIENT", session.m_serverSendsQueue.get()), std::pair("TO SERVER", session.m_clientSendsQueue.get())})
            lines.push_back(Format("\n%s\n%s: %d packets wait\n", title, queue ? queue->Name() : "", queue ? int(queue->Count()) : 0));
    }
    static void Atoms(KwoMain&, Lines& lines) {
        EAtomTable& atoms = TheRefData().atoms;
        lines.emplace_back("\n\nEATOM TABLE\n-----------\n");
        for (uint32_t atom = 1; atom < atoms.GetCount(); ++atom) lines.push_back(Format("%08X '%s'\n", atom, atoms.GetString(atom)));
    }
    static void Notifications(KwoMain& session, Lines& lines) {
        for (const auto& [title, list] :
             {std::pair("REAL TIME", kRealTimeList), std::pair("DELAYED", kDelayedList), std::pair("DEPTH", kDepthList)}) {
            lines.push_back(Format("\n\n%s NOTIFICATIONS\n", title));
            session.m_notifications[list].Dump(lines);
            lines.push_back(session.m_tradeStreams[list].Dump());
        }
    }
    static void MarketMakers(KwoMain& session, Lines& lines) {
        lines.emplace_back("\n\nMARKET MAKERS\n-------------\n");
        for (uint16_t id = 1;; ++id) {
            const std::string name = session.m_names.GetMarketMakerName(id);
            if (name.empty()) return;
            lines.push_back(Format("%d %s\n", int(id), name));
        }
    }
    static void ChainCache(KwoMain&, Lines& lines) {
        lines.emplace_back("\n\nCHAIN CACHE\n-----------\n");
        for (const auto& [title, symbols] : ChainStore()) {
            lines.push_back(Format("%s: %d symbols\n", title, symbols.size()));
            for (const std::string& symbol : symbols) lines.push_back("    " + symbol + "\n");
        }
    }
    static void Timers(KwoMain&, Lines& lines) { lines.emplace_back("//\n// TIMERS\n// ------\n//\n\n"); }
    static void SubscribedSymbols(KwoMain&, Lines& lines) {
        lines.emplace_back("//\n// SUBSCRIBED SYMBOLS\n// ------------------\n//\n\n");
        std::set<std::string> symbols;
        const auto add = [&](MyListener& adapter) { symbols.insert(adapter.GetSymbol() + "\n"); };
        QuoteListeners().ForEach(add);
        DailyBarListeners().ForEach(add);
        MinuteBarListeners().ForEach(add);
        TicSetListeners().ForEach(add);
        lines.insert(lines.end(), symbols.begin(), symbols.end());
    }

    struct Row {
        int32_t CGlobals::*isWanted;
        void (*dump)(KwoMain&, Lines&);
    };
    static constexpr Row kRows[] = {
        {&CGlobals::m_bIR_ServerKeys, ServerKeys},
        {&CGlobals::m_bIR_OfficialSymbols, [](KwoMain&, Lines& lines) { TheRefData().officialSymbols.Dump(lines); }},
        {&CGlobals::m_bIR_OneSymbol, OneSymbol},
        {&CGlobals::m_bIR_QuoteListeners, Adapters<QuoteListeners>},
        {&CGlobals::m_bIR_MinuteBarListeners, Adapters<MinuteBarListeners>},
        {&CGlobals::m_bIR_DailyBarListeners, Adapters<DailyBarListeners>},
        {&CGlobals::m_bIR_TicSetListeners, Adapters<TicSetListeners>},
        {&CGlobals::m_bIR_OptionChainListeners, Adapters<ChainListeners>},
        {&CGlobals::m_bIR_ChainCache, ChainCache},
        {&CGlobals::m_bIR_OperatorTimeouts, Operators<&OperatorMgr::DumpTimeouts>},
        {&CGlobals::m_bIR_MarketDepthListeners, Adapters<MarketDepthListeners>},
        {&CGlobals::m_bIR_ExchangeCodes, [](KwoMain&, Lines& lines) { TheRefData().exchanges.ToStringArray(lines); }},
        {&CGlobals::m_bIR_SessionStrings, [](KwoMain&, Lines& lines) { TheRefData().sessions.Dump(lines); }},
        {&CGlobals::m_bIR_A2Z_SymbolMapper, [](KwoMain&, Lines& lines) { TheRefData().a2z.Dump(lines); }},
        {&CGlobals::m_bIR_Z2A_SymbolMapper, [](KwoMain&, Lines& lines) { TheRefData().z2a.Dump(lines); }},
        {&CGlobals::m_bIR_EaSymToSessID, [](KwoMain& session, Lines& lines) { session.m_symbols.DumpSessions(lines); }},
        {&CGlobals::m_bIR_OperatorSummary, Operators<&OperatorMgr::DumpSummary>},
        {&CGlobals::m_bIR_OperatorDeletion, Operators<&OperatorMgr::DumpDeletionOrder>},
        {&CGlobals::m_bIR_OpMgr_EsaOpArrays, Operators<&OperatorMgr::DumpTypeArrays>},
        {&CGlobals::m_bIR_McQueue, Queues},
        {&CGlobals::m_bIR_EAtomTable, Atoms},
        {&CGlobals::m_bIR_OpSnapshot_IQuote_Crosscheck, Operators<&OperatorMgr::DumpSnapshotCrosscheck>},
        {&CGlobals::m_bIR_MsgNotifLists, Notifications},
        {&CGlobals::m_bIR_MD_MMIDs, MarketMakers},
        {&CGlobals::m_bIR_Timers, Timers},
        {&CGlobals::m_bIR_SubscribedSymbols, SubscribedSymbols},
    };
};

std::vector<std::string> KwoMain::DescribeSession() {
    std::vector<std::string> lines;
    SessionDumps::Identify(lines);
    for (const SessionDumps::Row& row : SessionDumps::kRows)
        if (Globals().*row.isWanted) row.dump(*this, lines);
    return lines;
}

void KwoMain::DumpSession() { GUtil::DumpCsaToNotepadFile(DescribeSession(), "Dump"); }

void KwoMain::PostServerKeyDump() {
    std::vector<std::string> lines;
    SessionDumps::ServerKeys(*this, lines);
    m_host.PostText(WM_OMBRISKCLIENT_REPORT, lines.front(), 0);
}

void KwoMain::CapturePacket(std::span<const uint8_t> packet) {
    CGlobals& globals = Globals();
    if (!globals.m_bSaveArrivingPackets || globals.m_nArrivingPacketNumber >= globals.m_nArrivingPacketsToSave) return;
    const std::string folder = DataFolder() + (globals.m_LogonSettings.UseZentrik ? "PacketsInZ" : "PacketsInR") + "\\";
    CreateFolders(folder);
    const int number = globals.m_nArrivingPacketNumber++;
    CFile file;
    if (!file.Open(folder + Format("Pack_%03d.bin", number), CFile::modeCreate | CFile::modeWrite)
        || !file.Write(packet.data(), int(packet.size())))
        E_LOG("Could not save packet %d\r\n", number);
    E_LOG("Capturing packet %d\r\n", number);
}
