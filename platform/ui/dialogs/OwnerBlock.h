// While a dialog or message box is open the windows that it belongs to take no input, nor do their floating bars; all others stay usable.
// Whoever activates a blocked one gets the dialog instead, and so do its keys.
#pragma once
#include "platform/ui/include/Wnd.h"

#include <QObject>
#include <QPointer>
#include <QWidget>

class OwnerBlock : public QObject {
public:
    OwnerBlock(CWnd* owner, QWidget* dialog);
    ~OwnerBlock() override { Lift(); }
    void Lift(); // before the dialog goes, so that its owner can take the focus
    QWidget* Dialog() const { return m_dialog; }
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    void Block(CWnd& wnd);
    bool Blocks(HWND window) const;
    QWidget* Front() const;
    bool PassKeyOn(const QWidget& widget, QEvent& event) const;

    QPointer<QWidget> m_dialog;
    std::vector<HWND> m_blocked;
};

// After a dialog the window that had the keys before has them again. It gets them while the dialog still shows: once that is gone the
// desktop would choose, and may take any other window of the program, and the next Delete with it.
class KeysBack : public QObject {
public:
    explicit KeysBack(QWidget& dialog); // as it is about to open

private:
    void Give(const QWidget& dialog);

    const QPointer<QWidget> m_before;
};

// Whom a dialog without a parent belongs to: the main window's last active pop-up.
CWnd* DefaultDialogOwner();
