// A dialog whose group "kFolded" is hidden until the user asks for it with the button "kOptions".
#pragma once
#include "platform/ui/include/AnswerKeys.h"
#include "platform/ui/include/Dialog.h"

class CFoldingDialog : public CDialog, public GuardedQuestion {
public:
    CFoldingDialog(UINT number, const std::string& title, std::span<const DlgRow> rows, void* record, CWnd* parent);
    static constexpr UINT kOptions = 1257, kFolded = 1258;
    bool IsUnread() const override { return m_keys.IsUnread(); }

protected:
    BOOL OnInitDialog() override;
    void OnShowWindow(BOOL show, UINT status) override;
    void OnActivate(UINT how, CWnd* other, BOOL minimized) override;
    BOOL PreTranslateMessage(MSG& message) override; // letters press its buttons, and may have been meant for the next symbol
    virtual UINT FirstButton() const = 0;            // the default, which has the focus

private:
    void ShowOptions(bool show);
    void ToggleOptions();
    bool m_folded = true;
    AnswerKeys m_keys;
};
