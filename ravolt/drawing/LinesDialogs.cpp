#include "ravolt/drawing/LinesDialogs.h"

#include "ECommon/EPrice.h"
#include "client/include/ArkwellClient.h"
#include "client/include/SnapshotSet.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Activity.h"
#include "ravolt/base/menus.h"
#include "ravolt/panes/DataPane.h"

using namespace dlg;
using namespace menu;

// ---- Lines Properties

enum PropertiesControl : UINT {
    kUseColor = 2604,
    kColor = 1033,
    kUseWidth = 2448,
    kWidth = 1036,
    kWidthSpin = 1041,
    kUseStyle = 2451,
    kStyle = 2381
};

using Values = CDlgLinesProperties::Values;
static const DlgRow kPropertiesRows[] = {
    Check(kUseColor, "Use color", &Values::useColor),
    Colour(kColor, "Color:", &Values::color).If(kUseColor),
    Check(kUseWidth, "Use thickness", &Values::useWidth),
    Number(kWidth, "Thickness:", &Values::width, 1, 99).Spin(kWidthSpin).If(kUseWidth).Carried(),
    Check(kUseStyle, "Use style", &Values::useStyle),
    PenStyle(kStyle, "Style:", &Values::style),
    Buttons(),
    Push(IDOK, "OK"),
    Push(IDCANCEL, "Cancel"),
};

CDlgLinesProperties::CDlgLinesProperties() : CDialog(1781, "Lines Properties", kPropertiesRows, &m_values) {}

BOOL CDlgLinesProperties::OnInitDialog() {
    const BOOL result = CDialog::OnInitDialog();
    EnableStyle();
    return result;
}

BOOL CDlgLinesProperties::OnCommandNotice(UINT id, int code, CWnd* control) {
    if (id == kUseWidth || id == kWidth || id == kUseStyle) EnableStyle();
    return CDialog::OnCommandNotice(id, code, control);
}

// Only thin pens have a style.
void CDlgLinesProperties::EnableStyle() {
    CWnd *use = GetDlgItem(kUseStyle), *styles = GetDlgItem(kStyle);
    if (!use || !styles) return;
    use->EnableWindow(!IsDlgButtonChecked(kUseWidth) || GetDlgItemInt(kWidth) <= 1);
    styles->EnableWindow(use->IsWindowEnabled() && IsDlgButtonChecked(kUseStyle));
}

void CDlgLinesProperties::ApplyTo(CLineGroup& group) const {
    const auto given = [](bool use, auto value) { return use ? std::optional(value) : std::nullopt; };
    const bool thin = !m_values.useWidth || m_values.width == 1;
    group.ApplyProperties(given(m_values.useWidth, m_values.width), given(m_values.useColor, m_values.color),
                          given(m_values.useStyle && thin, m_values.style));
}

void FormatLineMenu(CMenu& menu, const std::string& symbol, const CLine& line) {
    const auto fill = [&](UINT id, auto... texts) {
        menu.ModifyMenu(id, MF_BYCOMMAND, id, Format(menu.GetMenuString(id).c_str(), texts...));
    };
    fill(ID_LINES_OF_SYMBOL, symbol);
    fill(ID_LINES_OF_TYPE, line.GetToolName());
    fill(ID_LINES_OF_SYMBOL_AND_TYPE, symbol, line.GetToolName());
}

// ---- Lines

enum LinesControl : UINT { kChartMode = 2607, kWorkspaceMode = 1063, kTree = 1231, kRemove = 1105 };
enum LinesCommand : UINT { kRemoveGroup = 32978, kRemoveChart = 33548 };
enum LinesMenu : UINT { kGroupMenu = 552, kLineItemMenu = 597, kChartMenu = 1783 };

static const ContextMenu s_chartMenu(kChartMenu, {Popup(""), Item(kRemoveChart, "&Remove All Lines From Chart"), End()});
static const ContextMenu s_groupMenu(kGroupMenu, {Popup(""), Item(kRemoveGroup, "&Remove Line Group"), End()});
static const ContextMenu s_lineMenu(kLineItemMenu,
                                    {Popup(""), Cmd(ID_HIT_LINE_REMOVE), Sep(), Cmd(ID_HIT_LINE_PREFERENCES), Sep(),
                                     Cmd(ID_LINES_OF_SYMBOL), Cmd(ID_LINES_OF_TYPE), Cmd(ID_LINES_OF_SYMBOL_AND_TYPE), End()});

// How the prices of a symbol are written. Its quote knows, and may have to be asked first.
class CDlgLines::Notation : private ISSSetSink {
public:
    Notation(const std::string& symbol, std::function<void()> changed)
        : m_set(pArkwellClient ? pArkwellClient->CreateSnapshotSet(symbol.c_str()) : nullptr), m_changed(std::move(changed)) {
        if (!m_set) return;
        m_set->Init();
        m_priceType = m_set->GetPriceType(Snap::Last);
        m_set->SetSink(this);
    }
    ~Notation() override {
        if (m_set) pArkwellClient->DeleteSnapshotSet(m_set);
    }
    uint8_t PriceType() const { return m_priceType; } // kPriceUndefined until the quote has come

private:
    void OnUpdate(SnapshotSet*, uint8_t, const uint8_t*) override {
        const uint8_t known = std::exchange(m_priceType, m_set->GetPriceType(Snap::Last));
        if (m_priceType != known) m_changed();
    }

