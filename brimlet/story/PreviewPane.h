// One headline with its story: below a list, whose focus it follows, or alone in a window. It deletes itself with its window.
#pragma once
#include "brimlet/documents/ViewEx.h"
#include "brimlet/story/BannerPane.h"

class CPreviewPane : public CViewEx, private WebListener {
public:
    static constexpr UINT kStoryId = 59901, kBannerId = 59902;

    CPreviewPane();

    bool ShowHeadline(int32_t headline); // false when it is the shown one or can't be read
    int32_t ShownHeadline() const { return m_headline ? m_headline->Number(HeadlineField::Id) : kNoHeadline; }

    void OnInitialUpdate() override;
    void OnUpdate(CView* sender, LPARAM hint, void* object) override;

private:
    enum class NavState { Blank, Loading, Loaded, Failed };

    bool AcceptsRoutedCommand(UINT id) const override;
    int OnCreate(CREATESTRUCT& create) override;
    void OnSize(UINT kind, int cx, int cy) override;
    void OnShowWindow(BOOL show, UINT status) override;
    void OnSetFocus(CWnd* old) override;
    void OnChar(UINT character, UINT repeat, UINT flags) override;
    void OnSysColorChange() override;

    bool OnBeforeNavigate(const std::string& address, bool clicked) override;
    void OnTitleChange(const std::string&) override { OnStoryArrived(); }
    void OnDocumentComplete(const std::string& address) override;
    void OnNavigateError(const std::string& address) override;

    [[nodiscard]] bool Read(int32_t headline);
    void OnHeadlineChanged(const NewsCursor& changed);
    void RetryStory();
    void FollowHeadline();
    void ShowStory(const std::string& address);
    void OnStoryOverdue();
    void OnStoryArrived();
    void AwaitReading();
    void MarkRead();
    void LayOut();
    void Exec(WebCommand command); // once the story has come
    void Find(const CFindReplaceDialog& dialog) override;
    bool HasStory() const { return m_navState == NavState::Loaded || m_navState == NavState::Loading; }
    void ExecAwaiting();

    CBannerPane m_banner;
    CWebView m_story{{.scripts = false, .history = false}, this};
    std::optional<HeadlineRecord> m_headline;
    bool m_hasStory = false;
    bool m_staysUnread = false; // he has marked it so, and chosen no other since
    bool m_hidden = false;      // by single preview mode
    bool m_pulledShut = false;  // not a line of the story can be seen
    bool m_overdue = false;     // the view still holds the story before, and is hidden
    std::string m_storyAddress; // what the view was asked for; empty while it is blank
    NavState m_navState = NavState::Blank;
    std::optional<WebCommand> m_awaiting; // the story, to be given to it
};
