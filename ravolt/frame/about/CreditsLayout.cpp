#include "ravolt/frame/about/CreditsLayout.h"

#include "platform/core/include/ReplaceAll.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Pictures.h"
#include "platform/ui/include/WndTypes.h"

#include <algorithm>
#include <map>

namespace {

constexpr std::pair<const char*, const char*> kEscapes[] = {{"&", "&amp;"}, {"<", "&lt;"}, {">", "&gt;"}, {"'", "&apos;"}};
constexpr int kLargestFont = 1999, kMostHeight = 5000, kBoldWeight = 700;

std::string Unescaped(std::string text) {
    for (auto row = std::rbegin(kEscapes); row != std::rend(kEscapes); ++row) ReplaceAll(text, row->second, row->first);
    return text;
}

class Tag {
public:
    explicit Tag(std::string_view text) : name(Lower(std::string(text.substr(0, text.find(' '))))) {
        for (size_t equals = text.find('='); equals != text.npos && equals + 1 < text.size(); equals = text.find('=', equals + 1)) {
            const char quote = text[equals + 1];
            const size_t begin = text.rfind(' ', equals) + 1, end = text.find(quote, equals + 2);
            if ((quote != '\'' && quote != '"') || end == text.npos) continue;
            m_values[Lower(std::string(text.substr(begin, equals - begin)))] =
                Unescaped(std::string(text.substr(equals + 2, end - equals - 2)));
            equals = end;
        }
    }

    bool IsBare() const { return m_values.empty(); }
    std::string Text(const std::string& key) const { return m_values.contains(key) ? m_values.at(key) : ""; }
    int Pixels(const std::string& key, int fallback) const {
        return m_values.contains(key) ? std::clamp(ParseInt(Text(key)), 0, kMostHeight) : fallback;
    }

    COLORREF Color(const std::string& key, COLORREF fallback) const {
        const std::string text = Lower(Text(key));
        if (text == "none" || text == "transparant") return kNoColor;
        const std::vector<std::string> parts = Split(text, ',');
        return parts.size() < 3 ? fallback : RGB(uint8_t(ParseInt(parts[0])), uint8_t(ParseInt(parts[1])), uint8_t(ParseInt(parts[2])));
    }

    // In halves of the free room: 0 for the word `first`, 1 for `middle`, 2 for `last`.
    int Alignment(const std::string& key, std::array<const char*, 3> words, int fallback) const {
        const auto word = std::ranges::find(words, Lower(Text(key)));
        return word == words.end() ? fallback : int(word - words.begin());
    }

    const std::string name;

private:
    std::map<std::string, std::string> m_values;
};

constexpr std::array<const char*, 3> kAcross = {"left", "center", "right"}, kDown = {"top", "middle", "bottom"};

struct Style {
    std::string face = "Arial";
    int size = 12;
    bool bold = false, italic = false, underline = false, strikeout = false;
    COLORREF color = RGB(0, 0, 0), background = kNoColor;
    int across = 1, down = 1;

    Style With(const Tag& tag) const {
        Style style = *this;
        if (!tag.Text("face").empty()) style.face = tag.Text("face");
        if (const int wanted = ParseInt(tag.Text("size")); wanted >= 1 && wanted <= kLargestFont) style.size = wanted;
        const std::string letters = Lower(tag.Text("style"));
        for (const auto& [letter, on] :
             {std::pair{"b", &style.bold}, {"i", &style.italic}, {"u", &style.underline}, {"s", &style.strikeout}})
            if (letters.find(letter) != letters.npos) *on = letters.find(std::string("-") + letter) == letters.npos;
        style.color = tag.Color("color", color);
        style.background = tag.Color("background", background);
        style.across = tag.Alignment("align", kAcross, across);
        style.down = tag.Alignment("valign", kDown, down);
        return style;
    }

    CreditsLook Look() const {
        LOGFONT font;
        font.lfHeight = -size;
        if (bold) font.lfWeight = kBoldWeight;
        font.lfItalic = italic;
        font.lfUnderline = underline;
        font.lfStrikeOut = strikeout;
        face.copy(font.lfFaceName, sizeof font.lfFaceName - 1);
        return {CFont(font), color, background};
    }
};

class Typesetter {
public:
    explicit Typesetter(int width) : m_width(width) { m_dc.CreateCompatibleDC(); }

