#include "ravolt/drawing/Tools.h"

#include "platform/core/include/Paths.h"
#include "platform/ui/include/CommandTable.h"
#include "platform/ui/include/Pointer.h"
#include "platform/ui/include/Wnd.h"
#include "ravolt/base/Profile.h"
#include "ravolt/base/StreamBlock.h"
#include "ravolt/base/UnsavedValues.h"
#include "ravolt/base/WritableFile.h"
#include "ravolt/drawing/ToolLine.h"
#include "ravolt/panes/DataPane.h"

#include <algorithm>

using enum ToolRow::Panes;
// clang-format off
static constexpr ToolRow kTools[] = {
    // command                 id     name                                   points panes           picture                  menu key tool                 menu text                              prompt, and behind a line feed the tool tip
    {ID_TOOL_LINE,             32965, "Line",                                2,     kAnyPane,       "tool-line",             1,   2,  TrendTool,           "&Line",                               "Draw a line between two points\nLine"},
    {ID_TOOL_RAY,              32967, "Ray",                                 2,     kAnyPane,       "tool-ray",              2,   3,  RayTool,             "&Ray",                                "Draw a line that goes on beyond its second point\nRay"},
    {ID_TOOL_EXTENDED,         32968, "Extended",                            2,     kAnyPane,       "tool-extended-line",    3,   4,  ExtendedTool,        "&Extended Line",                      "Draw a line that goes on beyond both points\nExtended"},
    {ID_TOOL_RETRACEMENT,      32973, "Retracement",                         2,     kAnyPane,       "tool-retracement",      4,   5,  RetracementTool,     "Retr&acement",                        "Draw retracement levels\nRetracement"},
    {ID_TOOL_PROJECTION,       33295, "Projection",                          3,     kAnyPane,       "tool-projection",       5,   8,  ProjectionTool,      "&Projection",                         "Draw projection levels\nProjection"},
    {ID_TOOL_EXTENSION,        33390, "Extension",                           3,     kAnyPane,       "tool-extension",        6,   17, ExtensionTool,       "Fibonacci Extension",                 "Draw extension levels\nFibonacci Extension"},
    {ID_TOOL_FIBONACCI_TIME,   33335, "Fibonacci Time Interval",             2,     kAnyPane,       "tool-fibonacci-time",   9,   13, FibonacciTimeTool,   "Fibonacci &Time",                     "Draw time lines at Fibonacci distances\nFibonacci Time Interval"},
    {ID_TOOL_CIRCLES,          33318, "Fibonacci Circles Tool",              2,     kAnyPane,       "tool-circles",          10,  14, CirclesTool,         "Fibonacci Circles",                   "Draw Fibonacci circles\nFibonacci Circles"},
    {ID_TOOL_FIBONACCI_CYCLES, 33387, "Fibonacci Time Cycles",               2,     kAnyPane,       "tool-fibonacci-cycles", 11,  15, FibonacciCyclesTool, "Fibonacci Time Cycles",               "Draw Fibonacci time cycles\nFibonacci Time Cycles"},
    {ID_TOOL_TIME_CYCLES,      33389, "Time Cycles",                         2,     kAnyPane,       "tool-time-cycles",      12,  16, TimeCyclesTool,      "Time Cycles",                         "Draw equal time cycles\nTime Cycles"},
    {ID_TOOL_REGRESSION,       33004, "Regression",                          2,     kPriceOrVolume, "tool-regression",       8,   6,  RegressionTool,      "Re&gression Line",                    "Draw the line that fits the prices best\nRegression Line"},
    {ID_TOOL_PITCHFORK,        33303, "Andrews Pitchfork",                   3,     kAnyPane,       "tool-pitchfork",        13,  9,  PitchforkTool,       "Andrews Pitchfork",                   "Draw a pitchfork\nAndrews Pitchfork"},
    {ID_TOOL_PITCHFORK_SCHIFF, 33307, "Andrews Pitchfork (Modified Schiff)", 3,     kAnyPane,       "tool-pitchfork-schiff", 14,  10, SchiffPitchforkTool, "Andrews Pitchfork (Modified Schiff)", "Draw a pitchfork\nAndrews Pitchfork (Modified Schiff)"},
    {ID_TOOL_PITCHFORK_INSIDE, 33311, "Andrews Pitchfork (Inside)",          3,     kAnyPane,       "tool-pitchfork-inside", 15,  11, InsidePitchforkTool, "Andrews Pitchfork (Inside)",          "Draw a pitchfork\nAndrews Pitchfork (Inside)"},
    {ID_TOOL_PITCHFAN,         33315, "Pitchfan",                            3,     kAnyPane,       "tool-pitchfan",         16,  12, PitchfanTool,        "Pitchfan",                            "Draw a pitchfan\nPitchfan"},
    {ID_TOOL_NOTE,             33008, "Notes",                               1,     kAnyPane,       "tool-note",             0,   7,  NoteTool,            "&Add Note",                           "Write on the chart\nNotes"},
    {ID_TOOL_GARTLEY,          33189, "Gartley",                             2,     kPriceOnly,     "tool-gartley",          7,   0,  GartleyTool,         "&Gartley",                            "Draw the levels of a Gartley pattern\nGartley"},
};
// clang-format on

