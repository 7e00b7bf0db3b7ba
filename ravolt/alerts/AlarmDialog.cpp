#include "ravolt/alerts/AlarmDialog.h"

#include "platform/core/include/Characters.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Sounds.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Activity.h"
#include "platform/ui/include/Button.h"
#include "platform/ui/include/ClickBehind.h"
#include "platform/ui/include/Edit.h"
#include "platform/ui/include/ListBox.h"
#include "platform/ui/include/MDIFrameWnd.h"
#include "platform/ui/include/Notice.h"
#include "platform/ui/include/Pictures.h"
#include "ravolt/alerts/AlarmCheck.h"
#include "ravolt/alerts/AlarmCommands.h"
#include "ravolt/alerts/AlarmQuote.h"
#include "ravolt/alerts/AlarmSound.h"
#include "ravolt/alerts/StoredPlacement.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/Profile.h"
#include "ravolt/base/StreamBlock.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/quotes/FieldCatalogue.h"
#include "ravolt/quotes/LastDay.h"
#include "ravolt/quotes/SplitSince.h"

namespace {

constexpr int kTitleBar = 32; // at most
constexpr UINT kDialog = 596, kDayTimer = 1, kDayTimerMs = 1000, kAsideTimer = 2;

StoredPlacement s_placement;
std::vector<HWND> s_beside; // the dialogs that block nothing
bool s_expanded = false;

std::string StatePath() { return PathJoin(GetUserFolder(), "AlertDialog.dat"); }

std::vector<std::string> FieldNames() {
    std::vector<std::string> names;
    for (const QuoteField* field : QuoteFields())
        if (field->AllowsAlerts() && IsQuoteFieldAvailable(field->id)) names.push_back(field->name);
    return names;
}

std::string Caption(CDlgAlarmManual::Mode mode, const std::string& symbol) {
    return (mode == CDlgAlarmManual::kTriggered ? "Triggered Alert on " : "Untriggered Alert on ") + symbol;
}

// Not with its contract, but with a split: since then the name means another option.
bool EndedWithSplit(const std::string& symbol, const CAlarm& alarm) {
    ETime lastDay;
    lastDay.SetYMDFromNumber(alarm.m_lastDay);
    return !SplitSince(symbol, lastDay, alarm.m_countedOn).optionOf.empty();
}

std::span<DlgRow> FoldedRows(std::vector<DlgRow>& rows) {
    return {std::ranges::find(rows, CDlgAlarmManual::kWorkspaceGroup, &DlgRow::id),
            std::ranges::find(rows, DlgRow::kButtons, &DlgRow::kind)};
}

bool IsNear(CPoint a, CPoint b) { return std::abs(a.x - b.x) < kTitleBar && std::abs(a.y - b.y) < kTitleBar; }

bool IsText(const CWnd* control) { return dynamic_cast<const CEdit*>(control) && (control->GetStyle() & ES_READONLY); }

bool IsBox(const CWnd* control) {
    return (dynamic_cast<const CEdit*>(control) && !IsText(control)) || dynamic_cast<const CComboBox*>(control);
}

bool IsPush(const CWnd* control) { return dynamic_cast<const CButton*>(control) && (control->GetStyle() & BS_TYPEMASK) != BS_GROUPBOX; }

// From the first window's corner to one that none has, so that one sees at least how many there are.
CPoint StepDown(CSize size, const CRect& screen, const std::vector<CRect>& taken) {
    const CPoint top = screen.TopLeft() + CSize(0, kTitleBar); // the desktop draws it above the rectangle
    const CSize room{std::max(screen.right - top.x - size.cx, 1), std::max(screen.bottom - top.y - size.cy, 1)};
    const CPoint start = taken.front().TopLeft() - top;
    CPoint corner = taken.front().TopLeft();
    const auto isTaken = [&](const CRect& other) { return IsNear(other.TopLeft(), corner); };
    for (int down = kTitleBar; down <= int(taken.size()) * kTitleBar && std::ranges::any_of(taken, isTaken); down += kTitleBar)
        corner = top + CSize((start.x + down) % room.cx, (start.y + down) % room.cy);
    return corner;
}

} // namespace

