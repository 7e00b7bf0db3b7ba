#include "ravolt/alerts/AlarmDialog.h"

#include "platform/core/include/Characters.h"
#include "platform/core/include/Letters.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Sounds.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Activity.h"
#include "platform/ui/include/Button.h"
#include "platform/ui/include/ClickBehind.h"
#include "platform/ui/include/DC.h"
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
#include "ravolt/base/BeginsSymbol.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/LastDay.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/quotes/FieldCatalogue.h"
#include "ravolt/quotes/FieldText.h"
#include "ravolt/quotes/SplitSince.h"

namespace {

constexpr UINT kDialog = 596, kDayTimer = 1, kDayTimerMs = 1000, kQuoteTimer = 2, kQuoteTimerMs = 20;
constexpr int kCardWidth = 360;

std::optional<CPoint> s_answeredAt; // if it was by the mouse
uint64_t s_answerTime = 0;

// Who answers one after the other means the next dialog, if it is still on its way, and nothing below.
bool IsAtLastAnswer(CPoint mouse) {
    constexpr CSize kButton{40, 16};
    return s_answeredAt && mouse.IsNear(*s_answeredAt, kButton);
}

std::vector<std::string> FieldNames() {
    std::vector<std::string> names;
    for (const QuoteField* field : QuoteFields())
        if (field->AllowsAlerts() && IsQuoteFieldAvailable(field->id)) names.push_back(field->name);
    return names;
}

std::string Caption(CDlgAlarmManual::Mode mode, const std::string& symbol) {
    return (mode == CDlgAlarmManual::kTriggered ? "Triggered Alert on " : "Untriggered Alert on ") + symbol;
}

AlarmCondition ConditionOf(const CDlgAlarmManual::Values& values) { return values.direction ? kAtOrBelow : kAtOrAbove; }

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

bool IsText(const CWnd* control) { return dynamic_cast<const CEdit*>(control) && (control->GetStyle() & ES_READONLY); }

bool IsBox(const CWnd* control) {
    return (dynamic_cast<const CEdit*>(control) && !IsText(control)) || dynamic_cast<const CComboBox*>(control);
}

bool IsPress(const MSG& message) { return message.message == WM_LBUTTONDOWN || message.message == WM_LBUTTONDBLCLK; }

bool BeginsNumber(UINT character) {
    constexpr std::string_view kBegins = "0123456789.,-";
    return character < 0x80 && kBegins.find(char(character)) != kBegins.npos;
}

// Behind them he goes on where he was.
bool IsAnswer(const CWnd* control) {
    constexpr UINT kAnswers[] = {IDOK, CDlgAlarmManual::IDREARM, CDlgAlarmManual::kShowSymbol, CDlgAlarmManual::kGoThere};
    return control && std::ranges::count(kAnswers, UINT(control->GetDlgCtrlID()));
}

} // namespace

