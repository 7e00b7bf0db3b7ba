// A dialog whose lower part, everything below the button "Options", is folded away at first.
#pragma once
#include "platform/ui/include/Dialog.h"

class CFoldingDialog : public CDialog {
public:
    CFoldingDialog(UINT number, const std::string& title, std::span<const DlgRow> rows, void* record, CWnd* parent);
    static constexpr UINT kOptions = 1257;

protected:
    BOOL OnInitDialog() override;
    virtual void OnFolded() {} // or unfolded

private:
    void ToggleOptions();
    int m_fullHeight = 0;
    bool m_collapsed = false;
};
