#include "ravolt/sheet/HotListView.h"

#include "platform/core/include/Clock.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Services.h"
#include "platform/ui/include/Menu.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/StreamBlock.h"
#include "ravolt/base/SymbolListFile.h"
#include "ravolt/base/WindowKinds.h"
#include "ravolt/export/ImageExport.h"
#include "ravolt/grid/ColorRows.h"
#include "ravolt/sheet/HotListDialogs.h"
#include "ravolt/sheet/SheetCommands.h"

#include <algorithm>

namespace {

constexpr UINT kHelpContext = 10, kSecondTimer = 1, kSecondMs = 1000;
constexpr int16_t kStateVersion = 100, kStoredRankField = -1;
constexpr int kWholeWidth = 1000;
constexpr int kNarrowestNewFrame = 400; // has room for a list's title
constexpr COLORREF GridColors::*kStoredColors[] = {&GridColors::text, &GridColors::back, &GridColors::empty, &GridColors::grid};

LOGFONT& LastFont() {
    static LOGFONT font = FactoryGridFont();
    return font;
}

// A list's name is that of its dataset, in two words, and then what it ranks by.
std::string ValueHeader(const std::string& name) {
    const size_t first = name.find(' ');
    if (first == name.npos) return "Basis";
    const size_t second = name.find(' ', first + 1);
    return second == name.npos ? "" : name.substr(second + 1);
}

struct CDlgHotListColor : CDialog {
    CDlgHotListColor(const GridColors& colors, CWnd* parent) : CDialog(1565, "Colors", ColorRows(), &m_colors, parent), m_colors(colors) {}
    static const DlgRows& ColorRows() {
        static const DlgRows rows = CellColorRows({.grid = true}) + OkCancelRows();
        return rows;
    }
    GridColors m_colors;
};

} // namespace

CHotListView::CHotListView() : GridView(m_strip, {.movableColumns = false, .helpContext = kHelpContext}) {
    SetGridFont(LastFont());
    LayOutColumns();
    OnCommand(ID_COLORS, &CHotListView::OnColors);
    OnCommand(ID_SHOW_SYMBOLS, &CHotListView::ToggleSymbols);
    OnCommand(ID_EXPORT_SYMBOLS, &CHotListView::OnExportSymbols);
    BindCommand(ID_HOT_LISTS, ID_HOT_LISTS, CN_COMMAND, [this](UINT) {
        ChooseHotList();
        return TRUE;
    });
    BindCommand(ID_EXPORT_IMAGE, ID_EXPORT_IMAGE, CN_COMMAND, [this](UINT) {
        ExportViewImage(*GetParentFrame(), GridFont(), Colors().text, Colors().back);
        return TRUE;
    });
    BindUpdate(ID_HOT_LISTS, ID_HOT_LISTS, [](CCmdUI& ui) { ui.Enable(Frame().IsReady()); });
    BindUpdate(ID_SHOW_SYMBOLS, ID_SHOW_SYMBOLS, [this](CCmdUI& ui) { ui.SetCheck(m_firstField == TopListSet::kSymbol); });
    BindUpdate(ID_EXPORT_SYMBOLS, ID_EXPORT_SYMBOLS, [this](CCmdUI& ui) { ui.Enable(LineCount() > 0); });
}

bool CHotListView::Initialize(bool restoring) {
    m_isNew = !restoring;
    if (m_isNew) Frame().GetToolbarExpression(m_linkedSymbol, false, false);
    OpenLists();
    if (m_isNew && !ChooseHotList()) return false;
    SetTimer(kSecondTimer, kSecondMs, [this] { OnSecond(); });
    return true;
}

void CHotListView::OnInitialUpdate() {
    GridView::OnInitialUpdate();
    CWnd* frame = GetParentFrame();
    if (!frame || !std::exchange(m_isNew, false)) return;
    const CSize size = frame->GetWindowRect().Size();
    frame->SetWindowPos(nullptr, 0, 0, std::max(size.cx / 3, kNarrowestNewFrame), size.cy, SWP_NOMOVE | SWP_NOZORDER);
}

bool CHotListView::FollowExpression(const std::string& expression) {
    if (const std::string symbol = Trim(SymbolPart(expression)); !symbol.empty()) m_linkedSymbol = symbol;
    return GridView::FollowExpression(expression);
}