CDlgAlarmManual::CDlgAlarmManual(Mode mode, const std::string& symbol, const CAlarm& alarm, const std::string& target,
                                 const std::string& title)
    : CDialog(kDialog, Caption(mode, symbol), {}), m_mode(mode), m_symbol(symbol), m_title(title),
      m_alarm(alarm), m_values{.symbol = symbol,
                               .field = alarm.GetFieldName(),
                               .target = target,
                               .comment = alarm.m_strComment,
                               .sound = alarm.m_strSound,
                               .memo = alarm.m_strEmailMemo,
                               .workspace = alarm.m_strWorkspace,
                               .triggerField = alarm.GetFieldName(),
                               .triggerValue = alarm.TriggerValueText(symbol),
                               .triggerTime = alarm.TriggerTimeText(),
                               .direction = alarm.m_nCondition == kAtOrBelow,
                               .showDialog = alarm.Delivers(ALARM_EVENT_DIALOG),
                               .playSound = alarm.Delivers(ALARM_EVENT_SOUND),
                               .sendEmail = alarm.Delivers(ALARM_EVENT_EMAIL)},
      m_expanded(AlarmPlace::s_expanded), m_rows(MakeRows()), m_proposedFor(symbol), m_proposed(mode == kNew ? target : "") {
    SetRows(m_rows, &m_values);
    m_helpContext = kAlertHelpTopic;
    m_returnsKeys = true;
    m_getsKeysBack = mode != kTriggered; // what he types behind the answer to another is a symbol
    if (AlarmPlace::IsKnown()) m_place = NotCentered;

    const auto bind = [this](UINT id, auto action) { BindCommand(id, id, CN_COMMAND, [action](UINT) { return action(), TRUE; }); };
    for (const UINT entry : {kSymbol, kTarget})
        BindCommand(entry, entry, EN_SETFOCUS, [this](UINT) {
            m_arrivingClick.Arrive();
            return TRUE;
        });
    bind(kShowSymbol, [this] {
        if (m_mode == kTriggered) {
            Frame().GetFrameWindow()->ComeInSight(); // he goes on in the chart; what he has written here stays
            Frame().LeaveField();
        }
        const int32_t lastDay = NamesPosition(m_symbol) ? 0 : m_alarm.m_lastDay; // of an expired option, whose name means the next one
        Frame().ShowExpressionInToolbar(m_symbol, {.apply = true, .posted = true, .lastDay = lastDay});
        if (m_mode != kTriggered) ReturnToBox();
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
            Label(kLongComment, LongComment()).Size(kCardWidth),
            Text(kTriggerField, "Field:", &V::triggerField).ReadOnly(),
            Text(kTriggerValue, "Value:", &V::triggerValue).ReadOnly(),
            Text(kTriggerTime, "Time:", &V::triggerTime).ReadOnly()};
    std::erase_if(rows, [](const DlgRow& row) { return row.id == kLongComment && row.text.empty(); });
    DlgRow symbol = Text(kSymbol, "Symbol:", &V::symbol).Size(304).Style(ES_DROPREPLACES);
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
    if (!m_complaint.empty()) rows.insert(std::ranges::find(rows, kSymbol, &DlgRow::id), Label(kComplaint, m_complaint));
    for (DlgRow& row : FoldedRows(rows)) row.hidden = !m_expanded;
    return rows;
}

// "XYZ 40.84, at or above 40.80, 10:33:18" or "XYZ 40.84, only a trial, 10:33:18". An option's code doesn't tell its strike, but its title.
// Of another day it tells only that, "12/31", which still has room when midnight comes.
std::string CDlgAlarmManual::Headline() const {
    constexpr std::string_view kMonthAndDay = "12/31";
    const std::string time = m_alarm.TriggerTimeText(), when = m_alarm.HasFiredToday() ? time : time.substr(0, kMonthAndDay.size());
    const std::string field = m_alarm.m_nField == Snap::Last ? "" : m_alarm.GetFieldName() + std::string(" ");
    const std::string reason = (m_alarm.m_nCondition == kAtOrBelow ? "at or below " : "at or above ") + m_alarm.TargetText(m_symbol);
    const bool needsTitle = SplitSince::IsOption(m_symbol) && !m_title.empty() && !m_alarm.m_isOver;
    return Format("%s %s%s, %s, %s", needsTitle ? m_title : GetSymbolWithoutPrefix(m_symbol), field, m_alarm.TriggerValueText(m_symbol),
                  m_alarm.WasTrial() ? "only a trial" : reason, when);
}

// It may tell what to do now, and its box shows only the beginning of more than a few words.
std::string CDlgAlarmManual::LongComment() const {
    constexpr int kBoxWidth = 280;
    constexpr size_t kMost = 1000; // the buttons stay on the screen
    const std::string& comment = m_values.comment;
    CClientDC dc(Frame().GetFrameWindow());
    const CSelect font(dc, StockFont());
    if (dc.GetTextExtent(comment).cx <= kBoxWidth) return "";
    return comment.size() <= kMost ? comment : std::string(WholeLetters(comment, kMost)) + "...";
}

int CDlgAlarmManual::HeadlineWidth() {
    CClientDC dc(Frame().GetFrameWindow());
    const CSelect font(dc, m_headlineFont);
    return dc.GetTextExtent(Headline()).cx;
}

// Its place and size stay: fitted anew, it would take the keys, or cover another one's buttons.
void CDlgAlarmManual::FollowDay() {
    const std::string time = m_alarm.TriggerTimeText();
    if (GetDlgItemText(kTriggerTime) == time) return;
    SetDlgItemText(kTriggerTime, time);
    SetDlgItemText(kHeadline, Headline());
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
    if (m_complaint.empty()) {
        m_atOpening = m_values;
        GotoDlgCtrl(GetDlgItem(!m_takesKeys ? UINT(IDOK) : m_symbol.empty() ? kSymbol : kTarget));
    } else {
        SetWindowText(Caption(m_mode, Upper(Trim(m_values.symbol))));
        if (m_mode == kTriggered) SetDefID(IDREARM);
        GotoDlgCtrl(GetDlgItem(m_lastBox));
    }
    m_directionDue = m_mode == kNew && !m_symbol.empty() && !m_values.target.empty();
    Propose();
    return FALSE;
}

void CDlgAlarmManual::OnShowWindow(BOOL show, UINT status) {
    if (show)
        m_standing.Open(m_takesKeys);
    else
        m_standing.Leave();
    if (show && !m_takesKeys) { // nobody has seen it before
        m_typedAhead.Begin();
        NotePress();
    }
    CDialog::OnShowWindow(show, status);
}

bool CDlgAlarmManual::IsWrittenHere(UINT character, const CWnd& focus) const {
    if (IsText(&focus)) return m_mode != kTriggered || BeginsNumber(character); // marked there, it would be replaced
    const bool isSymbolLikely = m_mode == kTriggered && focus.GetDlgCtrlID() == kTarget && IsLetter(character);
    return IsBox(&focus) && (!isSymbolLikely || focus.GetWindowText() != m_atOpening.target); // a slip is told
}

BOOL CDlgAlarmManual::PreTranslateMessage(MSG& message) {
    if (m_typedAhead.Takes(message)) {
        if (IsPress(message) && !IsAtLastAnswer(message.pt)) ClickBehind(*this, message.pt);
        return TRUE;
    }
    if (IsForBar(message)) return message.message == WM_CHAR && (Frame().ForwardKeyToToolbar(UINT(message.wParam)), true);
    return TakesClick(message) || TakesSymbol(message) || TakesNumber(message) || CDialog::PreTranslateMessage(message);
}

// Behind Tab or a click the keys are on a list. A number typed there is the target, also where a field begins with its first digit, and so
// is one that is to replace the marked value.
bool CDlgAlarmManual::TakesNumber(const MSG& message) {
    const bool begins = message.message == WM_CHAR && BeginsNumber(UINT(message.wParam));
    auto* list = begins ? dynamic_cast<CComboBox*>(GetFocus()) : nullptr;
    if (!list && !(begins && IsText(GetFocus()))) return false;
    const int marked = list ? list->GetCurSel() : 0;
    GotoDlgCtrl(GetDlgItem(kTarget));
    if (list) CloseList(*list, marked);
    if (auto* target = dynamic_cast<CEdit*>(GetFocus())) target->ReplaceSel(LetterOf(UINT(message.wParam)));
    return true;
}

void CDlgAlarmManual::CloseList(CComboBox& list, int marked) {
    list.ShowDropDown(FALSE);
    if (list.GetCurSel() == marked) return;
    list.SetCurSel(marked);
    OnCommandNotice(UINT(list.GetDlgCtrlID()), CBN_SELCHANGE, &list);
}

// A letter chooses on a list, and the same one again the next entry. What names none is a symbol beside the main window, and so is what
// stands right in front of a comma. Its first letters may have chosen.
bool CDlgAlarmManual::TakesSymbol(const MSG& message) {
    auto* list = m_mode == kTriggered ? dynamic_cast<CComboBox*>(GetFocus()) : nullptr;
    const bool moves =
        message.message == WM_KEYDOWN && (message.wParam == VK_RETURN || (message.wParam >= VK_PRIOR && message.wParam <= VK_DOWN));
    if (moves || IsPress(message) || TickCount64() > m_onListUntil) m_onList.clear();
    const UINT character = message.message == WM_CHAR ? UINT(message.wParam) : 0;
    const bool isComma = character == ',' && !m_onList.empty(), goesOn = character == ' ' && !m_onList.empty();
    if (!list || !(isComma || goesOn || (BeginsSymbol(character) && !BeginsNumber(character)))) return false;
    m_onListUntil = TickCount64() + CComboBox::kTypedInARowMs;
    if (m_onList.empty()) m_markedBefore = list->GetCurSel();
    if (!isComma) m_onList += LetterOf(character);
    const bool repeats = m_onList.find_first_not_of(m_onList.front()) == m_onList.npos;
    if (!isComma && list->FindString(-1, repeats ? m_onList.substr(0, 1) : m_onList) >= 0) return false;
    CloseList(*list, m_markedBefore);
    const std::u16string symbol = To16(std::exchange(m_onList, {}));
    Frame().ForwardKeyToToolbar(symbol.front()); // where he goes on
    // A comma typed into the box makes a stock of T or D, which would be an interval there. Forwarded, it would replace the letter.
    if (auto* box = dynamic_cast<CEdit*>(GetFocus())) box->ReplaceSel(From16(symbol.substr(1)) + (isComma ? "," : ""));
    return true;
}

// Beside the main window a symbol is meant for the expression bar, wherever it is typed. "R" rearms only with Alt.
bool CDlgAlarmManual::IsForBar(const MSG& message) const {
    const bool isLetter = message.message == WM_KEYDOWN ? IsUpper(int(message.wParam)) && !IsKeyPressed(VK_CONTROL)
                                                        : message.message == WM_CHAR && message.wParam > ' ';
    const CWnd* focus = isLetter ? GetFocus() : nullptr;
    return focus && IsChild(focus) && !IsWrittenHere(UINT(message.wParam), *focus);
}

bool CDlgAlarmManual::TakesClick(const MSG& message) {
    CWnd* control = FromWindowHandle(message.hwnd);
    const bool isEntry = IsBox(control) && (control->GetDlgCtrlID() == kTarget || control->GetDlgCtrlID() == kSymbol);
    if (message.message == WM_LBUTTONUP) {
        Later(&CDlgAlarmManual::LeaveText);
        if (isEntry) m_arrivingClick.Release(message.hwnd);
    }
    if (IsPress(message) || message.message == WM_RBUTTONDOWN) m_choosesEntry = GoOnAt(control, message.pt) && IsPress(message) && isEntry;
    const bool takes = m_choosesEntry && (IsPress(message) || message.message == WM_MOUSEMOVE || message.message == WM_LBUTTONUP);
    if (message.message == WM_LBUTTONUP) m_choosesEntry = false; // until then a hand that shakes leaves it chosen
    return takes;
}

// A click on a label, or one that has just missed a box. Who is writing goes on where he is when he misses another one.
CWnd* CDlgAlarmManual::BoxBeside(CPoint screen, bool writes) const {
    constexpr int kLabel = 140;
    const int missed = writes ? 0 : 12;
    CWnd* nearest = nullptr;
    int least = kLabel;
    for (CWnd* child = GetTopWindow(); child; child = child->GetWindow(GW_HWNDNEXT)) {
        const CRect place = child->GetWindowRect();
        if (!IsBox(child) || !child->IsWindowVisible() || !child->IsWindowEnabled() || screen.y < place.top || screen.y >= place.bottom)
            continue;
        const int right = place.left - screen.x, left = screen.x - place.right;
        if (right >= 0 ? right < least : left < std::min(least, missed)) nearest = child, least = std::max(left, right);
    }
    return nearest;
}

// Marked, they would go with the next letter.
static void GoBehindWords(CEdit& box) {
    const int end = int(box.GetWindowText().size());
    box.SetFocus();
    box.SetSel(end, end);
}

bool CDlgAlarmManual::GoOnAt(CWnd* clicked, CPoint at) {
    const bool isFirst = !m_takesKeys && !IsAnswer(clicked), isText = !IsBox(clicked) && !dynamic_cast<CButton*>(clicked);
    const bool writes = m_mode != kTriggered || HasEdits();
    CWnd* const meant = isText && !IsText(clicked) ? BoxBeside(at, writes) : clicked;
    if (isFirst) TakeKeys();
    if (IsBox(meant) && meant != clicked && (meant->GetDlgCtrlID() == kComment || meant->GetDlgCtrlID() == kEmailMemo))
        GoBehindWords(static_cast<CEdit&>(*meant));
    else if (IsBox(meant) && (isFirst || meant != clicked))
        GotoDlgCtrl(meant);
    else if (isFirst)
        ReturnToBox();
    else if (isText && !IsText(clicked) && !writes) // the next keys are no target then
        GoToAnswer();
    return isFirst;
}

void CDlgAlarmManual::BringForward() {
    if (m_checker) return;
    SetForegroundWindow();
    if (m_takesKeys) return;
    TakeKeys();
    GotoDlgCtrl(GetDlgItem(kTarget));
}

void CDlgAlarmManual::GoToAnswer() { GotoDlgCtrl(GetDlgItem(GetDefID())); }

// Who has clicked something else meanwhile goes on writing there, and Enter doesn't repeat a button. A target that he hasn't touched is
// chosen again, as another one is to take its place.
void CDlgAlarmManual::ReturnToBox() {
    const std::string target = GetDlgItemText(kTarget);
    if (m_lastBox == kTarget && (target == m_proposed || target == m_atOpening.target) && m_mode != kTriggered)
        GotoDlgCtrl(GetDlgItem(kTarget));
    else if (m_lastBox && (m_mode != kTriggered || HasEdits()))
        GetDlgItem(m_lastBox)->SetFocus();
    else
        GoToAnswer();
}

void CDlgAlarmManual::Later(void (CDlgAlarmManual::*step)()) {
    PostFunction([self = m_hWnd, step] {
        if (auto* dialog = dynamic_cast<CDlgAlarmManual*>(FromWindowHandle(self))) (dialog->*step)();
    });
}

// The digits of a target would choose there again.
void CDlgAlarmManual::LeaveList() {
    if (dynamic_cast<CComboBox*>(GetFocus())) GotoDlgCtrl(GetDlgItem(kTarget));
}

// Unless he has marked some of it.
void CDlgAlarmManual::LeaveText() {
    int start = 0, end = 0;
    if (const CWnd* text = GetFocus(); IsText(text)) static_cast<const CEdit*>(text)->GetSel(start, end);
    if (IsText(GetFocus()) && start == end) ReturnToBox();
}

// Its cross may just have come under his pointer.
void CDlgAlarmManual::OnSysCommand(UINT command, LPARAM lParam) {
    if (!m_typedAhead.HoldsBack()) CDialog::OnSysCommand(command, lParam);
}

void CDlgAlarmManual::OnMove(int x, int y) {
    m_standing.Moved();
    CDialog::OnMove(x, y);
}

void CDlgAlarmManual::OnDestroy() {
    m_standing.Leave();
    CDialog::OnDestroy();
    if (m_tellAnswer) std::exchange(m_tellAnswer, nullptr)(IDCANCEL); // the program ends
}

void CDlgAlarmManual::OnMoreLess() {
    AlarmPlace::s_expanded = m_expanded = !m_expanded;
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
    m_standing.Fitted();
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
    if (m_hWnd) ReturnToBox();
}

void CDlgAlarmManual::OnRecord() {
    std::string path = GetDlgItemText(kSoundFile);
    RecordAlertSound(GetDlgItemText(kSymbol), path);
    SetDlgItemText(kSoundFile, path);
}

CComboBox& CDlgAlarmManual::DirectionBox() const { return static_cast<CComboBox&>(*GetDlgItem(kDirection)); }

// The box follows the target that is typed: an alert waits for a price that isn't there yet. It never follows the price, or OK would store
// another choice than the one just read.
void CDlgAlarmManual::Propose() {
    if (!GetDlgItemText(kTarget).empty()) m_targetDue = false;
    const bool isDirectionDue = m_directionDue && !m_directionChosen;
    if (!m_targetDue && !isDirectionDue) return;
    if (const std::string typed = GetDlgItemText(kSymbol); !m_quote || typed != m_quoted) {
        m_quote.reset();
        m_seen.reset();
        m_quoted = typed;
        if (const std::string symbol = QuotedSymbol(typed); !symbol.empty())
            m_quote = std::make_unique<AlarmQuote>(symbol, [this] { Propose(); });
    }
    CAlarm alarm = m_alarm;
    alarm.m_nField = FindQuoteFieldIdByName(GetDlgItemText(kField));
    const auto present = m_quote && m_quote->Set() ? m_quote->Present(alarm.m_nField) : std::nullopt;
    if (!present) return;
    alarm.m_nPriceType = m_quote->Set()->GetPriceType(alarm.m_nField);
    if (std::exchange(m_targetDue, false)) {
        m_proposedFor = m_quoted;
        m_proposed = EditableValue(m_quoted, alarm.m_nField, *present, alarm.m_nPriceType);
        SetDlgItemText(kTarget, m_proposed); // which asks for its direction
        static_cast<CEdit*>(GetDlgItem(kTarget))->SetSel(0, -1);
        return;
    }
    m_directionDue = false;
    const std::string target = GetDlgItemText(kTarget);
    const bool staysPending = m_mode == kPending && alarm.m_nField == m_alarm.m_nField;
    if (!m_seen && staysPending) m_seen = m_quote->Shown(alarm.m_nField);
    if (!CheckTarget(target, alarm))
        DirectionBox().SetCurSel((staysPending && m_seen ? SideOfChanged(alarm, target, *m_seen, *present) : alarm.SideOf(target, *present))
                                 == kAtOrBelow);
}

// The price of one stock says nothing about another.
bool CDlgAlarmManual::DropProposal(bool isOtherField) {
    const bool isOther = !IsSameSymbol(Trim(GetDlgItemText(kSymbol)), m_proposedFor) || (isOtherField && m_followsField);
    if (!isOther || m_proposed.empty() || GetDlgItemText(kTarget) != m_proposed) return false;
    m_proposed.clear();
    m_followsField = true;
    SetDlgItemText(kTarget, "");
    m_targetDue = true;
    Propose();
    return true;
}

// Whoever changes a triggered alert means to rearm it, so Enter does that from then on.
BOOL CDlgAlarmManual::OnCommandNotice(UINT id, int code, CWnd* control) {
    const auto self = weak_from_this().lock(); // the dialog may end under a message box
    const auto* other = dynamic_cast<CDlgAlarmManual*>(GetActiveWindow());
    const bool leavesOther = !m_takesKeys && code == CN_COMMAND && other && !other->m_getsKeysBack;
    const bool typed = code == EN_CHANGE && id == kTarget, chosen = code == CBN_SELCHANGE && id == kField;
    if ((code == EN_KILLFOCUS || code == CBN_KILLFOCUS) && IsBox(control)) m_lastBox = id;
    if (code == CBN_KILLFOCUS) m_onList.clear(); // the next letter is for another list
    if (IsWindowVisible()) {
        if (code == CBN_SELCHANGE && id == kDirection) m_directionChosen = true;
        if (code == EN_CHANGE && id == kSymbol) SetWindowText(Caption(m_mode, Upper(Trim(GetDlgItemText(kSymbol)))));
        const bool leavesSymbol = code == EN_KILLFOCUS && id == kSymbol;
        if (chosen || leavesSymbol) DropProposal(chosen);
        if (typed || chosen || (leavesSymbol && m_quote)) {
            m_directionDue = true;
            Propose();
        }
    }
    if (code == CBN_CLOSEUP && control == GetFocus()) Later(&CDlgAlarmManual::LeaveList); // else Tab leads on
    const bool edited = code == CBN_SELCHANGE ? id == kField || id == kDirection : typed && GetDlgItemText(kTarget) != m_values.target;
    if (edited && m_mode == kTriggered && IsWindowVisible()) SetDefID(IDREARM);
    const BOOL done = CDialog::OnCommandNotice(id, code, control);
    // Behind an answer, and what it tells, the next keys aren't meant for another dialog in which he had begun to write.
    if (!leavesOther || IsProgramClosing()) return done;
    CWnd* list = Frame().GetFrameWindow()->HiddenBy();
    (list ? list : Frame().GetFrameWindow())->SetActiveWindow();
    return done;
}

// ---- Its end

static constexpr char kDropsEdits[] =
    "Edits to a triggered alert are\r\nsaved only when one rearms it.\r\nThis is done so that the Triggered\r\n"
    "Alert List accurately reports events\r\nthat have occurred.";

uint64_t LastAlarmAnswer() { return s_answerTime; }

static void NoteAnswer() {
    s_answerTime = TickCount64();
    const MSG& input = CurrentMessage();
    s_answeredAt = input.message == WM_LBUTTONUP ? std::optional(input.pt) : std::nullopt;
}

void CDlgAlarmManual::Answer(int answer) {
    if (IsWindowVisible()) NoteAnswer();
    const auto tell = std::exchange(m_tellAnswer, nullptr);
    EndDialog(answer);
    if (tell) tell(answer);
}

void CDlgAlarmManual::OnOK() {
    if (m_mode != kTriggered) {
        if (DropProposal(false)) return GotoDlgCtrl(GetDlgItem(kTarget)); // he hasn't seen the new one
        TakeValues(true, [this] { Answer(IDOK); });
        return;
    }
    if (std::exchange(m_knowsOfDropped, true) || !HasEdits()) return Answer(IDCANCEL);
    ShowNotice(kDropsEdits, "Note");
    const std::string remark = std::exchange(m_values.comment, m_atOpening.comment);
    if (IsModified()) SetDefID(IDREARM); // a remark alone is about what has happened
    m_values.comment = remark;
    ReturnToBox(); // where Enter presses that button
}

// Of a triggered alert, Escape and the cross say no more than OK does.
void CDlgAlarmManual::OnCancel() { m_mode == kTriggered ? OnOK() : Answer(IDCANCEL); }

void CDlgAlarmManual::OnRearm() {
    TakeValues(true, [this] { Answer(IDREARM); });
}

void CDlgAlarmManual::OnGoThere() {
    const auto go = [this] {
        m_bGoThere = true;
        Frame().GetFrameWindow()->ComeInSight();
        Answer(m_mode == kTriggered ? IDCANCEL : IDOK);
    };
    if (m_mode != kTriggered) return TakeValues(false, go);
    const std::string question = std::string(kDropsEdits) + "\r\n\r\nThe active workspace and symbol\r\nwill now change.";
    if (!HasEdits() || MessageBox(question, "Note", MB_OKCANCEL) == IDOK) return go();
    ReturnToBox();
}

bool CDlgAlarmManual::IsModified() const {
    const Values &now = m_values, &before = m_atOpening;
    for (const auto text : {&Values::symbol, &Values::field, &Values::target, &Values::comment, &Values::sound, &Values::memo})
        if (CompareNoCase(now.*text, before.*text) != 0) return true;
    return std::tie(now.direction, now.showDialog, now.playSound, now.sendEmail)
           != std::tie(before.direction, before.showDialog, before.playSound, before.sendEmail);
}

// An alert that keeps its field needs no quote, so it can be edited and rearmed while the market is away.
void CDlgAlarmManual::TakeValues(bool confirmed, const Step& next) {
    if (!UpdateData()) return;
    const bool choosesSound = m_values.sound != m_atOpening.sound && GetDlgItem(kSoundFile)->IsWindowEnabled();
    if (const std::string refusal = choosesSound ? RefuseAlertSound(m_values.sound) : ""; !refusal.empty()) {
        if (!m_expanded) OnMoreLess();
        return Complain(kSoundFile, refusal);
    }
    CAlarm alarm = m_alarm;
    alarm.m_nCondition = ConditionOf(m_values);
    const auto condition = [](const Values& of) { return std::tie(of.field, of.direction, of.target); };
    const bool isOver = LastDay(alarm.m_lastDay).IsOver(), mayGoOn = isOver && EndedWithSplit(m_symbol, alarm);
    const bool isSet = m_mode == kTriggered || condition(m_values) != condition(m_atOpening); // a new comment alone sets nothing
    const bool beginsAnew = isOver && (isSet || (confirmed && mayGoOn));
    if (beginsAnew) {
        if (!mayGoOn) return Complain(kTarget, GetSymbolWithoutPrefix(m_symbol) + " has expired.");
        alarm.m_isOver = false;
        alarm.m_lastDay = 0;
    }
    if (m_mode != kNew && !beginsAnew && m_values.field == m_atOpening.field) {
        AlarmCheck check{.symbol = m_symbol};
        if (m_values.target != m_atOpening.target) check.complaint = CheckTarget(m_values.target, alarm);
        return Take(std::move(alarm), check, next);
    }
    alarm.m_nField = FindQuoteFieldIdByName(m_values.field);
    m_checker = std::make_unique<AlarmChecker>(m_values.symbol, alarm.m_nField, m_values.target);
    Await([=, this, values = m_values]() mutable {
        m_values = values; // as he has answered, whatever the quote proposes since
        const AlarmCheck check = std::exchange(m_checker, nullptr)->Check(alarm);
        Take(alarm, check, next);
    });
}

// He has answered, and goes on elsewhere while the quote is late.
void CDlgAlarmManual::Await(const Step& check) {
    if (m_checker->IsReady()) return check();
    NoteAnswer();
    SetTimer(kQuoteTimer, kQuoteTimerMs, [this, check] {
        if (!m_checker->IsReady() || IsMenuOpen()) return; // which a dialog that comes back would close
        KillTimer(kQuoteTimer);
        check();
    });
    StepAside();
}

void CDlgAlarmManual::Take(CAlarm alarm, const AlarmCheck& check, const Step& next) {
    constexpr UINT kCulprits[] = {kSymbol, kField, kTarget};
    if (check.complaint) return Complain(kCulprits[check.complaint->culprit], check.complaint->text);

    if (m_mode == kNew) { // the quote may have come only now, also that of a symbol which Enter has followed at once
        const bool isOther = m_values.symbol != (m_quoted.empty() ? m_atOpening.symbol : m_quoted);
        if (isOther && !m_directionChosen && check.presentValue)
            DirectionBox().SetCurSel(alarm.SideOf(m_values.target, *check.presentValue) == kAtOrBelow);
        else
            Propose();
        m_values.direction = DirectionBox().GetCurSel();
        alarm.m_nCondition = ConditionOf(m_values);
        (void)alarm.SetTarget(m_values.target); // which is rounded to its side
    }
    alarm.m_bTriggerOnNextUpdate = false;
    alarm.m_strComment = m_values.comment;
    alarm.m_strSound = m_values.sound;
    alarm.m_strEmailMemo = m_values.memo;
    alarm.SetDelivery(ALARM_EVENT_DIALOG, m_values.showDialog);
    alarm.SetDelivery(ALARM_EVENT_SOUND, m_values.playSound);
    alarm.SetDelivery(ALARM_EVENT_EMAIL, m_values.sendEmail);
    m_alarm = std::move(alarm);
    m_symbol = check.symbol;
    if (const std::string caution = CautionAboutTarget(m_values.target, m_alarm, check); !caution.empty()) Frame().SetNote(caution);
    next();
}

void CDlgAlarmManual::Complain(UINT control, const std::string& text) {
    if (!IsWindowVisible()) return ComeBack(control, text);
    ShowNotice(text);
    if (!m_hWnd) return;
    BringForward(); // he has clicked its button, and corrects it now
    GotoDlgCtrl(GetDlgItem(control));
}

// He may be typing elsewhere by now, so it opens as one that fires does, and tells the complaint itself.
void CDlgAlarmManual::ComeBack(UINT control, const std::string& complaint) {
    const auto tell = std::exchange(m_tellAnswer, nullptr); // this is no answer
    DestroyWindow();
    m_tellAnswer = tell;
    m_complaint = complaint;
    m_lastBox = control;
    m_rows = MakeRows();
    SetRows(m_rows, &m_values);
    m_takesKeys = false;
    Create(Frame().GetFrameWindow());
}
