#include "platform/ui/include/Pictures.h"

#include "platform/core/include/File.h"
#include "platform/core/include/Text.h"
#include "platform/qt.h"
#include "platform/ui/drawing/CursorShape.h"
#include "platform/ui/drawing/PixelImage.h"
#include "platform/ui/include/DC.h"
#include "platform/ui/include/Pointer.h"
#include "platform/ui/style/Style.h"

#include <QApplication>
#include <QBuffer>
#include <QImage>
#include <QPainter>
#include <QSvgRenderer>

#include <map>

// Null when there is no such picture.
static QImage Render(const std::string& name, int width) {
    QSvgRenderer drawing(QStringLiteral(":/pictures/%1.svg").arg(ToQt(name)));
    QSize size = drawing.defaultSize();
    if (!drawing.isValid() || size.isEmpty()) return {};
    if (width > 0) size *= double(width) / size.width();
    QImage picture(size * ScreenScale(), QImage::Format_ARGB32_Premultiplied);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    drawing.render(&painter);
    painter.end();
    picture.setDevicePixelRatio(ScreenScale());
    return picture;
}

// The colours of the desktop may change while a picture is in use, so it keeps its object.
CBitmap* LoadBitmap(const std::string& name, int width) {
    struct Loaded {
        CBitmap bitmap;
        qint64 colours = 0;
    };
    static auto& all = *new std::map<std::pair<std::string, int>, Loaded>;
    Loaded& loaded = all[{name, width}];
    const qint64 colours = QApplication::palette().cacheKey();
    if (std::exchange(loaded.colours, colours) != colours) loaded.bitmap.SetImage(ImageFrom(Recolour(Render(name, width)).toImage()));
    return loaded.bitmap.IsValid() ? &loaded.bitmap : nullptr;
}

CBitmap LoadBitmapFile(const std::string& path, const std::string& otherwise) {
    constexpr int kLargest = 400; // a dialog beside a larger one would leave the screen
    CBitmap picture;
    if (!picture.LoadFile(path)) picture.SetImage(ImageFrom(Render(otherwise, 0)));
    const CSize size = picture.Size();
    if (std::max(size.cx, size.cy) > kLargest)
        picture.SetImage(ImageFrom(picture.Image()->Header().scaled(kLargest, kLargest, Qt::KeepAspectRatio, Qt::SmoothTransformation)));
    return picture;
}

CIcon* LoadIcon(const std::string& name, int size) {
    static auto& loaded = *new std::map<std::pair<std::string, int>, CIcon>;
    auto [at, isNew] = loaded.try_emplace({name, size});
    CIcon& icon = at->second;
    if (isNew) icon.bitmap.SetImage(ImageFrom(Render(name, size)));
    return icon.bitmap.IsValid() ? &icon : nullptr;
}

static std::unique_ptr<CCursor> MakeCursor(const QCursor& shape) {
    return std::make_unique<CCursor>(std::make_shared<const CursorShape>(CursorShape{shape}));
}

CCursor* LoadCursor(const std::string& name, CPoint hotSpot) {
    static auto& loaded = *new std::map<std::string, std::unique_ptr<CCursor>>;
    auto [at, isNew] = loaded.try_emplace(name);
    if (isNew)
        if (const QImage picture = Render(name, 0); !picture.isNull())
            at->second = MakeCursor(QCursor(QPixmap::fromImage(picture), hotSpot.x, hotSpot.y));
    return at->second.get();
}

CCursor* ComposePointer(std::span<const PointerPart> parts, CPoint hotSpot) {
    constexpr int kSide = 36;
    static auto& made = *new std::map<std::string, std::unique_ptr<CCursor>>;
    std::string name;
    for (const PointerPart& part : parts) name.append(part.picture).append(" ");
    std::unique_ptr<CCursor>& pointer = made[name];
    if (pointer) return pointer.get();

    QImage whole(QSize(kSide, kSide) * ScreenScale(), QImage::Format_ARGB32_Premultiplied);
    whole.setDevicePixelRatio(ScreenScale());
    whole.fill(Qt::transparent);
    QPainter painter(&whole);
    for (const PointerPart& part : parts)
        for (int dx = -1; dx <= 1; ++dx)
            for (int dy = -1; dy <= 1; ++dy) painter.drawImage(part.at.x + dx, part.at.y + dy, Render(part.picture, 0));
    painter.setCompositionMode(QPainter::CompositionMode_SourceIn);
    painter.fillRect(whole.rect(), Qt::white);
    painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
    for (const PointerPart& part : parts) painter.drawImage(part.at.x, part.at.y, Render(part.picture, 0));
    painter.end();
    pointer = MakeCursor(QCursor(QPixmap::fromImage(whole), hotSpot.x, hotSpot.y));
    return pointer.get();
}

CCursor* LoadStandardCursor(UINT id) {
    static constexpr struct {
        UINT id;
        Qt::CursorShape shape;
    } kShapes[] = {{IDC_ARROW, Qt::ArrowCursor},    {IDC_IBEAM, Qt::IBeamCursor},        {IDC_WAIT, Qt::WaitCursor},
                   {IDC_CROSS, Qt::CrossCursor},    {IDC_SIZENWSE, Qt::SizeFDiagCursor}, {IDC_SIZENESW, Qt::SizeBDiagCursor},
                   {IDC_SIZEWE, Qt::SizeHorCursor}, {IDC_SIZENS, Qt::SizeVerCursor},     {IDC_SIZEALL, Qt::SizeAllCursor},
                   {IDC_NO, Qt::ForbiddenCursor},   {IDC_HAND, Qt::PointingHandCursor}};
    static auto& made = *new std::map<UINT, std::unique_ptr<CCursor>>;
    auto [at, isNew] = made.try_emplace(id);
    if (isNew)
        for (const auto& row : kShapes)
            if (row.id == id) at->second = MakeCursor(QCursor(row.shape));
    return at->second.get();
}

bool CImageList::Create(int width, int height, COLORREF mask) {
    m_size = {width, height};
    m_mask = mask;
    m_images.clear();
    return width > 0 && height > 0;
}

int CImageList::Add(const CBitmap& strip) {
    if (!strip.IsValid() || m_size.cx <= 0) return -1;
    const int first = GetImageCount();
    const PixelImage& all = *strip.Image();
    const uint32_t hole = ToPixel(m_mask);
    const int width = m_size.cx * all.scale;
    for (int left = 0; left + width <= all.width; left += width) {
        auto part = std::make_shared<PixelImage>();
        part->Make(m_size, all.scale, 0);
        part->alpha = all.alpha || m_mask != kNoColor;
        for (int y = 0; y < std::min(part->height, all.height); ++y)
            for (int x = 0; x < width; ++x) {
                const uint32_t pixel = all.Row(y)[left + x];
                part->Row(y)[x] = m_mask != kNoColor && pixel == hole ? 0 : pixel;
            }
        m_images.emplace_back().SetImage(std::move(part));
    }
    return first;
}

bool SavePicture(const CBitmap& bitmap, const std::string& path, const std::string& format, int quality) {
    if (!bitmap.IsValid()) return false;
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    if (!AtScale(bitmap.Image(), 1)->Header().save(&buffer, Upper(format).c_str(), CompareNoCase(format, "png") ? quality : -1))
        return false;
    CSafeFile file;
    return file.Open(path, CFile::modeWrite | CFile::modeCreate) && file.Write(buffer.data().constData(), int(buffer.size()))
           && file.Commit();
}
