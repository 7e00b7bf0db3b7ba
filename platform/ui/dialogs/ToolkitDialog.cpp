#include "platform/ui/dialogs/ToolkitDialog.h"

#include "platform/ui/dialogs/OwnerBlock.h"
#include "platform/ui/input/Input.h"
#include "platform/ui/window/Gallery.h"
#include "platform/ui/window/WindowPeer.h"

#include <QApplication>
#include <QDialog>
#include <QEventLoop>
#include <QMessageBox>

// A new parent makes a dialog forget its focus. The first button would get it, and with it Enter, whichever is the default.
static void PutOver(QDialog& dialog, QWidget& parent) {
    QWidget* const focus = dialog.focusWidget();
    dialog.setParent(&parent, dialog.windowFlags());
    if (focus) focus->setFocus();
}

// The toolkit's dialog that is in front, such as one for files. What it asks or tells belongs to it.
static QWidget* ToolkitDialogInFront() {
    QWidget* modal = QApplication::activeModalWidget();
    return modal ? modal : qobject_cast<QDialog*>(QApplication::activeWindow());
}

int RunToolkitDialog(QDialog& dialog, CWnd* owner) {
    CancelCapture();
    if (!qobject_cast<QMessageBox*>(&dialog)) gallery::KeepWhenFinished(dialog); // a box is named by its text
    if (QWidget* around = ToolkitDialogInFront()) {                              // one toolkit dialog over another
        PutOver(dialog, *around);
        dialog.setWindowModality(Qt::WindowModal);
        const OwnerBlock block(nullptr, &dialog);
        return dialog.exec();
    }
    if (!owner) owner = DefaultDialogOwner();
    if (owner && owner->IsWindowVisible()) {
        QWidget* parent = owner->Peer()->Widget()->window();
        PutOver(dialog, *parent);
        QObject::connect(parent, &QObject::destroyed, &dialog, [&dialog] { // a parent deletes its children, and this one is the caller's
            dialog.reject();
            dialog.setParent(nullptr);
        });
    }
    OwnerBlock block(owner, &dialog);
    QEventLoop loop;
    QObject::connect(&dialog, &QDialog::finished, &loop, &QEventLoop::quit);
    dialog.show();
    loop.exec();
    return dialog.result();
}
