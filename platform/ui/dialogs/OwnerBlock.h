// While a dialog or message box is open the windows that it belongs to take no input, nor do their floating bars; all others stay usable.
// Whoever activates a blocked one gets the newest dialog over it instead, and so do its keys.
// After the dialog the window that had the keys before has them again. It gets them while the dialog still shows: once that is gone the
// desktop would choose, and may take any other window of the program, and the next Delete with it.
#pragma once
#include "platform/ui/include/Wnd.h"

#include <QObject>
#include <QPointer>
#include <QWidget>

class OwnerBlock : public QObject {
public:
    OwnerBlock(CWnd* owner, QWidget* dialog, bool getsKeysBack = true, bool isLookedUp = false); // as it is about to open
    ~OwnerBlock() override { Lift(); }
    void Lift(); // before the dialog goes, so that its owner can take the focus
    QWidget* Dialog() const { return m_dialog; }
    static CWnd* DialogOver(const CWnd& blocked);   // the newest of the layer's own that blocks it, or null
    static void KeepInSight(const QWidget& raised); // the newest dialog, if this window now covers it
    bool eventFilter(QObject* object, QEvent* event) override;
    void timerEvent(QTimerEvent*) override;

private:
    void ReturnTo(QWidget* before);
    void Block(CWnd& wnd);
    static OwnerBlock* NewestOver(HWND window);
    static QWidget& Front(QWidget& window);
    static QWidget* Question();
    static void NoteClick(QWidget& window, bool isDouble);
    static bool PassKeyOn(QWidget& widget, QEvent& event);
    void GiveKeysBack(const QWidget& dialog);

    QPointer<QWidget> m_dialog, m_before;
    const bool m_getsKeysBack, m_isLookedUp;
    std::vector<HWND> m_blocked; // some by older dialogs, too
};

// Whom a dialog without a parent belongs to: the main window's last active pop-up.
CWnd* DefaultDialogOwner();