// The chosen stock may come to the list later, or have left it. The bar would go on naming the last workspace's.
void CHotListView::OnActivateView(BOOL activate, CView* active, CView* inactive) {
    const bool isRestored = activate && Frame().IsReadingWorkspace() && !m_chosenSymbol.empty();
    if (isRestored && !HasLinkedWindows()) Frame().ShowExpressionInToolbar(m_chosenSymbol);
    GridView::OnActivateView(activate, active, inactive);
}

bool CHotListView::RefreshView() {
    UpdateTitle();
    Repaint();
    return true;
}

// ---- The list

void CHotListView::LoadHotList(const std::string& name, const std::string& chosen) {
    m_name = name;
    m_list.Close();
    m_rows.clear();
    ResetView();
    m_choosesFirst = chosen.empty();
    if (!chosen.empty()) {
        m_chosenSymbol = m_linkedSymbol = chosen;
        HoldCursor();
    }
    OpenLists(); // which has the rows at once when it is remembered
    UpdateTitle();
    Repaint();
    Frame().MarkWorkspaceDirty();
}

// Before the first connection the client library refuses them.
void CHotListView::OpenLists() {
    if (!m_masterList.IsOpen()) m_masterList.Open(TopListSet::kMasterList);
    if (!m_list.IsOpen() && !m_name.empty() && m_list.Open(m_name)) OnTopListChanged();
}

void CHotListView::OnTopListChanged() {
    m_hasNewRows = true;
    ShowNewRows();
}

void CHotListView::ShowNewRows() {
    if (!m_hWnd || !m_hasNewRows || IsRowInUse()) return;
    m_hasNewRows = false;
    MoveRows([this] { TakeRows(); });
    UpdateTitle();
    FollowNames();
    LinesChanged();
    ChooseFirst();
}

void CHotListView::TakeRows() {
    const bool wasListed = IsChosenListed();
    m_rows.clear();
    for (int row = 0; row < m_list.Count(); ++row)
        m_rows.push_back({&*m_symbols.insert(m_list.Text(row)).first, m_list.Text(row, TopListSet::kValue)});
    int line = 0;
    while (line < LineCount() && SymbolAt(line) != m_chosenSymbol) ++line;
    if (IsCursorPlaced() && LineCount() > 0) line < LineCount() ? MoveCursorAlong(line) : DoubtCursor(Doubt::RowGone);
    if (LineCount() > 0 && CursorLine() >= LineCount()) MoveCursorAlong(LineCount() - 1);
    if (IsChosenListed() != wasListed) Repaint(); // its frame comes or goes
}

// The frame is there already, so the keys have to mean it.
void CHotListView::ChooseFirst() {
    if (LineCount() == 0 || Frame().IsReadingWorkspace() || !std::exchange(m_choosesFirst, false)) return;
    if (Frame().IsTopView(this) && !Frame().HasTypedSymbol()) SetCursorLine(0);
}

void CHotListView::FollowNames() {
    std::set<std::string> listed;
    if (m_firstField == TopListSet::kTitle)
        for (int line = 0; line < LineCount(); ++line) listed.insert(SymbolAt(line));
    std::erase_if(m_names, [&](const auto& row) { return !listed.contains(row.first); });
    for (const std::string& symbol : listed)
        if (const auto [row, isNew] = m_names.try_emplace(symbol, m_quotes); isNew) row->second.Open(symbol);
}

void CHotListView::OnSecond() {
    OpenLists();
    ShowNewRows();
    ChooseFirst(); // of a list that came while its workspace was read
    if (m_quotes.HasChanges()) {
        m_quotes.Pump(uint32_t(TickCount64()), [](LiveRow&, const FieldChangeSet&) {});
        LinesChanged();
    }
    if (m_shownReady != Frame().IsReady()) RefreshLines();
}

void CHotListView::UpdateTitle() {
    if (GetDocument() && !m_name.empty()) GetDocument()->SetTitle(m_list.IsOpen() ? m_list.Title() : m_name);
}

// ---- Cells and columns

std::string CHotListView::ColumnTitle(int column) const {
    if (column == kSymbolColumn) return m_firstField == TopListSet::kSymbol ? "Symbol" : "Title";
    return column == kValueColumn ? ValueHeader(m_name) : "";
}

void CHotListView::BeginCells() {
    if (std::exchange(m_shownReady, Frame().IsReady()) != m_shownReady) RefreshLines();
}

