#include "platform/ui/include/Clipboard.h"

#include "platform/qt.h"
#include "platform/ui/drawing/PixelImage.h"
#include "platform/ui/include/GdiObjects.h"

#include <QApplication>
#include <QClipboard>
#include <QImage>
#include <QMimeData>

constexpr QLatin1String kSubjectType{"application/x-ravolt-subject"};

std::string GetCopiedText() { return FromQt(QApplication::clipboard()->text()); }

void CopyPicture(const CBitmap& picture, const std::string& subject) {
    if (!picture.IsValid()) return;
    auto* data = new QMimeData; // the clipboard owns it
    data->setImageData(picture.Image()->Header().copy());
    if (!subject.empty()) data->setData(kSubjectType, QByteArray::fromStdString(subject));
    QApplication::clipboard()->setMimeData(data);
}

std::string GetPictureSubject() {
    const QMimeData* data = QApplication::clipboard()->mimeData();
    return data ? data->data(kSubjectType).toStdString() : "";
}
