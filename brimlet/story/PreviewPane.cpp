#include "brimlet/story/PreviewPane.h"

#include "brimlet/base/commands.h"
#include "brimlet/query/HeadlineCommands.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Characters.h"
#include "platform/core/include/Process.h"

constexpr UINT kMarkReadTimer = 257, kOverdueTimer = 258, kOverdueMs = 500, kAwaitingTimer = 259;

constexpr std::pair<UINT, WebCommand> kStoryCommands[] = {
    {ID_PRINT_HEADLINE, WebCommand::PrintPreview},
    {ID_SAVE_HEADLINE, WebCommand::SaveAs},
    {ID_FIND, WebCommand::Find},
    {ID_SELECT_ALL, WebCommand::SelectAll},
};

CPreviewPane::CPreviewPane() {
    for (const auto& [id, command] : kStoryCommands) {
        BindCommand(id, id, CN_COMMAND, [this, command](UINT) {
            Exec(command);
            return TRUE;
        });
        BindUpdate(id, id, [this](CCmdUI& ui) { ui.Enable(HasStory()); });
    }
    for (const UINT id : {ID_FIND_NEXT, ID_FIND_PREVIOUS}) BindUpdate(id, id, [](CCmdUI& ui) { ui.Enable(FALSE); });
}

bool CPreviewPane::AcceptsRoutedCommand(UINT id) const {
    return std::ranges::any_of(kStoryCommands, [id](const auto& row) { return row.first == id; });
}

// ---- The window

int CPreviewPane::OnCreate(CREATESTRUCT& create) {
    if (CViewEx::OnCreate(create) == -1 || !m_banner.Create({}, this, kBannerId)) return -1;
    m_banner.Show(Document(), m_headline);
    return 0;
}

void CPreviewPane::OnSize(UINT kind, int cx, int cy) {
    constexpr int kLineHeight = 20;
    CViewEx::OnSize(kind, cx, cy);
    LayOut();
    const bool wasShut = std::exchange(m_pulledShut, cy < kLineHeight);
    if (wasShut != m_pulledShut && m_banner.m_hWnd) FollowHeadline();
}

void CPreviewPane::LayOut() {
    if (!m_banner.m_hWnd) return;
    const CRect client = GetClientRect();
    const bool banner = Setting(SettingId::PreviewBanner) && client.bottom >= 2 * CBannerPane::kHeight; // the story comes first
    const int top = banner ? CBannerPane::kHeight : 0;
    m_banner.ShowWindow(banner ? SW_SHOWNA : SW_HIDE);
    m_banner.MoveWindow(0, 0, client.right, top);
    if (m_story.m_hWnd) m_story.MoveWindow(0, top, client.right, client.bottom - top);
}

void CPreviewPane::OnShowWindow(BOOL show, UINT status) {
    CViewEx::OnShowWindow(show, status);
    m_hidden = !show;
    if (m_banner.m_hWnd) FollowHeadline();
}

void CPreviewPane::OnSetFocus(CWnd*) {
    if (m_navState != NavState::Blank && !m_overdue) m_story.SetFocus();
}

// From the story or the banner, which have no use for it: it begins a symbol, as on the headlines.
void CPreviewPane::OnChar(UINT character, UINT, UINT) {
    if (!IsKeyPressed(VK_CONTROL) && !IsKeyPressed(VK_MENU)) GetTopLevelFrame()->SendMessage(WM_CHAR, character);
}

void CPreviewPane::OnSysColorChange() {
    CViewEx::OnSysColorChange();
    m_banner.Show(Document(), m_headline);
}

void CPreviewPane::OnInitialUpdate() { ShowHeadline(Document().GetCurrentHeadline()); }

void CPreviewPane::OnUpdate(CView* sender, LPARAM hint, void* object) {
    switch (hint) {
    case kShowHeadline: {
        if (sender && sender->GetParentFrame() != GetParentFrame()) break;
        auto& request = *static_cast<HeadlineToShow*>(object);
        request.shown = ShowHeadline(request.headline);
        break;
    }
    case kHeadlineChanged: OnHeadlineChanged(*static_cast<NewsCursor*>(object)); break;
    case kMarkedUnread:
        if (!std::ranges::count(*static_cast<std::vector<int32_t>*>(object), ShownHeadline())) break;
        m_staysUnread = true;
        KillTimer(kMarkReadTimer);
        break;
    case kQueryPropertyChanged:
        if (static_cast<PropertyChange*>(object)->property == QueryProperty::State) RetryStory();
        break;
    case kSettingChanged: {
        const SettingId id = *static_cast<SettingId*>(object);
        if (id == SettingId::TimeInGmt) m_banner.Show(Document(), m_headline);
        if (id == SettingId::PreviewBanner) LayOut();
        break;
    }
    }
}

// ---- The headline

bool CPreviewPane::Read(int32_t headline) {
    const std::shared_ptr<NewsCursor> cursor = Document().OpenHeadlineCursor(headline);
    HeadlineRecord record;
    bool hasStory = false;
    if (!cursor || !cursor->ReadHeadline(record, hasStory)) return false;
    m_headline = record;
    m_hasStory = hasStory;
    return true;
}

bool CPreviewPane::ShowHeadline(int32_t headline) {
    if (headline == ShownHeadline()) return false;
    KillTimer(kMarkReadTimer);
    if (headline == kNoHeadline)
        m_headline.reset();
    else if (!Read(headline))
        return false;
    m_staysUnread = false;
    m_banner.Show(Document(), m_headline);
    FollowHeadline();
    return m_headline.has_value();
}

