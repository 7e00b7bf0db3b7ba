// A dialog while it has a window: its controls, its place, and the loop that a modal one runs.
#pragma once
#include "platform/ui/dialogs/DlgPanel.h"
#include "platform/ui/window/SurfacePeer.h"

#include <memory>

class QEventLoop;

class DialogEngine {
public:
    explicit DialogEngine(CDialog& dialog);
    ~DialogEngine();

    // Window, controls and OnInitDialog; pages are children of their sheet. False when the dialog has ended itself meanwhile.
    static bool Open(CDialog& dialog, DWORD style, DWORD exStyle, CWnd* parent, const CRect& place = {0, 0, 10, 10});
    static CSize Measure(CWnd& parent, std::span<const DlgRow> rows, int left = 0); // of a page that isn't open yet
    static CWnd* FirstFocus(const CDialog& dialog);
    static void Release(std::unique_ptr<DialogEngine> engine); // once none of its controls can be in the middle of something

    static bool IsOneEnding(); // a modal dialog is gone from the screen, but its caller has not got the answer yet

    int RunModal(CWnd* owner);
    void RunBeside();
    void TakeKeys();
    void StepAside();
    void End(int code);
    void Gone(); // the window has been destroyed
    void Sized(CSize client);

    DlgPanel panel;
    UINT defaultButton = 0;
    void Refit(); // where it stands, as high as what is shown

private:
    void FitContent(bool first);
    void PutInPlace();
    void Idle(HWND owner);
    void BorrowKeys();
    void Show();

    CDialog& m_dialog;
    QEventLoop* m_loop = nullptr;
    class OwnerBlock* m_block = nullptr;
    std::unique_ptr<OwnerBlock> m_returnsKeys;           // of one that runs beside the main window
    std::unique_ptr<class WindowPresses> m_framePresses; // likewise
    CSize m_fitted;
    CPoint m_placed;
    bool m_ended = false, m_modal = false, m_gone = false, m_arranging = false, m_isAside = false;
};

class DialogPeer : public SurfacePeer {
public:
    DialogPeer(CWnd& wnd, DialogEngine& engine);
    void Retire() override;
    void MoveTo(const CRect& rect) override;
    LRESULT Default(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    DialogEngine* m_engine;
    bool m_frameSeen = false;
};