bool IsRoomForFired() {
    constexpr int kMany = 5;
    if (s_beside.empty()) return true;
    const CRect place = CWnd::FromWindowHandle(s_beside.front())->GetWindowRect();
    const CWnd* active = CWnd::GetActiveWindow(); // such as the alert list
    const bool isOneMore = active && active != Frame().GetFrameWindow() && std::ranges::find(s_beside, active->m_hWnd) == s_beside.end();
    return int(s_beside.size()) + isOneMore < std::clamp(GetMonitorRect(place.CenterPoint()).Width() / place.Width(), 1, kMany);
}

void LoadAlertDialogState() {
    s_placement = {};
    s_expanded = Prefs().m_bAlarmDialogExpansion;
    StreamData stream;
    if (!stream.Open(StatePath(), false)) return;
    const StreamBlock block(stream);
    s_placement.Read(stream);
    s_expanded = stream.GetLong(s_expanded);
}

void SaveAlertDialogState() {
    if (!s_placement.IsKnown()) return;
    SaveStream(StatePath(), "The place of the alert dialog", [](StreamData& stream) {
        const StreamBlock block(stream);
        s_placement.Write(stream);
        stream.PutLong(s_expanded);
    });
}

CDlgAlarmManual::CDlgAlarmManual(Mode mode, const std::string& symbol, const CAlarm& alarm, const std::string& target, CWnd* parent)
    : CDialog(kDialog, Caption(mode, symbol), {}, nullptr, parent), m_mode(mode), m_symbol(symbol),
      m_alarm(alarm), m_values{.symbol = symbol,
                               .field = alarm.GetFieldName(),
                               .target = target,
                               .comment = alarm.m_strComment,
                               .sound = alarm.m_strSound,
                               .memo = alarm.m_strEmailMemo,
                               .workspace = alarm.m_strWorkspace,
                               .triggerField = alarm.GetFieldName(),
                               .triggerValue = alarm.TriggerValueText(),
                               .triggerTime = alarm.TriggerTimeText(),
                               .direction = alarm.m_nCondition == kAtOrBelow,
                               .showDialog = alarm.Delivers(ALARM_EVENT_DIALOG),
                               .playSound = alarm.Delivers(ALARM_EVENT_SOUND),
                               .sendEmail = alarm.Delivers(ALARM_EVENT_EMAIL)},
      m_expanded(s_expanded), m_rows(MakeRows()) {
    SetRows(m_rows, &m_values);
    m_helpContext = kAlertHelpTopic;
    if (s_placement.IsKnown()) m_place = NotCentered;

    const auto bind = [this](UINT id, auto action) { BindCommand(id, id, CN_COMMAND, [action](UINT) { return action(), TRUE; }); };
    // The click that gives it the keys means all of the old target, as Tab does. Its own work comes first. What was typed before the
    // desktop had brought the dialog to the front is no old one.
    BindCommand(kTarget, kTarget, EN_SETFOCUS, [this](UINT) {
        PostFunction([self = m_hWnd] {
            if (const auto* dialog = dynamic_cast<CDlgAlarmManual*>(CWnd::FromWindowHandle(self)))
                if (auto* target = dynamic_cast<CEdit*>(dialog->GetDlgItem(kTarget));
                    target && CWnd::GetFocus() == target && target->GetWindowText() == dialog->m_atOpening.target)
                    target->SetSel(0, -1);
        });
        return TRUE;
    });
    bind(kShowSymbol, [this] {
        Frame().ShowExpressionInToolbar(m_symbol, {.apply = true});
        if (m_blocksOwner)
            ReturnToBox();
        else
            Frame().GetFrameWindow()->SetActiveWindow(); // he goes on in the chart; what he has written here stays
    });
    bind(kTest, [this] {
        TryAlertSound(GetDlgItemText(kSoundFile));
        ReturnToBox();
    });
    bind(kSendEmail, [this] { GetDlgItem(kEmailMemo)->EnableWindow(IsDlgButtonChecked(kSendEmail)); });
    OnCommand(kShowDialog, &CDlgAlarmManual::OnDeliveryClicked);
    OnCommand(kPlaySound, &CDlgAlarmManual::OnDeliveryClicked);
    OnCommand(kMoreLess, &CDlgAlarmManual::OnMoreLess);
    OnCommand(kBrowse, &CDlgAlarmManual::OnBrowse);
    OnCommand(kRecord, &CDlgAlarmManual::OnRecord);
    OnCommand(kGoThere, &CDlgAlarmManual::OnGoThere);
    OnCommand(IDREARM, &CDlgAlarmManual::OnRearm);
}