void CPreviewPane::OnHeadlineChanged(const NewsCursor& changed) {
    if (!m_headline || changed.FindRow(ShownHeadline()) < 0 || !Read(ShownHeadline())) return;
    FollowHeadline();
}

// After an outage a story that couldn't be had is there again, perhaps under another address.
void CPreviewPane::RetryStory() {
    if (!m_headline || m_navState == NavState::Loaded || Document().Link().State() != QueryState::Connected) return;
    if (m_navState == NavState::Failed) ShowStory("");
    if (Read(ShownHeadline())) FollowHeadline();
}

// A hidden pane loads nothing and marks nothing. One that is pulled shut keeps its story, which nobody reads there.
void CPreviewPane::FollowHeadline() {
    const bool showsStory = m_headline && m_hasStory && !m_hidden;
    ShowStory(showsStory ? m_headline->Text(HeadlineField::Location) : "");
    if (showsStory && !m_pulledShut && !m_staysUnread && !m_headline->Number(HeadlineField::Read))
        AwaitReading();
    else
        KillTimer(kMarkReadTimer);
}

void CPreviewPane::AwaitReading() {
    const int seconds = std::clamp(Setting(SettingId::MarkTimeout), 0, kSecondsPerDay);
    SetTimer(kMarkReadTimer, UINT(seconds) * 1000, [this] { MarkRead(); });
}

void CPreviewPane::MarkRead() {
    KillTimer(kMarkReadTimer);
    if (!IsWindowVisible() || m_overdue || m_navState == NavState::Failed) return;
    const int32_t headline = ShownHeadline();
    std::ignore = Document().Link().Execute(ForHeadlines(SetCommand(HeadlineField::Read, true), {&headline, 1}));
}

// ---- The story

// Without a story the view is hidden: its empty page would be white on a dark desktop.
void CPreviewPane::ShowStory(const std::string& address) {
    if (address == m_storyAddress) return;
    if (!m_story.m_hWnd) { // only now: starting the web engine would keep the first list waiting
        if (!m_story.Create({}, this, kStoryId)) return;
        LayOut();
    }
    m_storyAddress = address;
    m_navState = address.empty() ? NavState::Blank : NavState::Loading;
    m_overdue = false;
    m_awaiting.reset();
    KillTimer(kOverdueTimer);
    m_story.ShowWindow(address.empty() ? SW_HIDE : SW_SHOWNA);
    if (address.empty()) return m_story.SetHtml("");
    SetTimer(kOverdueTimer, kOverdueMs, [this] { OnStoryOverdue(); });
    m_story.Navigate(address);
}

// The old story stays for a moment, so that nothing flickers. While the server is silent it must not pass for the new headline's.
void CPreviewPane::OnStoryOverdue() {
    KillTimer(kOverdueTimer);
    m_overdue = true;
    const bool hadFocus = GetFocus() == &m_story || m_story.IsChild(GetFocus());
    m_story.ShowWindow(SW_HIDE);
    if (hadFocus) SetFocus();
}

// A page tells its title long before its last picture is there.
void CPreviewPane::OnStoryArrived() {
    KillTimer(kOverdueTimer);
    if (!std::exchange(m_overdue, false)) return;
    m_story.ShowWindow(SW_SHOWNA);
    if (GetFocus() == this) m_story.SetFocus();
    FollowHeadline(); // the time for reading begins now
}

// The load that the pane has asked for may be redirected, and the user may repeat it. Nothing else replaces the story.
bool CPreviewPane::OnBeforeNavigate(const std::string& address, bool clicked) {
    if (clicked) ShellOpen(address);
    return !clicked && (m_navState == NavState::Loading || address == m_story.GetLocationURL());
}

void CPreviewPane::OnDocumentComplete(const std::string& address) {
    if (m_navState == NavState::Blank || address == CWebView::kBlank) return;
    m_navState = NavState::Loaded;
    OnStoryArrived();
    if (m_awaiting) SetTimer(kAwaitingTimer, 0, [this] { ExecAwaiting(); }); // the engine doesn't go on before this notice has ended
}

void CPreviewPane::OnNavigateError(const std::string&) {
    if (m_navState == NavState::Blank) return;
    m_navState = NavState::Failed;
    m_awaiting.reset();
    OnStoryArrived();
}

void CPreviewPane::ExecAwaiting() {
    KillTimer(kAwaitingTimer);
    if (m_awaiting) Exec(*std::exchange(m_awaiting, {}));
}

void CPreviewPane::Exec(WebCommand command) {
    if (m_navState == NavState::Loading) {
        m_awaiting = command;
        return;
    }
    if (command == WebCommand::Find) return s_finder.OpenDialog(*this);
    constexpr char kSharpS = '\xDF'; // a letter without a capital
    std::string fileName = m_headline ? m_headline->Text(HeadlineField::Headline) : "";
    std::erase_if(fileName, [](char c) { return !IsDigit(c) && ToUpper(c) == ToLower(c) && c != ' ' && c != kSharpS; });
    m_story.Exec(command, fileName);
}

void CPreviewPane::Find(const CFindReplaceDialog& dialog) {
    if (!HasStory()) return TellNotFound();
    m_story.Find(dialog);
}