static const std::vector<CommandRow> kCommands = [] {
    std::vector<CommandRow> commands;
    for (const ToolRow& row : kTools) commands.push_back({row.command, row.caption, row.prompt});
    return commands;
}();
static const CommandTable s_commands(kCommands);

std::span<const ToolRow> ToolRows() { return kTools; }

static std::vector<const ToolRow*> OrderedBy(int ToolRow::*place) {
    std::vector<const ToolRow*> rows;
    for (const ToolRow& row : kTools)
        if (row.*place) rows.push_back(&row);
    std::ranges::sort(rows, {}, place);
    return rows;
}

template <class Test> static const ToolRow* FindRow(Test test) {
    const auto found = std::ranges::find_if(kTools, test);
    return found != std::end(kTools) ? found : nullptr;
}

std::vector<const ToolRow*> ToolsWithPage() { return OrderedBy(&ToolRow::pageKey); }
const ToolRow* FindTool(UINT id) {
    return FindRow([=](const ToolRow& row) { return row.id == id; });
}
const ToolRow* FindToolCommand(UINT command) {
    return FindRow([=](const ToolRow& row) { return row.command == command; });
}
const ToolRow* CurrentTool() {
    return FindRow([](const ToolRow& row) { return row.IsCurrent(); });
}
bool ToolRow::IsCurrent() const { return AllCharts().m_nTool >= id && AllCharts().m_nTool < id + (points == 3 ? 3 : 1); }

menu::Rows ToolMenuItems() {
    menu::Rows items;
    for (const ToolRow* row : OrderedBy(&ToolRow::menuPlace)) items.push_back(menu::Cmd(row->command));
    return items;
}

static const LineMaker s_maker([](const CDataPane* pane, UINT id) -> std::unique_ptr<CLine> {
    const ToolRow* row = FindTool(id);
    if (!row) return nullptr;
    const bool allowed = !pane || pane->IsBarPane() || row->panes == kAnyPane || (row->panes == kPriceOrVolume && pane->IsVolumePane());
    return allowed ? row->tool().DefaultLine(*row).Clone() : nullptr;
});

// ---- The current tool

void ChooseTool(UINT command) {
    PaneLines::AbandonNewLine();
    const ToolRow* row = FindToolCommand(command);
    const UINT tool = row ? row->id : UINT(ID_TOOL_POINTER);
    if (std::exchange(AllCharts().m_nTool, tool) == tool) return;
    // Else a hand at rest keeps the old tool's pointer, which a key has put away.
    if (CWnd* pointed = WindowFromPoint(GetCursorPos()))
        pointed->SendMessage(WM_SETCURSOR, WPARAM(pointed->m_hWnd), MAKELONG(HTCLIENT, WM_MOUSEMOVE));
}

// A cross with the tool's picture beside it, and for three points the number of the one that is placed.
void SetToolCursor() {
    constexpr CPoint kMiddle{10, 10}, kSign{14, 14}, kStep{20, 0};
    constexpr const char* kSteps[] = {"pointer-step-1", "pointer-step-2", "pointer-step-3"};
    const ToolRow* row = CurrentTool();
    const bool picksBars = IsKeyPressed(VK_CONTROL);
    if (!row && !picksBars) {
        SetCursor(LoadStandardCursor(IDC_ARROW));
        return;
    }
    std::vector<PointerPart> parts{{"pointer-cross", {0, 0}}, {picksBars ? "bars" : row->picture, kSign}};
    if (!picksBars && row->points == 3) parts.push_back({kSteps[AllCharts().m_nTool - row->id], kStep});
    SetCursor(ComposePointer(parts, kMiddle));
}

void ToggleMagnet() {
    AllCharts().m_bMagnet = !AllCharts().m_bMagnet;
    WriteProfileIntById("Lines", "Magnet", AllCharts().m_bMagnet);
}

// ---- The file of defaults

static std::string DefaultsPath() { return PathJoin(GetUserFolder(), "LineDefaults.dat"); }

void LoadLineDefaults() {
    StreamData stream;
    if (!stream.Open(DefaultsPath(), false)) return;
    const StreamBlock all(stream);
    for (const ToolRow* row : ToolsWithPage()) row->tool().LoadDefaults(stream);
}

void SaveLineDefaults() {
    if (!ConfirmFileNotReadOnly(DefaultsPath())) return;
    SaveOrKeepStream(DefaultsPath(), "The tool preferences", [](StreamData& stream) {
        const StreamBlock all(stream);
        for (const ToolRow* row : ToolsWithPage()) row->tool().SaveDefaults(stream);
    });
}
