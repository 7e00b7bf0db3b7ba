#include "platform/ui/dialogs/DialogEngine.h"

#include "platform/core/include/Services.h"
#include "platform/ui/dialogs/DialogKeys.h"
#include "platform/ui/dialogs/OwnerBlock.h"
#include "platform/ui/include/Button.h"
#include "platform/ui/include/WinApp.h"
#include "platform/ui/input/ClickSeries.h"
#include "platform/ui/input/Focus.h"
#include "platform/ui/input/Hands.h"
#include "platform/ui/window/Gallery.h"
#include "platform/ui/window/KeylessWindow.h"
#include "platform/ui/window/WindowOrder.h"
#include "platform/ui/window/WindowPeer.h"

#include <QApplication>
#include <QEvent>
#include <QEventLoop>
#include <QTimer>

#include <algorithm>

DialogEngine::DialogEngine(CDialog& dialog) : panel(dialog, dialog.m_rows, dialog.m_record), m_dialog(dialog) {}
DialogEngine::~DialogEngine() = default;

void DialogEngine::Release(std::unique_ptr<DialogEngine> engine) {
    if (!engine || !qApp) return;
    struct Later : QObject {
        std::unique_ptr<DialogEngine> engine;
    };
    auto* later = new Later;
    later->engine = std::move(engine);
    later->deleteLater();
}

CWnd* DialogEngine::FirstFocus(const CDialog& dialog) { return dialog.m_engine ? dialog.m_engine->panel.FirstFocus() : nullptr; }

CSize DialogEngine::Measure(CWnd& parent, std::span<const DlgRow> rows, int left) {
    CWnd page;
    if (!page.Create("", "", WS_CHILD, {left, 0, left + 10, 10}, &parent)) return {};
    DlgPanel panel(page, rows, nullptr);
    panel.Make();
    const CSize size = panel.NaturalSize();
    page.DestroyWindow();
    return size;
}

bool DialogEngine::Open(CDialog& dialog, DWORD style, DWORD exStyle, CWnd* parent, const CRect& place) {
    Release(std::move(dialog.m_engine));
    dialog.m_engine = std::make_unique<DialogEngine>(dialog);
    DialogEngine& engine = *dialog.m_engine;
    dialog.m_result = IDCANCEL;
    if (dialog.m_sizeable) style |= WS_THICKFRAME;
    if (!static_cast<CWnd&>(dialog).Create("Dialog", dialog.m_title, style, place, parent, 0, exStyle)) return false;

    engine.panel.Make();
    engine.defaultButton = engine.panel.DefaultButton();
    if (auto* button = dynamic_cast<CButton*>(dialog.GetDlgItem(engine.defaultButton))) button->SetButtonStyle(BS_DEFPUSHBUTTON);
    engine.FitContent(true);

    const HWND window = dialog.m_hWnd;
    const BOOL focusIsOurs = dialog.OnInitDialog();
    if (CWnd::FromWindowHandle(window) != &dialog || engine.m_ended) return false;
    engine.panel.UpdateEnabled();
    engine.FitContent(false);
    if (focusIsOurs && !(style & WS_CHILD))
        if (CWnd* first = engine.panel.FirstFocus()) FocusByKey(*first);
    return true;
}

