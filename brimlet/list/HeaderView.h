// The list of a query's headlines with its panes and commands. It deletes itself with its window.
// A command never changes a row: it tells the news library, whose report then brings a new cursor.
#pragma once
#include "brimlet/documents/HeaderDoc.h"
#include "brimlet/documents/ViewEx.h"
#include "brimlet/list/HeadlineTable.h"
#include "brimlet/list/Panes.h"

class CHeaderView : public CViewEx, public HeadlineList {
public:
    CHeaderView();

    CHeadlineTable& Table() { return m_table; }
    void Refresh(CHeadlineTable::Successor successor = CHeadlineTable::Successor::SameRow); // takes the query's present headlines

    bool IsAlertEnabled() const override { return m_alertEnabled; }
    void SetAlertEnabled(bool enabled) override;
    int SelectHeadline(int32_t headline, bool ensureVisible) override;
    int ListedCount() const override { return m_table.Rows().Count(); }
    const ListOptions& Options() const override { return m_options; }
    void SetOptions(const ListOptions& options) override;

    void OnInitialUpdate() override;
    void OnUpdate(CView* sender, LPARAM hint, void* object) override;
    BOOL PreTranslateMessage(MSG& message) override;

private:
    struct CommandRule;
    static std::span<const CommandRule> Commands();
    void BindCommands();
    bool AcceptsRoutedCommand(UINT id) const override;

    int OnCreate(CREATESTRUCT& create) override;
    void OnDestroy() override;
    void OnSize(UINT kind, int cx, int cy) override;
    void OnSetFocus(CWnd* old) override;
    void OnContextMenu(CWnd* window, CPoint screen) override;

    CHeaderDoc& ListDocument() const { return static_cast<CHeaderDoc&>(Document()); }
    void LayOut();
    void OnPropertyChanged(QueryProperty property);
    void OnSettingChanged(SettingId id);
    void TakeQueryText();
    void RefreshSoon();
    void OnRefreshTimer();
    void TakeDueRows();
    void ShowState();
    void SelectRow(int row); // and scrolls to it; -1: none
    void FollowFocus();
    void ShowFocusedStory();
    LRESULT OnOpenQuery(WPARAM itemName, LPARAM);

    void OnRowChanged(NMHDR&, LRESULT&) { FollowFocus(); }
    void OnClick(NMHDR& notice, LRESULT&);
    void OnDoubleClick(NMHDR&, LRESULT&);
    void OnColumnClick(NMHDR& notice, LRESULT&);

    void FilterChanged();
    void OrderChanged();
    void ApplyToSelection(const std::string& command);
    void MarkUnread();
    void ToggleFlags();
    void DeleteSelection();
    int FlaggedInSelection() const;
    void OpenFocused();
    void ShowProperties();
    void ShowColumnsSheet();
    void FindAgain(bool down);
    void Find(const CFindReplaceDialog& dialog) override { FindNext(dialog.SearchDown()); }
    void FindNext(bool down);

    CHeadlineTable m_table;
    CToolbarPane m_toolbarPane;
    CFilterPane m_filterPane;
    ListOptions m_options = ListOptions::Load();
    std::optional<HeadlineField> m_menuField; // of the column whose header was last clicked with the right button
    uint64_t m_deletedAt = 0;
    std::string m_queryText;
    int32_t m_previewed = kNoHeadline;
    std::vector<int32_t> m_readBefore; // among unread headlines, and still selected with the previewed one
    std::vector<int32_t> m_justMarked; // by a command, and still selected: the next one may take it back
    bool m_alertEnabled = false, m_refreshDue = false, m_storyDue = false;
};
