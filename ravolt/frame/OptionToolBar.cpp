#include "ravolt/frame/OptionToolBar.h"

#include "platform/ui/include/MDIFrameWnd.h"
#include "ravolt/base/BeginsSymbol.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/options/OptionCommands.h"
#include "ravolt/options/OptionView.h"

constexpr int kPickerWidth = 156, kBoxHeight = 200;
constexpr int kBoxWidths[] = {112, 146, 84, 100, 98};

static EOptionView* TopMontage() { return dynamic_cast<EOptionView*>(Frame().GetTopView()); }

COptionToolBar::COptionToolBar() {
    BindMessage(WM_FETCH_OPTION_SETTINGS, [this](WPARAM, LPARAM) {
        ComeAndGo();
        FetchSettings();
        return 1;
    });
}

bool COptionToolBar::Make(CWnd& frame) {
    constexpr ToolButton kButtons[] = {{ID_NEW_OPTION_MONTAGE, "option-montage"}};
    if (!CFlatToolBar::Make(frame, kOptionToolBarId, "Options", kButtons, false)) return false;
    EnableDocking(CBRS_ALIGN_TOP | CBRS_ALIGN_BOTTOM);
    Host(m_picker, kExpirationPickerId, kPickerWidth);
    m_picker.InsertItems();
    const MontageSettings settings = MontageSettings::LastChosen();
    m_picker.SetData(settings.months);
    for (const MontageBox& row : MontageBoxes()) {
        const int width = kBoxWidths[m_boxes.size()];
        CComboBox& box = m_boxes.emplace_back();
        Host(box, row.control, width);
        for (const char* text : row.texts) box.AddString(text);
        box.SetCurSel(settings.*row.member);
    }
    FetchSettings();
    return true;
}

void COptionToolBar::Host(CComboBox& box, UINT id, int width) {
    constexpr int kGap = 4;
    box.Create(WS_VISIBLE | WS_TABSTOP | CBS_DROPDOWNLIST, {0, 0, width, kBoxHeight}, this, id);
    InsertButton(GetButtonCount(), {.iBitmap = kGap, .idCommand = id, .fsStyle = TBSTYLE_SEP}); // with an id it draws no line
    InsertButton(GetButtonCount(), {.fsStyle = TBSTYLE_SEP});
    HostControl(GetButtonCount() - 1, box, width);
}

void COptionToolBar::OnUpdateCmdUI(CFrameWnd* target, BOOL disableIfNoHandler) {
    CFlatToolBar::OnUpdateCmdUI(target, disableIfNoHandler);
    ComeAndGo();
    FetchSettings();
}

void COptionToolBar::SetHabit(Habit habit) {
    m_habit = habit;
    m_wasShown = GetStyle() & WS_VISIBLE;
    ComeAndGo();
}

// Whoever shows it without a montage, or hides it beside one, has it so from then on. Nobody tells the bar that it has been hidden.
COptionToolBar::Habit COptionToolBar::GetHabit() const {
    const bool shown = GetStyle() & WS_VISIBLE;
    if (shown == m_wasShown) return m_habit;
    return shown == m_hadMontage ? Habit::WithMontages : shown ? Habit::Always : Habit::Never;
}

void COptionToolBar::ComeAndGo() {
    const bool shown = GetStyle() & WS_VISIBLE;
    m_habit = GetHabit();
    m_hadMontage = std::ranges::any_of(Frame().ChildViews(), [](const CView* view) { return dynamic_cast<const EOptionView*>(view); });
    m_wasShown = m_habit == Habit::WithMontages ? m_hadMontage : m_habit == Habit::Always;
    if (shown != m_wasShown) Frame().GetFrameWindow()->ShowControlBar(this, m_wasShown);
}

// A list that is open is the user's.
void COptionToolBar::FetchSettings() {
    const EOptionView* view = TopMontage();
    const auto follows = [view](CComboBox& box) {
        if (box.IsWindowEnabled() != (view != nullptr)) box.EnableWindow(view != nullptr);
        return view && !box.GetDroppedState();
    };
    if (follows(m_picker)) m_picker.SetData(view->Settings().months);
    for (size_t i = 0; i < m_boxes.size(); ++i) {
        if (!follows(m_boxes[i])) continue;
        if (const int value = view->Settings().*MontageBoxes()[i].member; value != m_boxes[i].GetCurSel()) m_boxes[i].SetCurSel(value);
    }
}

BOOL COptionToolBar::OnCommandNotice(UINT id, int code, CWnd* control) {
    EOptionView* view = TopMontage();
    const bool chosen = code == (control == &m_picker ? CBN_CLOSEUP : CBN_SELCHANGE);
    if (control && view && code == CBN_CLOSEUP && GetFocus() == control) view->SetFocus(); // else a symbol typed next would choose here
    if (!control || !chosen || !view) return CFlatToolBar::OnCommandNotice(id, code, control);
    MontageSettings settings = view->Settings();
    if (control == &m_picker) settings.months = m_picker.GetData();
    for (size_t i = 0; i < m_boxes.size(); ++i)
        if (control == &m_boxes[i]) settings.*MontageBoxes()[i].member = m_boxes[i].GetCurSel();
    view->ChangeSettings(settings);
    if (GetFocus() == control) view->SetFocus(); // chosen without the list
    return TRUE;
}

// Tab, which leads here from the montage, goes through the boxes, and Escape back. What begins a symbol is the next one: a box would take
// its first letter for a choice, and leave the rest, which may be a stock, too.
BOOL COptionToolBar::PreTranslateMessage(MSG& message) {
    std::vector<CComboBox*> boxes{&m_picker};
    for (CComboBox& box : m_boxes) boxes.push_back(&box);
    const auto focus = std::ranges::find(boxes, GetFocus());
    if (focus == boxes.end() || !TopMontage()) return CFlatToolBar::PreTranslateMessage(message);
    if (message.message == WM_CHAR && BeginsSymbol(UINT(message.wParam))) {
        (*focus)->ShowDropDown(FALSE);
        Frame().ForwardKeyToToolbar(UINT(message.wParam));
        return TRUE;
    }
    const bool moves = message.message == WM_KEYDOWN && (message.wParam == VK_TAB || message.wParam == VK_ESCAPE);
    const bool closesList = message.wParam == VK_ESCAPE && (*focus)->GetDroppedState();
    if (!moves || closesList) return CFlatToolBar::PreTranslateMessage(message);

    const auto next = focus - boxes.begin() + (IsKeyPressed(VK_SHIFT) ? -1 : 1);
    if (message.wParam == VK_TAB && next >= 0 && next < std::ssize(boxes))
        boxes[size_t(next)]->SetFocus();
    else
        TopMontage()->SetFocus();
    return TRUE;
}
