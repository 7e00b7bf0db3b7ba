// The manager's listings for reports.
#include "client/operators/OperatorMgr.h"
#include "client/refdata/RefData.h"
#include "platform/core/include/Text.h"

#include <map>

using Lines = std::vector<std::string>;

static void AddTitle(Lines& lines, const std::string& title) {
    for (const std::string& line : {std::string("\n"), std::string("//\n"), "// " + title + "\n",
                                    "// " + std::string(title.size(), '-') + "\n", std::string("//\n"), std::string("\n")})
        lines.push_back(line);
}

static void AddHeading(Lines& lines, const std::string& title) {
    lines.push_back("\n\n" + title + "\n" + std::string(title.size(), '-') + "\n");
}

static std::string Describe(const Operator& op) {
    std::string text;
    op.Dump(text);
    return text;
}

void OperatorMgr::DumpTypeArrays(Lines& lines) const {
    AddTitle(lines, "OPMGR ESOPARRAYS");
    int number = 0;
    std::map<uint16_t, std::vector<const Operator*>> byType;
    for (const DeleteOpCache& entry : m_owned)
        if (!entry.keys.empty()) byType[entry.op->m_type].push_back(entry.op.get());
    for (const auto& [type, list] : byType)
        for (size_t i = 0; i < list.size(); ++i) lines.push_back(Format("%3d %3d %3d %s\n", number++, type, i, Describe(*list[i])));
}

void OperatorMgr::DumpTimeouts(Lines& lines) const { AddTitle(lines, "OPERATOR TIMEOUTS"); }

void OperatorMgr::DumpSummary(Lines& lines) const {
    AddHeading(lines, "OPERATOR SUMMARY (DELETION-SORT ORDER)");
    lines.push_back("esaOperators (sorted array of Operator*)\n");
    for (size_t i = 0; i < m_owned.size(); ++i)
        lines.push_back(Format("%3d %s dwExpireMax=%d\n", i, Describe(*m_owned[i].op), m_owned[i].dwExpire));
    if (m_owned.empty()) lines.push_back("  none\n");
}

void OperatorMgr::DumpSnapshotCrosscheck(Lines& lines) const {
    AddHeading(lines, "OPSNAPSHOT / IQUOTE CROSSCHECK SUMMARY");
    for (const DeleteOpCache& entry : m_owned)
        if (entry.op->m_type == OP_SNAPSHOT && !entry.dwExpire) lines.push_back(Format("Reporting %s\n", Describe(*entry.op)));
    if (m_count == 0) lines.push_back("  none\n");
}

void OperatorMgr::DumpDeletionOrder(Lines& lines) const {
    AddHeading(lines, "OPERATOR DELETION ORDER");
    lines.push_back("esaOpDeleteOrder (sorted array of DeleteOpCache)\n");
    for (size_t i = 0; i < m_owned.size(); ++i) {
        const DeleteOpCache& entry = m_owned[i];
        lines.push_back(Format("%d DeleteOpCache={dwExpire_Max=%d;dwExpire=%d;idDelete=%d;pOperator={%s};};\n", i, entry.dwExpire,
                               entry.dwExpire, entry.op->m_deletionId, Describe(*entry.op)));
    }
    if (m_owned.empty()) lines.push_back("  none\n");
    if (m_count == m_owned.size()) return;
    lines.push_back("esaOperators (sorted array of Operator*)\n");
    int number = 0;
    for (const DeleteOpCache& entry : m_owned)
        if (!entry.dwExpire) lines.push_back(Format("%d Operator={%s}\n", number++, Describe(*entry.op)));
    if (number == 0) lines.push_back("  none\n");
}

void OperatorMgr::DumpOperatorsOfSymbol(ServerKey key, Lines& lines) const {
    constexpr struct {
        OperatorType type;
        const char* name; // null: not listed
    } kNames[] = {{OP_BAR, "OpBar"},           {OP_TIMEBINS, "OpTimeBins"}, {OP_SNAPSHOT, "OpSnapshot"}, {OP_ESARRAY, "OpESArray"},
                  {OP_DAILYBAR, "OpDailyBar"}, {OP_WMQYBAR, "OpWMQYBar"},   {OP_TOPLIST, nullptr}};
    const char* symbol = TheRefData().serverKeys.GetSymbol(key); // null also when a lost server had given the key
    lines.push_back("//\n");
    lines.push_back(Format("// Operators for eaServerSymbol %08X %s\n", key, key == 0 ? " (= all symbols)" : symbol ? symbol : "unknown"));
    lines.push_back("//\n\n");
    for (const DeleteOpCache& entry : m_owned) {
        const auto* row = std::find_if(std::begin(kNames), std::end(kNames), [&](const auto& r) { return r.type == entry.op->m_type; });
        if (row == std::end(kNames))
            lines.push_back(Format("Unknown op of type %d\n", entry.op->m_type));
        else if (row->name)
            lines.push_back(Format("%s = {%s}\n", row->name, Describe(*entry.op)));
    }
}
