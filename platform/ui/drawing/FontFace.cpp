#include "platform/ui/drawing/FontFace.h"

#include "platform/core/include/Text.h"
#include "platform/qt.h"
#include "platform/ui/style/Style.h"

#include <QFontDatabase>
#include <QFontMetrics>
#include <QImage>
#include <QPainter>

#include <cmath>
#include <cstring>
#include <map>

namespace {

// The faces that users' settings name, and what stands for them here.
enum class Family { Interface, Mono, Serif };
constexpr struct {
    const char* name;
    Family family;
} kFaces[] = {{"MS Sans Serif", Family::Interface}, {"MS Shell Dlg", Family::Interface}, {"MS Shell Dlg 2", Family::Interface},
              {"Tahoma", Family::Interface},        {"Arial", Family::Interface},        {"Helv", Family::Interface},
              {"System", Family::Interface},        {"Symbol", Family::Interface},       {"", Family::Interface},
              {"Courier New", Family::Mono},        {"Courier", Family::Mono},           {"Fixedsys", Family::Mono},
              {"Terminal", Family::Mono},           {"Times New Roman", Family::Serif},  {"MS Serif", Family::Serif}};

QFont MakeFont(const LOGFONT& d) {
    QFont font = InterfaceFont();
    const std::string face(d.lfFaceName, strnlen(d.lfFaceName, sizeof d.lfFaceName));
    bool known = false;
    for (const auto& row : kFaces) {
        if (CompareNoCase(row.name, face)) continue;
        known = true;
        if (row.family == Family::Mono)
            font.setFamily(QFontDatabase::systemFont(QFontDatabase::FixedFont).family()), font.setStyleHint(QFont::Monospace);
        if (row.family == Family::Serif) font.setFamily(QStringLiteral("Serif")), font.setStyleHint(QFont::Serif);
        break;
    }
    if (!known) font.setFamily(ToQt(face));
    font.setWeight(d.lfWeight >= 600 ? QFont::Bold : QFont::Normal);
    font.setItalic(d.lfItalic);
    int pixels = d.lfHeight < 0 ? -d.lfHeight : d.lfHeight ? d.lfHeight : 12;
    pixels = std::clamp(pixels, 1, 2000);
    font.setPixelSize(pixels);
    if (d.lfHeight > 0) // the whole cell shall be as high
        for (int height; pixels > 1 && (height = QFontMetrics(font).height()) > d.lfHeight;) {
            pixels = std::min(pixels - 1, int(int64_t(pixels) * d.lfHeight / height) + 1);
            font.setPixelSize(pixels);
        }
    return font;
}

struct Less {
    bool operator()(const LOGFONT& a, const LOGFONT& b) const { return std::memcmp(&a, &b, sizeof a) < 0; }
};

} // namespace

std::shared_ptr<const FontFace> FontFace::Get(const LOGFONT& given) {
    LOGFONT description = given;
    description.lfFaceName[sizeof description.lfFaceName - 1] = 0;
    static auto& faces = *new std::map<LOGFONT, std::shared_ptr<const FontFace>, Less>;
    if (faces.size() > 200) faces.clear(); // whoever still draws with one keeps it
    auto& face = faces[description];
    if (!face) face.reset(new FontFace(description, MakeFont(description)));
    return face;
}

