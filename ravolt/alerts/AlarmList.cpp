#include "ravolt/alerts/AlarmList.h"

#include "platform/core/include/Clock.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Activity.h"
#include "platform/ui/include/CommonDialogs.h"
#include "platform/ui/include/MDIFrameWnd.h"
#include "platform/ui/include/Menu.h"
#include "ravolt/alerts/AlarmCommands.h"
#include "ravolt/alerts/AlarmPlace.h"
#include "ravolt/alerts/AlarmTree.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/LayoutFile.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/Profile.h"
#include "ravolt/base/ReadableColor.h"
#include "ravolt/base/StreamBlock.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/base/commands.h"

#include <bit>

namespace {

constexpr UINT kDialog = 197, kColorDialog = 1622, kTimerSave = 1;
constexpr int kFirstWidth = 380, kFirstHeight = 360;
using FontBytes = std::array<uint8_t, sizeof(LOGFONT)>;

std::string StatePath() { return PathJoin(GetUserFolder(), "AlertList.dat"); }

} // namespace

CDlgAlarmManager::CDlgAlarmManager(CAlarmManager& manager) : CDialog(kDialog, "Alerts", {}), m_manager(manager) {
    m_sizeable = m_hidden = true;
    m_place = NotCentered;
    m_helpContext = kAlertHelpTopic;
    OnNotify(kTree, NM_DBLCLK, &CDlgAlarmManager::OnDoubleClick);
    OnNotify(kTree, TVN_KEYDOWN, &CDlgAlarmManager::OnTreeKey);
    LoadState();
    m_manager.AddObserver(*this);
}

CDlgAlarmManager::~CDlgAlarmManager() {
    m_manager.RemoveObserver(*this);
    if (m_hWnd) DestroyWindow();
}

// ---- Its file

void CDlgAlarmManager::LoadState() {
    StreamData stream;
    if (!stream.Open(StatePath(), false)) return;
    const StreamBlock block(stream);
    m_reopen = stream.GetLong();
    m_placement.Read(stream);
    FontBytes font{};
    stream.GetByte(font.data(), std::min<uint32_t>(stream.GetDWord(sizeof font), sizeof font));
    if (font != FontBytes{}) m_logFont = SafeFont(std::bit_cast<LOGFONT>(font));
    m_colors.text = stream.GetDWord(kNoColor);
    m_colors.back = stream.GetDWord(kNoColor);
}

void CDlgAlarmManager::SaveState() {
    if (m_hWnd) m_placement.TakeFrom(*this);
    if (!m_placement.IsKnown()) return;
    StreamData stream;
    if (stream.Open(StatePath(), true)) {
        const auto font = std::bit_cast<FontBytes>(m_logFont);
        const StreamBlock block(stream);
        stream.PutLong(m_reopen);
        m_placement.Write(stream);
        stream.PutLong(int32_t(font.size()));
        stream.PutByte(font.data(), uint32_t(font.size()));
        stream.PutDWord(m_colors.text);
        stream.PutDWord(m_colors.back);
    }
    TellIfSettingUnsaved(stream.Commit());
}

// When it has come to rest, so that it reopens there however the program ends.
void CDlgAlarmManager::SaveStateSoon() {
    constexpr UINT kRestMs = 1000;
    if (!m_hWnd) return;
    SetTimer(kTimerSave, kRestMs, [this] {
        KillTimer(kTimerSave);
        SaveState();
    });
}

// ---- Its window

void CDlgAlarmManager::Open(bool keepWhole) {
    m_returnsKeys = true; // he may only look something up for the alert that he is writing
    Show(keepWhole);
    SetForegroundWindow();
    if (!m_tree) return;
    m_tree->ComeByKey();
    m_tree->SetFocus(); // or the next key, such as Alt+F4, would mean the frame
}

