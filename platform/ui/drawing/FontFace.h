// A font as the layer draws it: whole-pixel advances, and a mask of coverage for each of the 256 characters, made once. Spelled letters get
// theirs when they are met; those that change with their neighbours, such as Arabic ones, are drawn in one with them.
#pragma once
#include "platform/core/include/Letters.h"
#include "platform/ui/include/GdiObjects.h"

#include <QFont>

#include <array>
#include <map>
#include <string>
#include <string_view>

struct FontFace {
    struct Glyph {
        int advance = 0, left = 0, top = 0, width = 0, height = 0; // top: above the baseline
        std::vector<uint8_t> mask;
    };

    static std::shared_ptr<const FontFace> Get(const LOGFONT& description);

    // What is drawn at the start of the text: its first letter, or several.
    static std::string_view First(std::string_view text) { return IsSpelling(text[0]) ? FirstSpelled(text) : text.substr(0, 1); }
    const Glyph& At(std::string_view first) const { return first.size() == 1 ? At(uint8_t(first[0])) : Spelled(first); }
    int Advance(std::string_view first) const { return first.size() == 1 ? advances[uint8_t(first[0])] : Spelled(first).advance; }
    int64_t Width(std::string_view text) const;
    char16_t Character(unsigned char c) const; // what is drawn for it
    int UnderlineRow(int baseline) const { return baseline + 2; }
    int StrikeOutRow(int baseline) const { return baseline - metrics.tmAscent / 3; }
    const FontFace& Denser(int scale) const; // the same letters, without rules, so many times as large

    LOGFONT description;
    QFont font;
    TEXTMETRIC metrics;
    std::array<int, 256> advances{};
    bool underline = false, strikeOut = false, symbols = false;

private:
    explicit FontFace(const LOGFONT& description, const QFont& font);
    static std::string_view FirstSpelled(std::string_view text);
    const Glyph& At(unsigned char c) const;
    const Glyph& Spelled(std::string_view first) const;
    std::unique_ptr<Glyph> MakeGlyph(const QString& text, int advance) const;
    mutable std::array<std::unique_ptr<Glyph>, 256> m_glyphs;
    mutable std::map<std::string, std::unique_ptr<Glyph>, std::less<>> m_spelled;
    mutable std::unique_ptr<FontFace> m_denser;
};