GridCell CHotListView::Cell(int line, int column) const {
    if (line >= LineCount()) return {.colors = {Colors().text, Colors().empty}};
    const CellColors plain{Colors().text, Colors().back}, colors = m_shownReady ? plain : NotReady(plain);
    if (column == kSymbolColumn) {
        const auto named = m_names.find(SymbolAt(line));
        const std::string name = named == m_names.end() ? "" : named->second.GetTitle();
        return {name.empty() ? SymbolAt(line) : name, colors, CellAlign::Left};
    }
    return {column == kValueColumn ? m_rows[size_t(line)].value : std::to_string(line + 1), colors};
}

int CHotListView::Edge(int column) const {
    const int width = m_hWnd ? GetClientRect().right : 0;
    return column == kRankColumn
               ? width
               : MulDiv(width, m_shares[kSymbolColumn] + (column == kValueColumn ? m_shares[kValueColumn] : 0), kWholeWidth);
}

void CHotListView::LayOutColumns() {
    std::vector<GridColumn> columns;
    for (int column = 0; column < kColumnCount; ++column)
        columns.push_back({int16_t(column), std::max(Edge(column) - (column ? Edge(column - 1) : 0), ColumnStrip::kNarrowest)});
    m_strip.Assign(std::move(columns));
}

void CHotListView::OnSize(UINT kind, int cx, int cy) {
    LayOutColumns();
    GridView::OnSize(kind, cx, cy);
}

// A dragged edge moves between its two neighbours, and the window's own edge stays.
void CHotListView::OnColumnsChanged() {
    constexpr int kLeast = ColumnStrip::kNarrowest;
    const int width = Edge(kRankColumn);
    int first = Edge(kSymbolColumn), second = Edge(kValueColumn);
    if (m_strip[kSymbolColumn].width != first)
        first = std::min(m_strip[kSymbolColumn].width, second - kLeast);
    else
        second = std::min(first + m_strip[kValueColumn].width, width - kLeast);
    if (first >= kLeast && second - first >= kLeast) {
        const int left = MulDiv(first, kWholeWidth, width), right = MulDiv(second, kWholeWidth, width);
        m_shares = {left, right - left, kWholeWidth - right};
    }
    LayOutColumns();
}

void CHotListView::OnLookChanged() { LastFont() = GridFont(); }

// ---- What the user does

bool CHotListView::ChooseHotList() {
    CDlgHotLists dialog(m_name, this);
    if (dialog.DoModal() != IDOK) return false;
    ShowOtherList(dialog.GetSelectedList());
    return true;
}

void CHotListView::Browse(int step) {
    if (!m_list.IsOpen()) return;
    int row = m_masterList.Count() - 1;
    while (row >= 0 && m_masterList.Text(row) != m_name) --row;
    if (const std::string next = m_masterList.Text(row < 0 ? 0 : row + step); !next.empty()) ShowOtherList(next);
}

// The keys go on meaning what the charts show, until he chooses a row.
void CHotListView::ShowOtherList(const std::string& name) {
    const bool wasLatest = IsCursorLatest();
    const std::string shown = HasLinkedWindows() ? m_linkedSymbol : "";
    LoadHotList(name, shown);
    if (shown.empty()) return;
    if (!wasLatest) return DoubtCursor(Doubt::OtherSymbol);
    Frame().ShowExpressionInToolbar(shown); // in place of a row at which he has only looked
}

void CHotListView::LinkSymbol(int line) {
    const std::string symbol = SymbolAt(line);
    if (symbol.empty()) return;
    m_linkedSymbol = symbol;
    Frame().PutToolAway(); // as in a quote sheet
    Frame().ShowExpressionInToolbar(symbol, {.apply = true});
}

void CHotListView::OnKeyDown(UINT key, UINT repeat, UINT flags) {
    constexpr UINT kF8 = VK_F1 + 7, kF9 = VK_F1 + 8;
    switch (key) {
    case VK_RETURN:
        if (IsChosenListed()) LinkSymbol(CursorLine()); // else what stands there now was never chosen
        return;
    case kF8: return Browse(-1);
    case kF9: return Browse(1);
    case VK_DOWN:
        if (CursorLine() == 0 && !IsChosenListed()) return SetCursorLine(0); // without a frame the first row is the next one
        [[fallthrough]];
    default: GridView::OnKeyDown(key, repeat, flags);
    }
}