void CDlgAlarmManager::Show(bool keepWhole) {
    const bool opens = !m_hWnd;
    if (!opens && !keepWhole) return;
    const CWnd* focus = GetFocus();
    const HWND focusBefore = focus ? focus->m_hWnd : 0;
    if (opens && !Create(Frame().GetFrameWindow())) return;
    if (!opens) m_placement.TakeFrom(*this);
    if (!m_placement.IsKnown()) {
        SetWindowPos(nullptr, 0, 0, kFirstWidth, kFirstHeight, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
        CenterWindow();
    }
    m_placement.ApplyTo(*this);
    m_tree->MoveWindow(GetClientRect());
    ShowWindow(SW_SHOWNA);
    LeaveListInSight(*this);
    if (CWnd* window = FromWindowHandle(focusBefore)) window->SetFocus();
    m_reopen = true;
    SaveStateSoon();
}

BOOL CDlgAlarmManager::OnInitDialog() {
    CDialog::OnInitDialog();
    m_tree = std::make_unique<AlarmTree>(m_manager);
    m_tree->Create(WS_VISIBLE | WS_TABSTOP | TVS_HASBUTTONS | TVS_HASLINES | TVS_LINESATROOT | TVS_SHOWSELALWAYS, {}, this, kTree);
    ApplyLook();
    m_tree->Fill();
    OnAlarmsSaved(false);
    return TRUE;
}

static uint64_t s_closeTime = 0;

bool HasJustClosedAlarmList() { return s_closeTime && KeysBegan() <= s_closeTime; }

void CDlgAlarmManager::OnCancel() {
    s_closeTime = TickCount64();
    if (!IsProgramClosing()) m_reopen = false;
    SaveState();
    EndDialog(IDCANCEL);
}

void CDlgAlarmManager::OnDestroy() {
    m_tree.reset();
    CDialog::OnDestroy();
}

void CDlgAlarmManager::OnSize(UINT kind, int cx, int cy) {
    CDialog::OnSize(kind, cx, cy);
    if (m_tree) m_tree->MoveWindow(GetClientRect());
    SaveStateSoon();
}

void CDlgAlarmManager::OnMove(int x, int y) {
    CDialog::OnMove(x, y);
    SaveStateSoon();
}

void CDlgAlarmManager::OnDisplayChange(UINT, int, int) { m_placement.ApplyTo(*this); }

void CDlgAlarmManager::OnAlarmsSaved(bool) {
    if (m_hWnd) SetWindowText(m_manager.HasFailedToSave() ? "Alerts *" : "Alerts");
}

void CDlgAlarmManager::ApplyLook() {
    if (!m_tree) return;
    auto font = std::make_unique<CFont>(m_logFont);
    m_tree->SetFont(font.get());
    m_font = std::move(font);
    const bool mustFit = m_colors.text == kNoColor && m_colors.back != kNoColor;
    m_tree->SetTextColor(mustFit ? ReadableOn(m_colors.back, GetSysColor(COLOR_WINDOWTEXT), kTextContrast) : m_colors.text);
    m_tree->SetBkColor(m_colors.back);
}

// ---- Commands

AlarmId CDlgAlarmManager::SelectedAlarm() const { return m_tree->AlarmOf(m_tree->GetSelectedItem()); }

UINT CDlgAlarmManager::MenuFor(HTREEITEM item) const {
    const CAlarm* alarm = m_manager.Find(m_tree->AlarmOf(item));
    if (!alarm) return m_tree->IsSymbol(item) ? kAlertSymbolMenu : kAlertListMenu;
    return alarm->IsPending() ? kPendingAlertMenu : kTriggeredAlertMenu;
}

// Alerts fire and move while the menu is open, so its command goes by their numbers.
void CDlgAlarmManager::OnContextMenu(CWnd*, CPoint screen) {
    AlarmTree& tree = *m_tree;
    HTREEITEM item = tree.GetSelectedItem();
    if (CRect place; screen == CPoint(-1, -1)) { // by the keyboard
        tree.GetItemRect(item, place, TRUE);
        tree.ClientToScreen(screen = {place.left, place.bottom});
    } else {
        CPoint point = screen;
        tree.ScreenToClient(point);
        item = tree.Press(point);
        if (tree.GetParentItem(item)) tree.SelectItem(item);
    }
    const std::vector<AlarmId> ids = tree.AlarmsUnder(item);
    CMenu bar;
    if (!bar.LoadMenu(MenuFor(item))) return;
    CMenu& menu = *bar.GetSubMenu(0);
    if (const CAlarm* alarm = m_manager.Find(tree.AlarmOf(item)); alarm && alarm->m_isOver)
        for (const UINT id : {ID_ALERT_TRIGGER, ID_ALERT_REARM}) menu.EnableMenuItem(id, MF_GRAYED);
    const HWND self = m_hWnd;
    const auto command = UINT(menu.TrackPopupMenu(TPM_RIGHTBUTTON | TPM_RETURNCMD, screen.x, screen.y, this));
    if (IsWindow(self)) Run(command, ids);
}

// The chosen one may fire just before the key that was meant for a pending one.
bool CDlgAlarmManager::MayDelete(const std::vector<AlarmId>& ids, bool byKey) {
    std::string question;
    const auto unseen = std::ranges::count_if(ids, [this](AlarmId id) { return IsUnseen(m_manager, id); });
    if (ids.size() > 1)
        question = Format("Delete the %zu alerts on %s?", ids.size(), GetSymbolWithoutPrefix(m_manager.SymbolOf(ids.front())->m_strExpr))
                   + (unseen ? Format("\n\n%td of them you haven't seen yet.", unseen) : "");
    else if (!ids.empty() && (unseen || m_tree->IsInDoubt() || (byKey && m_tree->HasTurnedElsewhere()))) {
        const HTREEITEM item = m_tree->ItemOf(ids.front());
        question = Format("Delete this alert?%s\n%s, %s", unseen ? " It has fired, and you haven't seen it yet." : "",
                          m_tree->GetItemText(m_tree->GetParentItem(item)), m_tree->GetItemText(item));
    }
    return question.empty() || MessageBox(question, "", MB_YESNO | MB_DEFBUTTON2 | MB_ICONQUESTION) == IDYES;
}

// One that fires while the question stands is still to be seen.
void CDlgAlarmManager::Delete(std::vector<AlarmId> ids, bool byKey) {
    const auto hasFired = [this](AlarmId id) {
        const CAlarm* alarm = m_manager.Find(id);
        return alarm && !alarm->IsPending();
    };
    const auto pending = std::ranges::partition(ids, hasFired).begin();
    if (!MayDelete(ids, byKey)) return;
    if (byKey) m_tree->NoteTouch(); // the next ones go without a question
    ids.erase(std::remove_if(pending, ids.end(), hasFired), ids.end());
    m_manager.DeleteAlarms(ids);
}

void CDlgAlarmManager::Run(UINT command, const std::vector<AlarmId>& ids) {
    const CAlarm* alarm = ids.empty() ? nullptr : m_manager.Find(ids.front());
    switch (command) {
    case ID_ALERT_FONT: return ChooseFont();
    case ID_ALERT_COLORS: return ChooseColors();
    case ID_ALERT_DELETE: return Delete(ids, false);
    }
    if (!alarm) return;
    if (command == ID_ALERT_DISPLAY) return ShowAlarm(alarm->m_id, kOpenAlertDialog);
    m_tree->GoOnBeside(alarm->m_id);
    if (command == ID_ALERT_TRIGGER) m_manager.Trigger(alarm->m_id);
    if (command == ID_ALERT_REARM) m_manager.Rearm(*alarm);
    m_tree->GoOnBeside(0); // one without a value yet fires later by itself
    if (command == ID_ALERT_REARM) CloseFiredDialog(ids.front());
}

// A double click, as Enter. Its dialog opens after the tree has finished with the click: the item may be gone when the dialog ends.
void CDlgAlarmManager::OnDoubleClick(NMHDR&, LRESULT& result) {
    result = TRUE;
    ShowSelected();
}

// Nothing new opens over a question.
void CDlgAlarmManager::OnOK() {
    if (CWnd* main = Frame().GetFrameWindow(); !main->IsWindowEnabled())
        main->SetForegroundWindow(); // it comes in its place
    else if (!m_tree->HasJustTyped())
        ShowSelected();
}

void CDlgAlarmManager::ShowSelected() {
    PostFunction([id = SelectedAlarm()] { ShowAlarm(id, Prefs().m_alertState[kAlertOpenActions]); });
}

void CDlgAlarmManager::OnTreeKey(NMHDR& notice, LRESULT& result) {
    const auto& stroke = static_cast<NMKEYDOWN&>(notice);
    result = stroke.wVKey == VK_DELETE;
    if (!result || stroke.flags & KF_REPEAT) return;
    if (!m_tree->IsInSight(m_tree->GetSelectedItem())) return void(m_tree->EnsureVisible(m_tree->GetSelectedItem())); // he looks first
    Delete(m_tree->AlarmsUnder(m_tree->GetSelectedItem()), true);
}

void CDlgAlarmManager::ChooseFont() {
    LOGFONT font = m_logFont;
    if (CFontDialog(font, FALSE, this).DoModal() != IDOK) return;
    m_logFont = font;
    ApplyLook();
    SaveState();
}

void CDlgAlarmManager::ChooseColors() {
    using namespace dlg;
    static const DlgRow kRows[] = {Group(""),
                                   Colour(1107, "Text:", &Colors::text).Auto(),
                                   Colour(1108, "Background", &Colors::back).Auto(),
                                   Buttons(),
                                   Push(IDOK, "OK"),
                                   Push(IDCANCEL, "Cancel")};
    Colors colors = m_colors;
    if (CDialog(kColorDialog, "Colors", kRows, &colors, this).DoModal() != IDOK) return;
    m_colors = colors;
    ApplyLook();
    SaveState();
}