    CreditsLayout Run(std::string_view markup) {
        while (!markup.empty() && m_layout.height < kMostHeight) {
            const size_t end = std::min(markup.find_first_of("<\n"), markup.size());
            if (end > 0) {
                AddText(Unescaped(std::string(markup.substr(0, end))));
                markup.remove_prefix(end);
            } else if (markup[0] == '\n') {
                EndLine();
                markup.remove_prefix(1);
            } else {
                const size_t close = std::min(markup.find('>'), markup.size());
                Obey(Tag(markup.substr(1, close - 1)));
                markup.remove_prefix(std::min(close + 1, markup.size()));
            }
        }
        EndLine();
        m_layout.height = std::min(m_layout.height, kMostHeight);
        return std::move(m_layout);
    }

private:
    void Obey(const Tag& tag) {
        if (tag.name == "font") m_styles.push_back(m_styles.back().With(tag));
        if (tag.name == "/font" && m_styles.size() > 1) m_styles.pop_back();
        if (tag.name == "a") m_link.emplace(tag);
        if (tag.name == "/a") m_link.reset();
        if (tag.name == "img") AddPicture(tag);
        if (tag.name == "hr") AddRule(tag);
        if (tag.name == "br" || tag.name == "p") EndLine();
        if (tag.name == "p") EndLine();
        if (tag.name == "hspace") m_lineSize.cx += tag.Pixels("size", 0);
        if (tag.name == "vspace") {
            if (!m_line.empty()) EndLine();
            m_layout.height += tag.Pixels("size", 0);
        }
    }

    CSize Measure(const std::string& text, CreditsLook& look) {
        const CSelect<CFont> font(m_dc, look.font);
        return m_dc.GetTextExtent(text);
    }

    void AddText(const std::string& text) {
        const Style& style = m_styles.back();
        CreditsPiece piece{.text = text, .look = style.Look(), .hoverLook = (m_link ? style.With(*m_link) : style).Look()};
        const CSize plain = Measure(text, piece.look), hovered = Measure(text, piece.hoverLook);
        Add(std::move(piece), hovered.cx > plain.cx ? hovered : plain);
    }

    void AddPicture(const Tag& tag) {
        const std::string source = tag.Text("src");
        const CBitmap* picture = source.starts_with('#') ? LoadBitmap(source.substr(1)) : nullptr;
        if (!picture) return;
        const int borders = 2 * tag.Pixels("border", 2);
        const CreditsLook look{.background = tag.Color("color", kNoColor)};
        Add({.picture = picture, .look = look, .hoverLook = look}, {picture->Size().cx + borders, picture->Size().cy + borders});
    }

    void AddRule(const Tag& tag) {
        constexpr int kGap = 2;
        if (!m_line.empty()) EndLine();
        const CSize size{tag.Pixels("width", m_width - (tag.IsBare() ? 100 : 10)), tag.Pixels("size", 2)};
        const CPoint corner{(m_width - size.cx) * tag.Alignment("align", kAcross, 1) / 2, m_layout.height + kGap};
        m_layout.pieces.push_back({.rect = {corner, size}, .look = {.background = tag.Color("color", GetSysColor(COLOR_BTNSHADOW))}});
        m_layout.height += size.cy + 2 * kGap;
    }

    void Add(CreditsPiece piece, CSize size) {
        piece.rect = {CPoint{m_lineSize.cx, 0}, size};
        if (m_link) piece.link = m_link->Text("href");
        m_line.emplace_back(std::move(piece), m_styles.back().down);
        m_lineSize = {m_lineSize.cx + size.cx, std::max(m_lineSize.cy, size.cy)};
    }

    void EndLine() {
        if (CreditsLook look; m_line.empty()) m_lineSize.cy = Measure(" ", look = m_styles.back().Look()).cy;
        const int left = (m_width - m_lineSize.cx) * m_styles.back().across / 2;
        for (auto& [piece, down] : m_line) {
            piece.rect.OffsetRect(left, m_layout.height + (m_lineSize.cy - piece.rect.Height()) * down / 2);
            m_layout.pieces.push_back(std::move(piece));
        }
        m_layout.height += m_lineSize.cy;
        m_line.clear();
        m_lineSize = {};
    }

    const int m_width;
    CDC m_dc;
    std::vector<Style> m_styles{Style()};
    std::optional<Tag> m_link;                        // the open one
    std::vector<std::pair<CreditsPiece, int>> m_line; // each piece with its alignment in the line
    CSize m_lineSize;
    CreditsLayout m_layout;
};

} // namespace

CreditsLayout LayOutCredits(std::string_view markup, int width) { return Typesetter(width).Run(markup); }

std::string CreditsText(std::string text) {
    for (const auto& [character, escape] : kEscapes) ReplaceAll(text, character, escape);
    return text;
}
