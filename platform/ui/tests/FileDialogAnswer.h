// Lets a test act in the next file dialog.
#pragma once
#include "platform/core/include/MsgWnd.h"
#include "platform/ui/window/WindowPeer.h"

#include <QApplication>
#include <QFileDialog>

template <class F> void WhenFileDialogOpens(F work) {
    auto timer = std::make_shared<UINT>(0);
    *timer = SetThreadTimer(10, [timer, work] {
        for (QWidget* widget : QApplication::topLevelWidgets())
            if (auto* dialog = qobject_cast<QFileDialog*>(widget); dialog && dialog->isVisible()) {
                const auto run = work;
                KillThreadTimer(*timer);
                return run(*dialog);
            }
    });
}

// What the options below the files say.
inline std::vector<std::string> OptionTexts(const QFileDialog& dialog) {
    std::vector<std::string> texts;
    for (const QWidget* widget : dialog.findChildren<QWidget*>())
        if (WindowPeer* peer = WindowPeer::Of(widget); peer && peer->Widget() == widget) texts.push_back(peer->Wnd().GetWindowText());
    return texts;
}
