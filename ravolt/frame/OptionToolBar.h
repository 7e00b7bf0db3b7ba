// The boxes that show and change the settings of the active option montage. It keeps none of them itself.
#pragma once
#include "ravolt/frame/Toolbars.h"
#include "ravolt/sheet/ExpirationPicker.h"

#include <deque>

class COptionToolBar : public CFlatToolBar {
public:
    COptionToolBar();
    bool Make(CWnd& frame);
    void FetchSettings(); // when a montage asks for it, and whenever the program is idle
    void OnUpdateCmdUI(CFrameWnd* target, BOOL disableIfNoHandler) override;
    BOOL PreTranslateMessage(MSG& message) override;

    bool m_hasBeenShown = false; // the first montage shows it; after that it is up to the user

private:
    BOOL OnCommandNotice(UINT id, int code, CWnd* control) override;
    void Host(CComboBox& box, UINT id, int width);

    COptionExpirationCheckedComboBox m_picker;
    std::deque<CComboBox> m_boxes; // in the order of MontageBoxes
};
