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

    // It comes with the first montage and goes with the last, unless the user wants it otherwise.
    enum class Habit { WithMontages, Always, Never }; // as it is stored
    void SetHabit(Habit habit);
    Habit GetHabit() const;
    void ComeAndGo(); // whenever the program is idle, and before a workspace takes the room that the bars leave

private:
    BOOL OnCommandNotice(UINT id, int code, CWnd* control) override;
    void Host(CComboBox& box, UINT id, int width);

    COptionExpirationCheckedComboBox m_picker;
    std::deque<CComboBox> m_boxes; // in the order of MontageBoxes
    Habit m_habit = Habit::WithMontages;
    bool m_wasShown = false, m_hadMontage = false;
};