CDlgAlarmManual::~CDlgAlarmManual() = default;

const char* CDlgAlarmManual::MoreOrLess() const { return m_expanded ? "<< Less" : ">> More"; }

std::vector<DlgRow> CDlgAlarmManual::MakeRows() const {
    using namespace dlg;
    using V = Values;
    // clang-format off
    std::vector<DlgRow> rows;
    if (m_mode == kTriggered) rows = {
        Group("Trigger", kTriggerGroup),
            Label(kHeadline, Headline()),
            Text(kTriggerField, "Field:", &V::triggerField).ReadOnly(),
            Text(kTriggerValue, "Value:", &V::triggerValue).ReadOnly(),
            Text(kTriggerTime, "Time:", &V::triggerTime).ReadOnly()};
    DlgRow symbol = Text(kSymbol, "Symbol:", &V::symbol).Size(304);
    symbol.readOnly = m_mode != kNew;
    rows.insert(rows.end(), {
        Group("Alert"),
            symbol,
            Choice(kField, "Field:", &V::field, FieldNames()),
            Choice(kDirection, "Direction:", &V::direction, {"At or Above ( >= )", "At or Below ( <= )"}),
            Text(kTarget, "Target:", &V::target),
            Text(kComment, "Comment:", &V::comment),
        Group("Workspace", kWorkspaceGroup),
            Text(kWorkspace, "", &V::workspace).ReadOnly(), Push(kGoThere, "Go There"),
        Column(), Group("Dialog and Sound", kSoundGroup),
            Check(kShowDialog, "Show Dialog", &V::showDialog),
            Check(kPlaySound, "Play Sound", &V::playSound),
            Text(kSoundFile, "", &V::sound),
            Push(kRecord, "Record"), Push(kTest, "Test"), Push(kBrowse, "Browse..."),
        Group("Email", kEmailGroup),
            Check(kSendEmail, "Send Email  (Place any custom message text below)", &V::sendEmail),
            Memo(kEmailMemo, "", &V::memo).Size(0, 48).Style(ES_WANTRETURN),
        Buttons(DlgRow::kBottom),
            Push(kMoreLess, MoreOrLess()), Push(kShowSymbol, "Show Symbol"), Push(IDOK, "OK"),
            m_mode == kTriggered ? Push(IDREARM, "&Rearm") : Push(IDCANCEL, "Cancel")});
    // clang-format on
    for (DlgRow& row : FoldedRows(rows)) row.hidden = !m_expanded;
    return rows;
}

// "XYZ 40.84, at or above 40.80, 10:33:18" or "XYZ 40.84, only a trial, 10:33:18"
std::string CDlgAlarmManual::Headline() const {
    const std::string field = m_alarm.m_nField == Snap::Last ? "" : m_alarm.GetFieldName() + std::string(" ");
    const std::string reason = (m_alarm.m_nCondition == kAtOrBelow ? "at or below " : "at or above ") + m_alarm.TargetText();
    return Format("%s %s%s, %s, %s", GetSymbolWithoutPrefix(m_symbol), field, m_alarm.TriggerValueText(),
                  m_alarm.WasTrial() ? "only a trial" : reason, m_alarm.TriggerTimeText());
}

