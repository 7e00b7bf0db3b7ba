#include "platform/ui/include/GdiObjects.h"

#include "platform/core/include/Bytes.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Text.h"
#include "platform/qt.h"
#include "platform/ui/drawing/FontFace.h"
#include "platform/ui/drawing/PixelImage.h"
#include "platform/ui/style/Colors.h"

#include <QImageReader>

#include <cmath>
#include <cstring>

CBrush::CBrush(const CBitmap& pattern) { CreatePatternBrush(pattern); }

bool CBrush::CreatePatternBrush(const CBitmap& pattern) {
    if (!pattern.IsValid()) return false;
    m_kind = Pattern;
    m_image = std::make_shared<PixelImage>(*pattern.Image()); // as it is now
    m_image->onChange = nullptr;
    return true;
}

bool CFont::CreateFontIndirect(const LOGFONT& description) {
    m_face = FontFace::Get(description);
    return true;
}

bool CFont::CreatePointFont(int tenths, const std::string& face) {
    LOGFONT description;
    description.lfHeight = -MulDiv(tenths, 96, 720);
    face.copy(description.lfFaceName, sizeof description.lfFaceName - 1);
    return CreateFontIndirect(description);
}

bool CFont::GetLogFont(LOGFONT& out) const {
    if (m_face) out = m_face->description;
    return m_face != nullptr;
}

static bool MakeBlack(std::shared_ptr<PixelImage>& image, int width, int height, int scale) {
    if (width <= 0 || height <= 0 || int64_t(width) * height > (1 << 28) / (scale * scale)) return false;
    image = std::make_shared<PixelImage>();
    image->Make({width, height}, scale, 0xFF000000);
    return true;
}

bool CBitmap::CreateCompatibleBitmap(int width, int height) { return MakeBlack(m_image, width, height, ScreenScale()); }

bool CBitmap::CreateBitmap(int width, int height, int bits, const void* rows) {
    if (bits != 1 || !rows) return CreateCompatibleBitmap(width, height);
    if (!MakeBlack(m_image, width, height, 1)) return false;
    const auto* bytes = static_cast<const uint8_t*>(rows);
    const int step = (width + 15) / 16 * 2;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) m_image->Row(y)[x] = bytes[y * step + x / 8] & (0x80 >> x % 8) ? 0xFFFFFFFF : 0xFF000000;
    return true;
}

std::shared_ptr<PixelImage> ImageFrom(const QImage& given) {
    if (given.isNull()) return nullptr;
    const bool alpha = given.hasAlphaChannel();
    const int scale = WholeScale(given.devicePixelRatio());
    const QSize size = given.size() / given.devicePixelRatio() * scale;
    const QImage image = given.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
                             .convertToFormat(alpha ? QImage::Format_ARGB32 : QImage::Format_RGB32);
    auto pixels = std::make_shared<PixelImage>();
    pixels->Resize(image.width(), image.height());
    pixels->alpha = alpha;
    pixels->scale = scale;
    for (int y = 0; y < image.height(); ++y) std::memcpy(pixels->Row(y), image.constScanLine(y), size_t(image.width()) * 4);
    return pixels;
}

// The toolkit takes a cut-off one for whole and leaves the missing rows black.
static bool IsCutOff(const std::string& path) {
    enum : uint32_t { kPlain = 0, kMasks = 3 };
    CFile file;
    uint8_t head[54];
    if (!file.Open(path, CFile::modeRead) || file.Read(head, sizeof head) != int(sizeof head) || head[0] != 'B' || head[1] != 'M')
        return false;
    ByteReader in(head);
    in.Skip(10);
    const uint32_t rows = in.U32();
    in.Skip(4);
    const double width = in.I32(), height = std::abs(double(in.I32())); // whatever stands there, nothing overflows
    in.Skip(2);
    const uint32_t bits = in.U16(), compression = in.U32(), size = in.U32();
    const double bytes = compression == kPlain || compression == kMasks ? std::ceil(width * bits / 32) * 4 * height : size;
    return rows + bytes > double(file.GetLength());
}

bool CBitmap::LoadFile(const std::string& path) {
    if (IsCutOff(path)) return false;
    QImageReader reader(QString::fromStdString(NativePath(path)));
    reader.setDecideFormatFromContent(true);
    const QSize size = reader.size();
    if (size.isValid() && int64_t(size.width()) * size.height() > 1 << 28) return false; // would take a gigabyte
    auto image = ImageFrom(reader.read());
    if (!image) return false;
    m_image = std::move(image);
    return true;
}

CSize CBitmap::Size() const { return m_image ? m_image->Size() : CSize{}; }
bool CBitmap::HasAlpha() const { return m_image && m_image->alpha; }

CPen* StockPen(int which) {
    static CPen white(PS_SOLID, 0, 0xFFFFFF), black(PS_SOLID, 0, 0), none(PS_NULL, 0, 0);
    return which == WHITE_PEN ? &white : which == NULL_PEN ? &none : &black;
}

CBrush* StockBrush(int which) {
    static CBrush brushes[] = {CBrush(0xFFFFFF), CBrush(0xC0C0C0), CBrush(0x808080), CBrush(0x404040), CBrush(COLORREF(0)), [] {
                                   CBrush hollow;
                                   hollow.m_kind = CBrush::Hollow;
                                   return hollow;
                               }()};
    return which >= WHITE_BRUSH && which <= NULL_BRUSH ? &brushes[which] : nullptr;
}

static CFont* InterfaceCFont(int pixels, bool bold) {
    LOGFONT description;
    description.lfHeight = -pixels;
    description.lfWeight = bold ? 700 : 400;
    return new CFont(description);
}

CFont* StockFont(int) {
    static CFont* font = InterfaceCFont(look::kFontPixels, false);
    return font;
}
CFont* GetCaptionFont() { return StockFont(); }
CFont* GetStatusFont() {
    static CFont* font = InterfaceCFont(look::kSmallFontPixels, false);
    return font;
}

COLORREF DefaultPaletteColor(int index) {
    static constexpr uint32_t kColors[20] = {0x000000, 0x800000, 0x008000, 0x808000, 0x000080, 0x800080, 0x008080,
                                             0xC0C0C0, 0xC0DCC0, 0xA6CAF0, 0xFFFBF0, 0xA0A0A4, 0x808080, 0xFF0000,
                                             0x00FF00, 0xFFFF00, 0x0000FF, 0xFF00FF, 0x00FFFF, 0xFFFFFF};
    return index >= 0 && index < 20 ? FromPixel(kColors[index]) : kNoColor;
}