// Around all controls. A second time only for what OnInitDialog has put into them, and only where it left size and place alone.
void DialogEngine::FitContent(bool first) {
    const bool child = m_dialog.GetStyle() & WS_CHILD;
    const CSize now = m_dialog.GetClientRect().Size(), natural = panel.NaturalSize();
    const CSize size{std::max(natural.cx, m_dialog.m_minSize.cx), std::max(natural.cy, m_dialog.m_minSize.cy)};
    if (child) return panel.Arrange(now, true);
    if (!first && (now != m_fitted || size == m_fitted)) return panel.Arrange(now);
    const bool moved = !first && m_dialog.GetWindowRect().TopLeft() != m_placed;
    m_fitted = size;
    m_arranging = true;
    m_dialog.SetWindowPos(nullptr, 0, 0, size.cx, size.cy, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
    if (m_dialog.m_sizeable) m_dialog.Peer()->Widget()->setMinimumSize(std::min(size.cx, natural.cx), std::min(size.cy, natural.cy));
    m_arranging = false;
    panel.Arrange(size);
    if (!moved) PutInPlace();
}

void DialogEngine::Refit() {
    const CRect outside = m_dialog.GetWindowRect(), inside = m_dialog.GetClientRect(); // its frame counts once it is shown
    const CSize size{std::max(panel.NaturalSize().cx, inside.Width()), panel.NaturalSize().cy};
    m_arranging = true;
    m_dialog.SetWindowPos(nullptr, 0, 0, size.cx + outside.Width() - inside.Width(), size.cy + outside.Height() - inside.Height(),
                          SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
    m_arranging = false;
    panel.Arrange(size);
}

void DialogEngine::PutInPlace() {
    if (m_dialog.m_place == CDialog::CenterOnOwner) m_dialog.CenterWindow();
    if (m_dialog.m_place != CDialog::NotCentered && !(m_dialog.GetStyle() & WS_CHILD)) {
        constexpr int kTitleBar = 32; // the desktop draws it above the rectangle
        const CRect rect = m_dialog.GetWindowRect();
        const bool overOwner = m_dialog.m_place == CDialog::CenterOnOwner;
        const CPoint near = overOwner ? rect.TopLeft() + CSize(rect.Width() / 2, rect.Height() / 2) : GetCursorPos();
        const CRect screen = GetMonitorRect(near);
        const CPoint centre = overOwner || m_dialog.m_place == CDialog::CenterOnMouse ? near : screen.CenterPoint();
        const int left = std::max(std::min(centre.x - rect.Width() / 2, screen.right - rect.Width()), screen.left);
        const int top = std::max(std::min(centre.y - rect.Height() / 2, screen.bottom - rect.Height()), screen.top + kTitleBar);
        m_dialog.SetWindowPos(nullptr, left, top, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
    }
    m_placed = m_dialog.GetWindowRect().TopLeft();
}

void DialogEngine::Sized(CSize client) {
    const bool child = m_dialog.GetStyle() & WS_CHILD;
    if (!m_arranging && (child || m_dialog.m_sizeable)) panel.Arrange(client, child);
}

static DialogEngine* s_innermost = nullptr; // the dialog whose loop is running

bool DialogEngine::IsOneEnding() { return s_innermost && s_innermost->m_ended; }

int DialogEngine::RunModal(CWnd* owner) {
    const HWND above = owner ? owner->m_hWnd : 0;
    QEventLoop loop;
    OwnerBlock block(owner, m_dialog.Peer()->Widget());
    m_loop = &loop;
    m_block = &block;
    m_modal = true;
    const int idle = AddIdleHook([this, above] {
        if (s_innermost == this) Idle(above);
    });
    DialogEngine* const outer = std::exchange(s_innermost, this);
    Show();
    if (!m_ended && !m_gone) loop.exec();
    s_innermost = outer;
    RemoveIdleHook(idle);
    m_loop = nullptr;
    m_block = nullptr;
    block.Lift(); // before the dialog goes, so that its owner can take the focus
    if (!m_gone) m_dialog.DestroyWindow();
    return m_dialog.m_result;
}

// It gets the keys now, and gives them back as it ends.
void DialogEngine::BorrowKeys() {
    if (!m_dialog.m_returnsKeys) return;
    m_returnsKeys = std::make_unique<OwnerBlock>(nullptr, m_dialog.Peer()->Widget(), m_dialog.m_getsKeysBack, m_dialog.m_isLookedUp);
}

void DialogEngine::RunBeside() {
    if (m_dialog.m_takesKeys) BorrowKeys();
    Show();
    // What is typed before the desktop has brought it to the front is meant for it, too.
    QWidget& window = *m_dialog.Peer()->Widget();
    if (m_dialog.m_takesKeys) NoteKeysTaker(window);
    if (const WindowPeer* first = m_returnsKeys && window.isVisible() ? WindowPeer::Of(window.focusWidget()) : nullptr)
        first->Wnd().SetFocus();
}

void DialogEngine::TakeKeys() {
    if (std::exchange(m_dialog.m_takesKeys, true)) return;
    BorrowKeys();
    ::TakeKeys(*m_dialog.Peer()->Widget());
    // KDE gives its title bar another button then, and makes room for it only as the width changes.
    const CSize size = m_dialog.GetWindowRect().Size();
    m_arranging = true;
    for (const int wider : {1, 0})
        m_dialog.SetWindowPos(nullptr, 0, 0, size.cx + wider, size.cy, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
    m_arranging = false;
}

void DialogEngine::StepAside() {
    m_isAside = true;
    m_dialog.ShowWindow(SW_HIDE);
    m_returnsKeys.reset();
    if (!m_dialog.m_takesKeys) KeepKeys();
}

void DialogEngine::Show() {
    QWidget& window = *m_dialog.Peer()->Widget();
    if (!m_dialog.m_takesKeys) LeaveKeys(window);
    if (!m_modal)
        m_framePresses = std::make_unique<WindowPresses>(
            window, desktop::WindowPart::Frame, [&window] { NoteFramePress(window); },
            [this, &window, leavesKeys = !m_dialog.m_takesKeys](QWidget* pulledFrom) {
                if (m_dialog.Peer()->IsBlocked()) return;
                if (!pulledFrom)
                    TakeKeys();
                else if (leavesKeys && pulledFrom != &window)
                    GiveKeys(*pulledFrom);
                NoteOrder(pulledFrom ? *pulledFrom : window, QEvent::MouseButtonRelease); // no widget has heard of it
            });
    if (!m_dialog.m_hidden) m_dialog.ShowWindow(m_dialog.m_takesKeys ? SW_SHOW : SW_SHOWNA);
    if (!m_dialog.m_takesKeys) ComeUnasked(window);
}

void DialogEngine::Idle(HWND owner) {
    if (m_ended || m_gone) return;
    if (m_dialog.m_hidden && !m_dialog.IsWindowVisible()) {
        m_dialog.m_hidden = false;
        m_dialog.ShowWindow(SW_SHOW);
    }
    if (owner) ::SendMessage(owner, WM_ENTERIDLE, 0, m_dialog.m_hWnd);
}

void DialogEngine::End(int code) {
    if (m_loop && !m_gone) gallery::KeepDialog(m_dialog); // one without a loop is destroyed while it still shows
    m_dialog.m_result = code;
    m_ended = true;
    if (m_loop) {
        m_block->Lift();
        m_loop->quit();
        if (!m_gone) m_dialog.ShowWindow(SW_HIDE);
    } else if (m_modal || !(m_isAside || m_dialog.GetStyle() & WS_VISIBLE))
        return; // ended while it was being made
    else {
        if (m_returnsKeys) m_dialog.ShowWindow(SW_HIDE);
        const bool leftKeys = !m_dialog.m_takesKeys && !m_isAside;
        m_dialog.DestroyWindow();
        if (leftKeys) KeepKeys();
    }
}

void DialogEngine::Gone() {
    m_gone = true;
    m_framePresses.reset();
    m_returnsKeys.reset();
    if (m_loop) m_loop->quit();
}