void CDlgAlarmManual::FollowDay() {
    const std::string time = m_alarm.TriggerTimeText();
    if (GetDlgItemText(kTriggerTime) == time) return;
    SetDlgItemText(kTriggerTime, time);
    SetDlgItemText(kHeadline, Headline());
    FitAgain();
}

// ---- Its controls

BOOL CDlgAlarmManual::OnInitDialog() {
    CDialog::OnInitDialog();
    const Preferences& prefs = Prefs();
    const std::pair<UINT, bool> enabled[] = {{kShowSymbol, m_mode != kNew},
                                             {kWorkspace, m_mode != kNew},
                                             {kGoThere, m_mode != kNew},
                                             {kShowDialog, prefs.m_bDoDialogAlert},
                                             {kPlaySound, prefs.m_bDoSoundAlert},
                                             {kSendEmail, prefs.m_bDoEmailAlert},
                                             {kEmailMemo, prefs.m_bDoEmailAlert && m_values.sendEmail}};
    for (const auto& [id, enable] : enabled) GetDlgItem(id)->EnableWindow(enable);
    EnableSoundFile(prefs.m_bDoSoundAlert && m_values.playSound);
    if (CWnd* headline = GetDlgItem(kHeadline)) headline->SetFont(&m_headlineFont);
    if (const CBitmap* picture = LoadBitmap("play-sound", 16)) static_cast<CButton*>(GetDlgItem(kTest))->SetBitmap(*picture);
    if (m_mode == kTriggered) SetTimer(kDayTimer, kDayTimerMs, [this] { FollowDay(); });

    UpdateData();
    m_atOpening = m_unfinished ? m_unfinished->atOpening : m_values;
    if (m_values.target != m_atOpening.target || m_values.direction != m_atOpening.direction) SetDefID(IDREARM);
    GotoDlgCtrl(GetDlgItem(m_unasked ? UINT(IDOK) : m_symbol.empty() ? kSymbol : kTarget));
    if (m_unfinished && m_unfinished->clicked) Later(&CDlgAlarmManual::RepeatClick);
    m_directionDue = m_mode == kNew && !m_symbol.empty() && !m_values.target.empty();
    ProposeDirection();
    return FALSE;
}

void CDlgAlarmManual::OnShowWindow(BOOL show, UINT status) {
    if (show) { // with all its texts, so its size is known
        s_placement.MoveToCorner(*this);
        if (m_unfinished)
            m_unfinished->place.MoveToCorner(*this);
        else
            MoveAside();
        m_opened = GetWindowRect().TopLeft();
    }
    if (show && !m_blocksOwner) s_beside.push_back(m_hWnd);
    if (show && m_unasked && !m_unfinished) { // nobody has seen it before
        m_typedAhead.Begin();
        NotePress();
    }
    CDialog::OnShowWindow(show, status);
}

BOOL CDlgAlarmManual::PreTranslateMessage(MSG& message) {
    if (m_asking && message.message == WM_KEYDOWN && message.wParam != VK_ESCAPE) return MessageBeep(), TRUE; // it has been answered
    const bool isClick = message.message == WM_LBUTTONDOWN || message.message == WM_LBUTTONDBLCLK;
    if (m_typedAhead.Takes(message)) {
        if (isClick && m_unasked) ClickBehind(*this, message.pt);
        return TRUE;
    }
    if (message.message == WM_LBUTTONUP) Later(&CDlgAlarmManual::LeaveText);
    const CWnd *control = FromWindowHandle(message.hwnd), *focus = GetFocus();
    // Beside the main window a symbol is meant for the expression bar, wherever it is typed. "R" rearms only with Alt.
    const bool isSymbol = !m_blocksOwner && focus && IsChild(focus) && !IsBox(focus);
    if (isSymbol && message.message == WM_CHAR && message.wParam > ' ') return Frame().ForwardKeyToToolbar(UINT(message.wParam)), TRUE;
    if (isSymbol && message.message == WM_KEYDOWN && IsUpper(int(message.wParam)) && !IsKeyPressed(VK_CONTROL)) return FALSE;
    if (!m_unasked || !(isClick || message.message == WM_RBUTTONDOWN) || IsPush(control)) return CDialog::PreTranslateMessage(message);
    GoOn(kEdit, IsBox(control) ? control->GetDlgCtrlID() : GetDefID()); // the buttons do their work without the keys
    return TRUE;
}