void CHotListView::OnChar(UINT character, UINT, UINT) {
    if (character != VK_RETURN) Frame().ForwardKeyToToolbar(character);
}

void CHotListView::OnHeaderClick(int column) {
    if (column == kSymbolColumn) ToggleSymbols();
}

void CHotListView::OnLineClick(int line, int) {
    if (line >= LineCount()) return;
    SetCursorLine(line);
    LinkSymbol(line);
}

void CHotListView::OnLineMenu(int line, int, CPoint screen) {
    if (line < LineCount()) SetCursorLine(line);
    ShowMenu(screen);
}

void CHotListView::ShowMenu(CPoint screen) {
    if (CMenu menu; menu.LoadMenu(kHotListMenu)) menu.GetSubMenu(0)->TrackPopupMenu(TPM_RIGHTBUTTON, screen.x, screen.y, this);
}

void CHotListView::ToggleSymbols() {
    m_firstField = m_firstField == TopListSet::kSymbol ? TopListSet::kTitle : TopListSet::kSymbol;
    FollowNames();
    Repaint();
}

void CHotListView::OnColors() {
    CDlgHotListColor dialog(Colors(), this);
    if (dialog.DoModal() != IDOK) return;
    SetColors(dialog.m_colors);
    Frame().MarkWorkspaceDirty();
}

// ---- Files

void CHotListView::OnExportSymbols() {
    if (std::string path = SafeFileName(m_name); LineCount() > 0 && AskSymbolListFile(this, true, path)) ExportSymbols(path);
}

bool CHotListView::ExportSymbols(const std::string& path) const {
    std::string text;
    for (int line = 0; line < LineCount(); ++line) text += SymbolAt(line) + "\r\n";
    return SaveSymbolListFile(path, text);
}

void CHotListView::SaveState(StreamData& stream) const {
    const StreamBlock block(stream);
    stream.PutShort(kStateVersion);
    stream.PutString(m_name);
    stream.PutChar(reinterpret_cast<const char*>(&GridFont()), sizeof(LOGFONT));
    for (const auto color : kStoredColors) stream.PutDWord(Colors().*color);
    stream.PutLong(HasGridLines());
    stream.PutLong(kColumnCount);
    const int16_t fields[] = {m_firstField, TopListSet::kValue, kStoredRankField};
    for (size_t column = 0; column < kColumnCount; ++column) {
        stream.PutShort(fields[column]);
        stream.PutLong(m_shares[column]);
    }
    stream.PutString(m_chosenSymbol);
    stream.PutLong(IsCursorLatest());
}

bool CHotListView::LoadState(StreamData& stream) {
    const StreamBlock block(stream);
    if (stream.GetShort() < kStateVersion) return bool(block);
    const std::string name = stream.GetString();
    LOGFONT font;
    stream.GetChar(reinterpret_cast<char*>(&font), sizeof font);
    GridColors colors = Colors();
    for (const auto color : kStoredColors) colors.*color = stream.GetDWord(colors.*color);
    FollowDesktop(colors, kStoredColors);
    const bool grid = stream.GetLong() != 0;
    std::array<int16_t, kColumnCount> fields{};
    std::array<int, kColumnCount> shares = m_shares;
    for (size_t column = 0, count = size_t(std::clamp<int>(stream.GetLong(), 0, kColumnCount)); column < count; ++column) {
        fields[column] = stream.GetShort();
        shares[column] = std::clamp(stream.GetLong(), 0, kWholeWidth);
    }
    const std::string chosen = stream.BytesLeft() ? stream.GetString() : ""; // none in files of earlier versions
    const bool isLatest = !stream.BytesLeft() || stream.GetLong() != 0;
    if (stream.IsCut()) return false;

    m_firstField = fields[kSymbolColumn] == TopListSet::kTitle ? TopListSet::kTitle : TopListSet::kSymbol;
    if (shares[kSymbolColumn] > 0 && shares[kValueColumn] > 0 && shares[kSymbolColumn] + shares[kValueColumn] < kWholeWidth)
        m_shares = shares;
    SetGridFont(font);
    SetColors(colors);
    SetGridLines(grid);
    LayOutColumns();
    LoadHotList(name, chosen);
    if (!chosen.empty() && !isLatest) DoubtCursor(Doubt::OtherSymbol);
    return true;
}
