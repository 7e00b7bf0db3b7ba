#include "platform/ui/dialogs/DialogKeys.h"

#include "platform/core/include/Characters.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/qt.h"
#include "platform/ui/controls/PeerOf.h"
#include "platform/ui/include/Button.h"
#include "platform/ui/include/Edit.h"
#include "platform/ui/include/ListBox.h"
#include "platform/ui/window/LayerMessages.h"

#include <QVariant>

#include <algorithm>

static bool IsRadio(CWnd& control) { return control.SendMessage(WM_GETDLGCODE) & DLGC_RADIOBUTTON; }

// In the order of their making; of radio buttons that belong together only the chosen one. Pages inside the window take part.
static void GatherStops(CWnd& window, std::vector<CWnd*>& stops) {
    std::vector<CWnd*> radios;
    const auto flush = [&] {
        if (radios.empty()) return;
        const auto chosen = std::find_if(radios.begin(), radios.end(), [](CWnd* radio) { return radio->SendMessage(BM_GETCHECK) != 0; });
        stops.push_back(chosen == radios.end() ? radios.front() : *chosen);
        radios.clear();
    };
    const std::vector<CWnd*> children = window.GetChildren();
    for (auto at = children.rbegin(); at != children.rend(); ++at) {
        CWnd& child = **at;
        const bool radio = IsRadio(child);
        if (!radio || (child.GetStyle() & WS_GROUP)) flush();
        if (!child.IsWindowVisible() || !child.IsWindowEnabled()) continue;
        if (child.GetExStyle() & WS_EX_CONTROLPARENT)
            GatherStops(child, stops);
        else if (child.GetStyle() & WS_TABSTOP)
            (radio ? radios : stops).push_back(&child);
    }
    flush();
}

CWnd* NextTabStop(CWnd& dialog, CWnd* from, bool back) {
    std::vector<CWnd*> stops;
    GatherStops(dialog, stops);
    if (stops.empty()) return nullptr;
    const auto at = std::find_if(stops.begin(), stops.end(), [from](CWnd* stop) { return stop == from || stop->IsChild(from); });
    if (at == stops.end()) return back ? stops.back() : stops.front();
    const auto place = size_t(at - stops.begin());
    return stops[(place + (back ? stops.size() - 1 : 1)) % stops.size()];
}

// It may be too long for the box. Whoever writes several lines goes on where he was.
static bool HoldsOneLine(const CEdit& edit) {
    return !(edit.GetStyle() & ES_MULTILINE) || !(edit.GetStyle() & (ES_WANTRETURN | ES_READONLY));
}

void FocusByKey(CWnd& control) {
    QWidget* widget = control.Peer() ? control.Peer()->Widget() : nullptr;
    if (!widget) return;
    widget->window()->setAttribute(Qt::WA_KeyboardFocusChange);
    const HWND window = control.m_hWnd;
    control.SetFocus();
    CWnd* still = CWnd::FromWindowHandle(window);
    if (auto* edit = dynamic_cast<CEdit*>(still); edit && HoldsOneLine(*edit)) edit->SetSel(0, -1);
    if (auto* choice = dynamic_cast<CComboBox*>(still)) choice->SetEditSel(0, -1);
}

// ---- Underlined letters

static bool HasLetter(const QString& text, QChar letter) {
    for (int i = 0; i + 1 < text.size(); ++i) {
        if (text[i] != u'&') continue;
        if (text[i + 1] != u'&') return text[i + 1].toUpper() == letter;
        ++i;
    }
    return false;
}

static void GatherLettered(CWnd& window, QChar letter, std::vector<CWnd*>& found) {
    const std::vector<CWnd*> children = window.GetChildren();
    for (auto at = children.rbegin(); at != children.rend(); ++at) {
        CWnd& child = **at;
        if (!child.IsWindowVisible() || !child.IsWindowEnabled()) continue;
        const QVariant label = child.Peer()->Widget() ? child.Peer()->Widget()->property("label") : QVariant();
        if (HasLetter(label.isValid()                  ? label.toString()
                      : dynamic_cast<CButton*>(&child) ? ToQt(child.GetWindowText())
                                                       : QString(),
                      letter))
            found.push_back(&child);
        if (child.GetExStyle() & WS_EX_CONTROLPARENT) GatherLettered(child, letter, found);
    }
}

static bool PressLetter(CWnd& dialog, QChar letter) {
    std::vector<CWnd*> found;
    GatherLettered(dialog, letter, found);
    if (found.empty()) return false;
    CWnd* focus = CWnd::GetFocus();
    const auto now = std::find(found.begin(), found.end(), focus);
    CWnd* next = now == found.end() || now + 1 == found.end() ? found.front() : *(now + 1); // several with one letter take turns
    const HWND window = next->m_hWnd;
    FocusByKey(*next);
    if (auto* button = dynamic_cast<CButton*>(CWnd::FromWindowHandle(window)); button && found.size() == 1) button->Click();
    return true;
}

// ---- The keys

// Buttons have no use for letters, so there they work without Alt.
static bool TakesNoLetters(const CWnd& dialog, CWnd* target) { return target == &dialog || dynamic_cast<CButton*>(target); }

static void Press(CWnd& dialog, UINT id) {
    if (CWnd* button = dialog.GetDescendantWindow(id); button && dynamic_cast<CButton*>(button)) {
        if (button->IsWindowEnabled())
            button->SendMessage(BM_CLICK);
        else
            MessageBeep(0);
    } else
        dialog.SendMessage(WM_COMMAND, id);
}

bool TranslateDialogKey(CWnd& dialog, const MSG& message, UINT defaultButton) {
    CWnd* target = CWnd::FromWindowHandle(message.hwnd);
    if (!target || (target != &dialog && !dialog.IsChild(target))) return false;
    const auto key = UINT(message.wParam);
    if (message.message == WM_SYSKEYDOWN) return (IsUpper(key) || IsDigit(key)) && PressLetter(dialog, QChar(key));
    if (message.message != WM_KEYDOWN) return false;
    if ((IsUpper(key) || IsDigit(key)) && !IsKeyPressed(VK_CONTROL))
        return TakesNoLetters(dialog, target) && PressLetter(dialog, QChar(key));
    const auto wants = target == &dialog ? 0 : target->SendMessage(WM_GETDLGCODE, key);
    switch (key) {
    case VK_TAB: {
        if ((wants & DLGC_WANTTAB) || IsKeyPressed(VK_CONTROL)) return false;
        if (CWnd* next = NextTabStop(dialog, target, IsKeyPressed(VK_SHIFT))) FocusByKey(*next);
        return true;
    }
    case VK_RETURN: {
        if (wants & DLGC_WANTALLKEYS) return false;
        if (wants & (DLGC_DEFPUSHBUTTON | DLGC_UNDEFPUSHBUTTON))
            target->SendMessage(BM_CLICK);
        else
            Press(dialog, defaultButton ? defaultButton : UINT(IDOK));
        return true;
    }
    case VK_ESCAPE:
        if (wants & DLGC_WANTALLKEYS) return false;
        Press(dialog, IDCANCEL);
        return true;
    case VK_F1: {
        HELPINFO info;
        info.iCtrlId = int32_t(target->GetDlgCtrlID());
        info.hItemHandle = target->m_hWnd;
        info.MousePos = GetCursorPos();
        target->SendMessage(WM_HELP, 0, LPARAM(&info));
        return true;
    }
    }
    return false;
}