// Who has clicked something else meanwhile goes on writing there, and Enter doesn't repeat a button.
void CDlgAlarmManual::ReturnToBox() {
    if (m_lastBox)
        GetDlgItem(m_lastBox)->SetFocus();
    else
        GotoDlgCtrl(GetDlgItem(GetDefID()));
}

// Unless he has marked some of it.
void CDlgAlarmManual::LeaveText() {
    int start = 0, end = 0;
    if (const CWnd* text = GetFocus(); IsText(text)) static_cast<const CEdit*>(text)->GetSel(start, end);
    if (IsText(GetFocus()) && start == end) ReturnToBox();
}

void CDlgAlarmManual::Later(void (CDlgAlarmManual::*step)()) {
    PostFunction([self = m_hWnd, step] {
        if (auto* dialog = dynamic_cast<CDlgAlarmManual*>(FromWindowHandle(self)); dialog && dialog->IsWindowVisible()) (dialog->*step)();
    });
}

void CDlgAlarmManual::OnActivate(UINT state, CWnd* other, BOOL minimized) {
    constexpr UINT kAsideMs = 100;
    CDialog::OnActivate(state, other, minimized);
    KillTimer(kAsideTimer);
    CWnd* top = other; // or its message box
    while (top && top != this) top = top->GetOwner();
    if (state == WA_INACTIVE && other && !top && !m_blocksOwner && m_takesKeys) SetTimer(kAsideTimer, kAsideMs, [this] { SetAside(); });
}

// A window that opens closes menus and ends a pull.
void CDlgAlarmManual::SetAside() {
    if (m_asking || IsIconic() || IsMenuOpen() || GetCapture()) return;
    KillTimer(kAsideTimer);
    GoOn(kSetAside);
}

void CDlgAlarmManual::GoOn(Going how, UINT control) {
    UpdateData();
    m_unfinished = {
        .symbol = m_symbol, .alarm = m_alarm, .values = m_values, .atOpening = m_atOpening, .clicked = control, .expanded = m_expanded};
    m_unfinished->place.TakeFrom(*this);
    Answer(how);
}

void CDlgAlarmManual::TakeOver(const Unfinished& left) {
    m_values = left.values;
    m_unfinished = left;
    m_blocksOwner = false;
    m_expanded = left.expanded; // as it was, whatever he has done with others
    m_rows = MakeRows();
    SetRows(m_rows, &m_values);
}

void CDlgAlarmManual::RepeatClick() {
    CWnd* control = GetDlgItem(m_unfinished->clicked);
    GotoDlgCtrl(control);
    if (auto* list = dynamic_cast<CComboBox*>(control)) list->ShowDropDown();
}

// Alt+F4 was meant for the program then.
void CDlgAlarmManual::OnSysCommand(UINT command, LPARAM lParam) {
    if (!m_typedAhead.HoldsBack()) CDialog::OnSysCommand(command, lParam);
}