FontFace::FontFace(const LOGFONT& d, const QFont& f)
    : description(d), font(f), underline(d.lfUnderline), strikeOut(d.lfStrikeOut), symbols(d.lfCharSet == 2) {
    const QFontMetrics measure(font);
    metrics.tmAscent = measure.ascent();
    metrics.tmDescent = measure.descent();
    metrics.tmHeight = measure.ascent() + measure.descent();
    metrics.tmInternalLeading = std::max(metrics.tmHeight - font.pixelSize(), 0);
    metrics.tmExternalLeading = std::max(measure.leading(), 0);
    metrics.tmWeight = d.lfWeight;
    metrics.tmMaxCharWidth = measure.maxWidth();
    int64_t sum = 0;
    for (unsigned c = 0; c < 256; ++c) {
        advances[c] = c < 32 && c != '\t' ? 0 : measure.horizontalAdvance(QChar(c == '\t' ? u' ' : Character(uint8_t(c))));
        if ((c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z')) sum += advances[c];
    }
    metrics.tmAveCharWidth = int((sum + 26) / 52);
}

const FontFace& FontFace::Denser(int scale) const {
    if (!m_denser || m_denser->font.pixelSize() != font.pixelSize() * scale) {
        QFont larger = font;
        larger.setPixelSize(font.pixelSize() * scale);
        m_denser.reset(new FontFace(description, larger));
        m_denser->underline = m_denser->strikeOut = false;
    }
    return *m_denser;
}

char16_t FontFace::Character(unsigned char c) const {
    if (symbols && c == 0xAD) return 0x2191;
    const char one = char(c);
    return To16(std::string_view(&one, 1))[0];
}

int64_t FontFace::Width(std::string_view text) const {
    int64_t width = 0;
    while (!text.empty()) {
        const std::string_view first = First(text);
        width += Advance(first);
        text.remove_prefix(first.size());
    }
    return width;
}

std::string_view FontFace::FirstSpelled(std::string_view text) {
    const auto letterAt = [&](size_t at) { return QChar(To16(text.substr(at, LetterLength(text.substr(at))))[0]); };
    const auto isShaped = [](QChar letter) { return letter.unicode() >= 0x0590 && letter.unicode() < 0x1100; }; // from Hebrew to Burmese
    const bool shaped = isShaped(letterAt(0));
    size_t length = LetterLength(text);
    while (length < text.size() && IsSpelling(text[length])) {
        const QChar next = letterAt(length);
        if (!next.isMark() && !(shaped && isShaped(next))) break;
        length += LetterLength(text.substr(length));
    }
    return text.substr(0, length);
}

const FontFace::Glyph& FontFace::Spelled(std::string_view first) const {
    constexpr size_t kMostKept = 5000;
    const auto known = m_spelled.find(first);
    if (known != m_spelled.end()) return *known->second;
    if (m_spelled.size() >= kMostKept) m_spelled.clear();
    const QString text = ToQt(first);
    return *m_spelled.emplace(first, MakeGlyph(text, QFontMetrics(font).horizontalAdvance(text))).first->second;
}

const FontFace::Glyph& FontFace::At(unsigned char c) const {
    if (!m_glyphs[c]) m_glyphs[c] = MakeGlyph(c < 33 ? QString() : QString(QChar(Character(c))), advances[c]);
    return *m_glyphs[c];
}

std::unique_ptr<FontFace::Glyph> FontFace::MakeGlyph(const QString& text, int advance) const {
    auto glyph = std::make_unique<Glyph>();
    glyph->advance = advance;
    const QRect box = text.isEmpty() ? QRect() : QFontMetrics(font).boundingRect(text).adjusted(-2, -2, 2, 2);
    if (!box.isEmpty()) {
        QImage image(box.size(), QImage::Format_ARGB32_Premultiplied);
        image.fill(Qt::black);
        QPainter painter(&image);
        painter.setFont(font);
        painter.setPen(Qt::white);
        painter.drawText(-box.left(), -box.top(), text);
        painter.end();
        glyph->left = box.left();
        glyph->top = -box.top();
        glyph->width = box.width();
        glyph->height = box.height();
        glyph->mask.resize(size_t(box.width()) * size_t(box.height()));
        for (int y = 0; y < box.height(); ++y) {
            const auto* row = reinterpret_cast<const QRgb*>(image.constScanLine(y));
            for (int x = 0; x < box.width(); ++x) glyph->mask[size_t(y) * size_t(box.width()) + size_t(x)] = uint8_t(qGreen(row[x]));
        }
    }
    return glyph;
}
