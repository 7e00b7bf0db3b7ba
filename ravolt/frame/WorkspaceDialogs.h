// Questions around workspaces and the arrangement of windows.
#pragma once
#include "platform/core/include/Services.h"
#include "ravolt/base/FoldingDialog.h"

#include <array>
#include <functional>

class CListBox;

class CDlgSaveWorkspace : public CFoldingDialog { // ends with IDYES, IDNO or IDCANCEL, which leaves the option as it was
public:
    CDlgSaveWorkspace(const std::string& question, int option, CWnd* parent = nullptr);
    int32_t m_option;

protected:
    BOOL OnInitDialog() override;
    UINT FirstButton() const override { return IDYES; }

private:
    void Answer(UINT button);
    std::string m_question;
};

class CDlgHotkeyWorkspaces : public CDialog {
public:
    CDlgHotkeyWorkspaces(const std::array<std::string, 20>& paths, CWnd* parent = nullptr);
    std::array<std::string, 20> m_paths;
    std::string m_goTo; // to be opened after OK
    std::function<void(const std::string& old, const std::string& name)> m_onRenamed;

protected:
    BOOL OnInitDialog() override;

private:
    CListBox& List();
    std::string Line(int slot) const;
    void Assign(const std::string& path); // to the selected slot
    void FollowFile(const std::string& old, const std::string& name);
    void UpdateButtons();
    void OnUseCurrent();
    void OnBrowse();
    void OnDelete() { Assign(""); }
    void OnGoThere();
};

enum Arrangement {
    kLeftToRight = 11,
    kRightToLeft,
    kTopToBottom,
    kBottomToTop, // they exchange their places
    kLeftEdges,
    kRightEdges,
    kTopEdges,
    kBottomEdges, // with the first one's
    kSizeOfFirst,
    kSizeOfLast
};

// Ends with an Arrangement, or IDCANCEL.
class CDlgWindowArrange : public CDialog {
public:
    explicit CDlgWindowArrange(CWnd* parent = nullptr);
};
