#include "platform/ui/window/Gallery.h"

#include "platform/core/include/Services.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "platform/qt.h"
#include "platform/ui/include/PropertySheet.h"
#include "platform/ui/toolkit/PrivateCalls.h"
#include "platform/ui/window/PaintCycle.h"
#include "platform/ui/window/WindowPeer.h"

#include <QDialog>
#include <QDir>
#include <QGuiApplication>
#include <QRegularExpression>
#include <QWidget>

namespace gallery {

static std::string Folder() { return Environment("RAVOLT_PICTURES"); }

bool IsOpen() { return !Folder().empty(); }

// Without a display the toolkit's screen is so small that large dialogs scroll. Pictures, which a driven program is asked for too, show the
// smallest one that the suite is made for.
constexpr QRect kScreen(0, 0, 1280, 800);
static bool HasOwnScreen() {
    return (IsOpen() || !Environment("RAVOLT_DRIVE").empty()) && QGuiApplication::platformName() == QLatin1String("offscreen");
}

void SetUpScreen() {
    if (HasOwnScreen()) toolkit::SetScreen(kScreen);
}

void FillScreen(QWidget& maximized) {
    if (HasOwnScreen()) toolkit::SetWindowPlace(*maximized.windowHandle(), kScreen);
}

// "209 &Hotkey Workspaces..." is 209-Hotkey-Workspaces.png
static QString FileName(const std::string& name) {
    constexpr int kLongest = 80;
    const QStringList words = ToQt(name).remove(u'&').split(QRegularExpression(QStringLiteral("[^A-Za-z0-9]+")), Qt::SkipEmptyParts);
    return words.join(u'-').left(kLongest) + QLatin1String(".png");
}

void Keep(QWidget& widget, const std::string& name) {
    if (!IsOpen()) return;
    const QDir folder(ToQt(Folder()));
    if (!folder.mkpath(QStringLiteral(".")) || !widget.grab().save(folder.filePath(FileName(name))))
        OutputDebugString(Format("The picture of %s cannot be saved in %s", name, Folder()));
}

void KeepWhenFinished(QDialog& dialog) {
    if (IsOpen()) QObject::connect(&dialog, &QDialog::finished, [&dialog] { Keep(dialog, "common " + FromQt(dialog.windowTitle())); });
}

void KeepDialog(CWnd& window) {
    const auto* dialog = dynamic_cast<const CDialog*>(&window);
    if (!dialog || !window.Peer() || window.Peer()->parent || !window.IsWindowVisible() || !IsOpen()) return;
    const auto* sheet = dynamic_cast<const CPropertySheet*>(dialog);
    const CDialog* page = sheet ? sheet->GetActivePage() : nullptr;
    const std::string name = page ? Format("%u %s %s", page->Number(), window.GetWindowText(), page->Title())
                                  : Format("%u %s", dialog->Number(), window.GetWindowText());
    PaintCycle::RunNow();
    Keep(*window.Peer()->Widget(), name);
}

} // namespace gallery