    SnapshotSet* const m_set;
    const std::function<void()> m_changed;
    uint8_t m_priceType = kPriceUndefined;
};

CDlgLines::CDlgLines() : CDialog(273, "Lines", {}) {
    static const DlgRow rows[] = {
        Radio({}, {{kChartMode, "&Chart"}, {kWorkspaceMode, "&Workspace"}}),
        Tree(kTree).Size(720, 320).Focus(),
        Buttons(),
        Push(kPreferences, "Preferences..."),
        Push(kRemove, "Remove"),
        Push(IDOK, "OK"),
        Push(IDCANCEL, "Cancel"),
    };
    SetRows(rows, nullptr);
    m_sizeable = true;
    for (const UINT id : {kChartMode, kWorkspaceMode}) OnCommand(id, &CDlgLines::RebuildTree);
    for (const UINT id : {UINT(kRemove), UINT(kRemoveGroup), UINT(kRemoveChart), UINT(ID_HIT_LINE_REMOVE)})
        OnCommand(id, &CDlgLines::OnRemove);
    OnCommand(kPreferences, &CDlgLines::OnEditLines);
    for (const UINT id : {ID_HIT_LINE_PREFERENCES, ID_HIT_PREFERENCES, ID_LINES_OF_TYPE, ID_LINES_OF_SYMBOL_AND_TYPE})
        OnCommand(id, &CDlgLines::OnEditLines);
    OnCommand(ID_LINES_OF_SYMBOL, &CDlgLines::OnEditGroups);
    OnNotify(kTree, NM_RCLICK, &CDlgLines::OnTreeMenu);
    OnNotify(kTree, NM_DBLCLK, &CDlgLines::OnTreeDoubleClick);
    OnNotify(kTree, TVN_KEYDOWN, &CDlgLines::OnTreeKey);
}

CDlgLines::~CDlgLines() = default;

void CDlgLines::AddChart(const std::string& title, CDataPane& pane) {
    const CLineGroup* shown = pane.Lines().GetCurrentGroup();
    Chart& chart =
        m_charts.emplace_back(Chart{title, pane.Lines().Watch(), &pane, shown ? shown->m_strSymbol : "", pane.GetVScale()->GetPriceType()});
    for (const auto& group : pane.Lines().GetLineGroups())
        if (!group->m_Lines.empty()) chart.groups.push_back(group->Clone());
}

BOOL CDlgLines::OnInitDialog() {
    const BOOL result = CDialog::OnInitDialog();
    m_tree = static_cast<CTreeCtrl*>(GetDlgItem(kTree));
    CheckDlgButton(kChartMode, 1);
    RebuildTree();
    return result;
}

void CDlgLines::OnOK() {
    m_notations.clear(); // they would write to drawings that have gone
    for (Chart& chart : m_charts)
        if (const auto lines = chart.lines.lock(); lines && chart.changed) lines->ReplaceLineGroups(std::move(chart.groups));
    EndDialog(IDOK);
}

HTREEITEM CDlgLines::Insert(Item item, const std::string& text, HTREEITEM parent) {
    item.handle = m_tree->InsertItem(text, parent);
    m_tree->SetItemData(item.handle, m_items.size());
    return m_items.emplace_back(item).handle;
}

uint8_t CDlgLines::PriceTypeOf(const Chart& chart, const CLineGroup& group) {
    auto& notation = m_notations[group.m_strSymbol];
    if (!notation) notation = std::make_unique<Notation>(group.m_strSymbol, [this] { ShowDescriptions(); });
    if (notation->PriceType() != kPriceUndefined) return notation->PriceType();
    return group.m_strSymbol == chart.shownSymbol ? chart.priceType : uint8_t(kPriceDecimal4); // a formula has no quote
}

void CDlgLines::ShowDescriptions() {
    for (const Item& each : m_items)
        if (each.line) m_tree->SetItemText(each.handle, each.line->GetDescription(PriceTypeOf(*each.chart, *each.group)));
}

void CDlgLines::RebuildTree() {
    m_workspace = IsDlgButtonChecked(kWorkspaceMode);
    m_tree->DeleteAllItems();
    m_items.clear();
    for (Chart& chart : m_charts) {
        const HTREEITEM root = m_workspace && !chart.groups.empty() ? Insert({&chart}, chart.title, nullptr) : nullptr;
        for (const auto& group : chart.groups) {
            const HTREEITEM parent = Insert({&chart, group.get()}, group->m_strSymbol, root);
            const uint8_t priceType = PriceTypeOf(chart, *group);
            for (const auto& line : group->m_Lines) Insert({&chart, group.get(), line.get()}, line->GetDescription(priceType), parent);
        }
        if (!m_workspace) break;
    }
    for (const Item& item : m_items) // last, as lines that go under an open item are placed one by one
        if (!item.line) m_tree->Expand(item.handle, TVE_EXPAND);
}