// Beside the fired ones that stand open. Over one of them it would hide what has happened, and take the target that he is about to type
// there. One that fires now leaves the alert list in sight, too, if he works there.
void CDlgAlarmManual::MoveAside() {
    std::vector<CRect> taken; // without the desktop's frame, which this one hasn't got yet
    const auto take = [&](const CWnd& window) { window.ClientToScreen(taken.emplace_back(window.GetClientRect())); };
    for (const HWND dialog : s_beside)
        if (const CWnd* open = FromWindowHandle(dialog); open->IsWindowVisible()) take(*open);
    if (const CWnd* active = GetActiveWindow(); m_unasked && active && active != Frame().GetFrameWindow()) take(*active);
    if (taken.empty()) return;
    const CRect now = GetWindowRect(), screen = GetMonitorRect(now.CenterPoint());
    std::vector<int> lefts{now.left};
    for (const CRect& other : taken) lefts.insert(lefts.end(), {other.left - now.Width(), other.right});
    const auto isFree = [&](int left) {
        const CRect place(CPoint{left, now.top}, now.Size());
        const auto isOver = [&](const CRect& other) { return CRect().IntersectRect(place, other); };
        return left >= screen.left && place.right <= screen.right && std::ranges::none_of(taken, isOver);
    };
    const auto free = std::ranges::find_if(lefts, isFree);
    const CPoint corner = free != lefts.end() ? CPoint{*free, now.top} : StepDown(now.Size(), screen, taken);
    SetWindowPos(nullptr, corner.x, corner.y, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

// Where he has put it the next ones open. The desktop, too, may move it a little as it opens.
void CDlgAlarmManual::OnMove(int x, int y) {
    if (const CPoint now = GetWindowRect().TopLeft(); m_opened && IsWindowVisible() && !IsNear(now, *m_opened)) {
        s_placement.TakeFrom(*this);
        m_opened = now;
    }
    CDialog::OnMove(x, y);
}

void CDlgAlarmManual::OnDestroy() {
    if (!s_placement.IsKnown()) s_placement.TakeFrom(*this);
    std::erase(s_beside, m_hWnd);
    CDialog::OnDestroy();
    if (m_tellAnswer) std::exchange(m_tellAnswer, nullptr)(IDCANCEL); // the program ends
}

void CDlgAlarmManual::OnMoreLess() {
    s_expanded = m_expanded = !m_expanded;
    for (const DlgRow& row : FoldedRows(m_rows))
        if (row.id) GetDlgItem(row.id)->ShowWindow(m_expanded ? SW_SHOW : SW_HIDE);
    SetDlgItemText(kMoreLess, MoreOrLess());
    FitAgain();
    ReturnToBox();
}

void CDlgAlarmManual::FitAgain() {
    StoredPlacement here;
    here.TakeFrom(*this);
    SetWindowPos(nullptr, 0, 0, 1, 1, SWP_NOMOVE | SWP_NOZORDER); // fitting never makes it narrower
    FitContent();
    here.MoveToCorner(*this); // it may have grown over the desktop's edge
}

void CDlgAlarmManual::EnableSoundFile(bool enable) {
    for (const UINT id : {kSoundFile, kTest, kBrowse}) GetDlgItem(id)->EnableWindow(enable);
    GetDlgItem(kRecord)->EnableWindow(enable && HasSoundRecorder());
}

void CDlgAlarmManual::OnDeliveryClicked() {
    GetDlgItem(kPlaySound)->EnableWindow(IsDlgButtonChecked(kShowDialog));
    EnableSoundFile(IsDlgButtonChecked(kShowDialog) && IsDlgButtonChecked(kPlaySound));
}

void CDlgAlarmManual::OnBrowse() {
    if (std::string path = GetDlgItemText(kSoundFile); BrowseForSoundFile(path)) SetDlgItemText(kSoundFile, path);
}

void CDlgAlarmManual::OnRecord() {
    std::string path = GetDlgItemText(kSoundFile);
    RecordAlertSound(GetDlgItemText(kSymbol), path);
    SetDlgItemText(kSoundFile, path);
}

CComboBox& CDlgAlarmManual::DirectionBox() const { return static_cast<CComboBox&>(*GetDlgItem(kDirection)); }

// The box follows the target that is typed: an alert waits for a price that isn't there yet. It never follows the price, or OK would store
// another choice than the one just read.
void CDlgAlarmManual::ProposeDirection() {
    if (!m_directionDue || m_directionChosen) return;
    if (const std::string typed = GetDlgItemText(kSymbol); !m_quote || typed != m_quoted) {
        m_quote.reset();
        m_quoted = typed;
        if (const std::string symbol = QuotedSymbol(typed); !symbol.empty())
            m_quote = std::make_unique<AlarmQuote>(symbol, [this] { ProposeDirection(); });
    }
    CAlarm alarm = m_alarm;
    alarm.m_nField = FindQuoteFieldIdByName(GetDlgItemText(kField));
    const auto present = m_quote && m_quote->Set() ? m_quote->Present(alarm.m_nField) : std::nullopt;
    if (!present) return;
    alarm.m_nPriceType = m_quote->Set()->GetPriceType(alarm.m_nField);
    m_directionDue = false;
    if (!CheckTarget(GetDlgItemText(kTarget), alarm)) DirectionBox().SetCurSel(alarm.SideOf(*present) == kAtOrBelow);
}

// Whoever changes a triggered alert means to rearm it, so Enter does that from then on.
BOOL CDlgAlarmManual::OnCommandNotice(UINT id, int code, CWnd* control) {
    const auto self = weak_from_this().lock(); // the dialog may end under a message box
    const bool isBesideOther = m_unasked && code == CN_COMMAND && dynamic_cast<CDlgAlarmManual*>(GetActiveWindow());
    const bool typed = code == EN_CHANGE && id == kTarget, chosen = code == CBN_SELCHANGE && id == kField;
    if ((code == EN_KILLFOCUS || code == CBN_KILLFOCUS) && IsBox(control)) m_lastBox = id;
    if (IsWindowVisible()) {
        if (code == CBN_SELCHANGE && id == kDirection) m_directionChosen = true;
        if (code == EN_CHANGE && id == kSymbol) SetWindowText(Caption(m_mode, Upper(Trim(GetDlgItemText(kSymbol)))));
        if (typed || chosen || (code == EN_KILLFOCUS && id == kSymbol && m_quote)) {
            m_directionDue = true;
            ProposeDirection();
        }
    }
    const bool edited = code == CBN_SELCHANGE ? id == kField || id == kDirection : typed && GetDlgItemText(kTarget) != m_values.target;
    if (edited && m_mode == kTriggered && IsWindowVisible()) SetDefID(IDREARM);
    const BOOL done = CDialog::OnCommandNotice(id, code, control);
    // Behind an answer, and what it tells, the next keys aren't meant for another dialog in which he had begun to write.
    if (isBesideOther && !IsProgramClosing()) Frame().GetFrameWindow()->SetActiveWindow();
    return done;
}

// ---- Its end

void CDlgAlarmManual::Answer(int answer) {
    const auto tell = std::exchange(m_tellAnswer, nullptr);
    EndDialog(answer);
    if (tell) tell(answer);
}

void CDlgAlarmManual::OnOK() {
    if (m_mode != kTriggered) {
        if (TakeValues(true)) Answer(IDOK);
        return;
    }
    NoteDroppedEdits("");
    Answer(IDCANCEL);
}

void CDlgAlarmManual::OnCancel() { Answer(IDCANCEL); }

void CDlgAlarmManual::OnRearm() {
    if (TakeValues(true)) Answer(IDREARM);
}

void CDlgAlarmManual::OnGoThere() {
    if (m_mode == kTriggered)
        NoteDroppedEdits("\r\n\r\nThe active workspace and symbol\r\nwill now change.");
    else if (!TakeValues(false))
        return;
    m_bGoThere = true;
    Answer(m_mode == kTriggered ? IDCANCEL : IDOK);
}

bool CDlgAlarmManual::IsModified() const {
    const Values &now = m_values, &before = m_atOpening;
    for (const auto text : {&Values::symbol, &Values::field, &Values::target, &Values::sound, &Values::memo})
        if (CompareNoCase(now.*text, before.*text) != 0) return true;
    return std::tie(now.direction, now.showDialog, now.playSound, now.sendEmail)
           != std::tie(before.direction, before.showDialog, before.playSound, before.sendEmail);
}

void CDlgAlarmManual::NoteDroppedEdits(const char* more) {
    constexpr const char* kNote =
        "Edits to a triggered alert are\r\nsaved only when one rearms it.\r\nThis is done so that the Triggered\r\n"
        "Alert List accurately reports events\r\nthat have occurred.";
    if (UpdateData() && IsModified()) ShowNotice(std::string(kNote) + more, "Note");
}

// An alert that keeps its field needs no quote, so it can be edited and rearmed while the market is away.
bool CDlgAlarmManual::TakeValues(bool confirmed) {
    if (m_asking || !UpdateData()) return false;
    Values values = m_values;
    CAlarm alarm = m_alarm;
    AlarmCheck check{.symbol = m_symbol};
    const auto condition = [](const Values& of) { return std::tie(of.field, of.direction, of.target); };
    const bool isOver = LastDay(alarm.m_lastDay).IsOver(), mayGoOn = isOver && EndedWithSplit(m_symbol, alarm);
    const bool isSet = m_mode == kTriggered || condition(values) != condition(m_atOpening); // a new comment alone sets nothing
    const bool beginsAnew = isOver && (isSet || (confirmed && mayGoOn));
    if (beginsAnew) {
        if (!mayGoOn) return Complain(kTarget, GetSymbolWithoutPrefix(m_symbol) + " has expired.");
        alarm.m_isOver = false;
        alarm.m_lastDay = 0;
    }
    if (m_mode == kNew || beginsAnew || values.field != m_atOpening.field) {
        alarm.m_nField = FindQuoteFieldIdByName(values.field);
        m_asking = true;
        GetDlgItem(IDOK)->EnableWindow(FALSE);
        const std::string title = GetWindowText();
        SetWindowText(title + ": waiting for its price...");
        check = CheckAlarm(values.symbol, values.target, alarm, [this] { return !m_hWnd || !IsWindowVisible(); });
        m_asking = false;
        if (m_hWnd) {
            SetWindowText(title);
            GetDlgItem(IDOK)->EnableWindow(TRUE);
        }
    } else if (values.target != m_atOpening.target) {
        check.complaint = CheckTarget(values.target, alarm);
    }
    constexpr UINT kCulprits[] = {kSymbol, kField, kTarget};
    if (check.complaint) return Complain(kCulprits[check.complaint->culprit], check.complaint->text);

    if (m_mode == kNew) { // the quote may have come only now, also that of a symbol which Enter has followed at once
        const bool isOther = values.symbol != (m_quoted.empty() ? m_atOpening.symbol : m_quoted);
        if (isOther && !m_directionChosen && check.presentValue)
            DirectionBox().SetCurSel(alarm.SideOf(*check.presentValue) == kAtOrBelow);
        else
            ProposeDirection();
        values.direction = DirectionBox().GetCurSel();
    }
    alarm.m_nCondition = values.direction ? kAtOrBelow : kAtOrAbove;
    alarm.m_bTriggerOnNextUpdate = false;
    alarm.m_strComment = values.comment;
    alarm.m_strSound = values.sound;
    alarm.m_strEmailMemo = values.memo;
    alarm.SetDelivery(ALARM_EVENT_DIALOG, values.showDialog);
    alarm.SetDelivery(ALARM_EVENT_SOUND, values.playSound);
    alarm.SetDelivery(ALARM_EVENT_EMAIL, values.sendEmail);
    m_alarm = std::move(alarm);
    m_symbol = check.symbol;
    return true;
}

bool CDlgAlarmManual::Complain(UINT control, const std::string& text) {
    if (text.empty()) return false;
    ShowNotice(text);
    if (m_hWnd) GotoDlgCtrl(GetDlgItem(control));
    return false;
}
