// A font as the layer draws it: whole-pixel advances, and a mask of coverage for each of the 256 characters, made once.
#pragma once
#include "platform/ui/include/GdiObjects.h"

#include <QFont>

#include <array>
#include <string_view>

struct FontFace {
    struct Glyph {
        int advance = 0, left = 0, top = 0, width = 0, height = 0; // top: above the baseline
        std::vector<uint8_t> mask;
    };

    static std::shared_ptr<const FontFace> Get(const LOGFONT& description);

    const Glyph& At(unsigned char c) const;
    int Advance(unsigned char c) const { return advances[c]; }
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
    mutable std::array<std::unique_ptr<Glyph>, 256> m_glyphs;
    mutable std::unique_ptr<FontFace> m_denser;
};