CDlgLines::Item CDlgLines::SelectedItem() const {
    const HTREEITEM selected = m_tree->GetSelectedItem();
    return selected ? m_items[m_tree->GetItemData(selected)] : Item();
}

void CDlgLines::ForGroupsInView(const std::function<bool(CLineGroup&)>& change) {
    for (Chart& chart : m_charts) {
        for (const auto& group : chart.groups) chart.changed |= change(*group);
        if (!m_workspace) break;
    }
}

// The item under the mouse is selected, so that menus, buttons and keys all mean the same one.
void CDlgLines::OnTreeMenu(NMHDR&, LRESULT& taken) {
    taken = TRUE;
    const CPoint screen = GetCursorPos();
    CPoint point = screen;
    m_tree->ScreenToClient(point);
    const HTREEITEM hit = m_tree->HitTest(point);
    if (!hit) return;
    m_tree->SelectItem(hit);
    const Item item = SelectedItem();
    CMenu menu;
    if (!menu.LoadMenu(item.line ? kLineItemMenu : item.group ? kGroupMenu : kChartMenu)) return;
    if (item.line) FormatLineMenu(*menu.GetSubMenu(0), item.group->m_strSymbol, *item.line);
    menu.GetSubMenu(0)->TrackPopupMenu(TPM_RIGHTBUTTON, screen.x, screen.y, this);
}

void CDlgLines::OnTreeKey(NMHDR& notice, LRESULT& taken) {
    constexpr uint64_t kHabit = 1000; // ms; until then a second Delete is one too many, and doesn't mean the next line
    taken = static_cast<NMKEYDOWN&>(notice).wVKey == VK_DELETE;
    if (taken && TickCount64() >= m_removed + kHabit) PostMessage(WM_COMMAND, kRemove);
}

BOOL CDlgLines::PreTranslateMessage(MSG& message) {
    if (message.message != WM_SYSKEYDOWN || message.wParam != VK_RETURN) return CDialog::PreTranslateMessage(message);
    PostMessage(WM_COMMAND, ID_HIT_PREFERENCES);
    return TRUE;
}

void CDlgLines::OnRemove() {
    const Item item = SelectedItem();
    GotoDlgCtrl(m_tree);                                               // Enter is OK there, and doesn't remove the next one
    if (!item.chart || (IsHandOnMouse() && IsClickRepeated())) return; // a double click on the button means one line, too
    for (Item& each : m_items)
        if (each.chart == item.chart && (!item.group || each.group == item.group) && (!item.line || each.line == item.line)) each = {};
    m_tree->DeleteItem(item.handle);
    m_removed = TickCount64();
    if (const Item next = SelectedItem(); !next.line || next.group != item.group)
        m_tree->SelectItem(nullptr); // nor a hasty Delete all of another
    if (item.line)
        item.group->Delete(item.line);
    else
        std::erase_if(item.chart->groups, [&](const auto& group) { return !item.group || group.get() == item.group; });
    item.chart->changed = true;
}

void CDlgLines::OnEditLines(UINT command) {
    const Item item = SelectedItem();
    if (!item.line) return;
    const bool several = command == ID_LINES_OF_TYPE || command == ID_LINES_OF_SYMBOL_AND_TYPE;
    const std::unique_ptr<CLine> before = item.line->Clone(), edited = item.line->Clone();
    const int answer = edited->EditProperties(item.chart->lines.expired() ? nullptr : item.chart->pane, several);
    GotoDlgCtrl(GetDlgItem(kTree)); // as behind Remove
    if (answer == kRemoveLine) OnRemove();
    if (answer != IDOK) return;
    ForGroupsInView([&](CLineGroup& group) {
        if (command != ID_LINES_OF_TYPE && CompareNoCase(group.m_strSymbol, item.group->m_strSymbol) != 0) return false;
        bool changed = false;
        for (CLine* line : group.GetLinesOfSameType(before.get()))
            if (several || line == item.line) {
                line->ApplyProperties(*edited, line == item.line);
                changed = true;
            }
        return changed;
    });
    if (edited->GetToolType() != before->GetToolType()) ShowDescriptions();
}

void CDlgLines::OnEditGroups() {
    const Item item = SelectedItem();
    CDlgLinesProperties dialog;
    if (!item.group || dialog.DoModal() != IDOK) return;
    ForGroupsInView([&](CLineGroup& group) {
        const bool meant = CompareNoCase(group.m_strSymbol, item.group->m_strSymbol) == 0;
        if (meant) dialog.ApplyTo(group);
        return meant;
    });
}
