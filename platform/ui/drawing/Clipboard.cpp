#include "platform/ui/include/Clipboard.h"

#include "platform/qt.h"

#include <QApplication>
#include <QClipboard>

std::string GetCopiedText() { return FromQt(QApplication::clipboard()->text()); }
