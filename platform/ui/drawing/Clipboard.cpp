#include "platform/ui/include/Clipboard.h"

#include "platform/qt.h"

#include <QApplication>
#include <QClipboard>
#include <QImage>
#include <QMimeData>

constexpr QLatin1String kSubjectType{"application/x-ravolt-subject"};

std::string GetCopiedText() { return FromQt(QApplication::clipboard()->text()); }

void AddPictureSubject(const std::string& text) {
    auto* data = new QMimeData; // the clipboard owns it
    data->setImageData(QApplication::clipboard()->image());
    data->setData(kSubjectType, QByteArray::fromStdString(text));
    QApplication::clipboard()->setMimeData(data);
}

std::string GetPictureSubject() {
    const QMimeData* data = QApplication::clipboard()->mimeData();
    return data ? data->data(kSubjectType).toStdString() : "";
}
