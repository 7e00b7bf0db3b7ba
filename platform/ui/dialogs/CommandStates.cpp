// Buttons in a window that stand for commands show the state of these, as menus do.
#include "platform/ui/include/Button.h"

namespace {

class ControlState : public CCmdUI {
public:
    explicit ControlState(CWnd& control) : m_control(control) { m_nID = control.GetDlgCtrlID(); }
    void Enable(BOOL on) override {
        CCmdUI::Enable(on);
        if (bool(on) != m_control.IsWindowEnabled()) m_control.EnableWindow(on);
    }
    void SetCheck(int state) override {
        if (auto* button = dynamic_cast<CButton*>(&m_control); button && button->GetCheck() != state) button->SetCheck(state);
    }
    void SetRadio(BOOL on) override { SetCheck(on); }
    void SetText(const std::string& text) override {
        if (m_control.GetWindowText() != text) m_control.SetWindowText(text);
    }

private:
    CWnd& m_control;
};

} // namespace

void CWnd::UpdateDialogControls(CCmdTarget* target, BOOL disableIfNoHandler) {
    std::vector<HWND> controls;
    for (CWnd* child : GetChildren()) controls.push_back(child->m_hWnd);
    for (HWND window : controls) {
        CWnd* control = FromWindowHandle(window);
        if (!control || !control->GetDlgCtrlID() || control->GetDlgCtrlID() == 0xFFFF) continue;
        ControlState state(*control);
        if (OnCmdMsg(state.m_nID, CN_UPDATE_COMMAND_UI, &state) || (target && target->OnCmdMsg(state.m_nID, CN_UPDATE_COMMAND_UI, &state)))
            continue;
        const auto* button = dynamic_cast<CButton*>(control);
        if (!disableIfNoHandler || !button || (button->GetStyle() & BS_TYPEMASK) > BS_DEFPUSHBUTTON) continue;
        CCmdInfo info;
        state.Enable(OnCmdMsg(state.m_nID, CN_COMMAND, nullptr, &info)
                     || (target && target->OnCmdMsg(state.m_nID, CN_COMMAND, nullptr, &info)));
    }
}
