#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "platform/qt.h"
#include "platform/ui/include/CommonDialogs.h"

#include <QPointer>
#include <QTextBrowser>
#include <QUrl>

namespace {

constexpr char kContents[] = "index.html";

// map.txt: a number and a page a line
std::string PageOf(const std::string& folder, DWORD context) {
    std::string text;
    if (context && ReadWholeFile(PathJoin(folder, "map.txt"), text))
        for (const std::string& line : Split(text, '\n')) {
            const std::vector<std::string> words = Split(Trim(line), ' ', false);
            if (words.size() == 2 && DWORD(ParseInt(words[0])) == context && FileExists(PathJoin(folder, words[1]))) return words[1];
        }
    return kContents;
}

} // namespace

void HtmlHelp(DWORD context, UINT) {
    const std::string folder = ProgramPath() + ".chm/";
    if (!FileExists(PathJoin(folder, kContents))) {
        AfxMessageBox("The help pages are not installed.");
        return;
    }
    static QPointer<QTextBrowser> viewer;
    if (!viewer) {
        viewer = new QTextBrowser;
        viewer->setAttribute(Qt::WA_DeleteOnClose);
        viewer->setOpenExternalLinks(false);
        viewer->resize(760, 640);
        viewer->setWindowTitle(QStringLiteral("Help"));
    }
    viewer->setSource(QUrl::fromLocalFile(QString::fromStdString(NativePath(PathJoin(folder, PageOf(folder, context))))));
    viewer->show();
    viewer->raise();
    viewer->activateWindow();
}
