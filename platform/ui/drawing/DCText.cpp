// Text: measuring adds up the same whole-pixel advances that drawing uses.
#include "platform/ui/drawing/DrawState.h"
#include "platform/ui/drawing/PixelCanvas.h"

#include <algorithm>
#include <cmath>

CSize CDC::GetTextExtent(std::string_view text) const {
    const FontFace& face = *m_state->now.font;
    const int64_t width = std::min<int64_t>(face.Width(text), INT32_MAX);
    if (!m_state->IsScaled()) return {int32_t(width), face.metrics.tmHeight};
    const CPoint a = m_state->ToLogical(CPoint{}), b = m_state->ToLogical(CPoint{int32_t(width), face.metrics.tmHeight});
    return {std::abs(b.x - a.x), std::abs(b.y - a.y)};
}

bool CDC::GetTextMetrics(TEXTMETRIC& out) const {
    out = m_state->now.font->metrics;
    if (!m_state->IsScaled()) return true;
    const CPoint origin = m_state->ToLogical(CPoint{});
    for (int32_t* value : {&out.tmHeight, &out.tmAscent, &out.tmDescent, &out.tmInternalLeading, &out.tmExternalLeading,
                           &out.tmAveCharWidth, &out.tmMaxCharWidth})
        *value = std::abs(m_state->ToLogical(CPoint{*value, *value}).y - origin.y);
    return true;
}

bool CDC::TextOut(int x, int y, std::string_view text) { return ExtTextOut(x, y, 0, nullptr, text); }

bool CDC::ExtTextOut(int x, int y, UINT flags, const CRect* rect, std::string_view text, const int* advances) {
    DrawState& s = *m_state;
    if (!s.canvas) return false;
    const FontFace& face = *s.now.font;
    const TEXTMETRIC& m = face.metrics;
    const UINT align = s.now.align;
    if (rect && (flags & ETO_OPAQUE)) s.canvas->Fill(s.ToDevice(*rect), CBrush(s.now.bkColor), R2_COPYPEN, {});

    int64_t width = 0;
    if (advances)
        for (size_t i = 0; i < text.size(); ++i) width += advances[i];
    else
        width = face.Width(text);
    CPoint at = s.ToDevice(align & TA_UPDATECP ? s.now.position : CPoint{x, y});
    const UINT across = align & TA_CENTER;
    const auto shift = [](int32_t from, int64_t by) { return int32_t(std::clamp<int64_t>(from + by, INT32_MIN, INT32_MAX)); };
    at.x = shift(at.x, across == TA_CENTER ? -width / 2 : across == TA_RIGHT ? -width : 0);
    const UINT down = align & TA_BASELINE;
    const int baseline = shift(at.y, down == TA_BASELINE ? 0 : down == TA_BOTTOM ? -m.tmDescent : m.tmAscent);

    const bool clipped = rect && (flags & ETO_CLIPPED);
    if (clipped) {
        SaveDC();
        IntersectClipRect(*rect);
    }
    if (s.now.bkMode == OPAQUE && !(flags & ETO_OPAQUE) && !text.empty())
        s.canvas->Fill({at.x, baseline - m.tmAscent, shift(at.x, width), baseline + m.tmDescent}, CBrush(s.now.bkColor), R2_COPYPEN, {});
    s.canvas->Text({at.x, baseline}, text, face, s.now.textColor, advances);
    if (clipped) RestoreDC();
    if (align & TA_UPDATECP) s.now.position = s.ToLogical(CPoint{shift(at.x, width), s.ToDevice(s.now.position).y});
    return true;
}

namespace {

struct TextLine {
    std::string text;
    int64_t width = 0;
    int underline = -1; // where the letter behind "&" begins
};

TextLine TakeMark(std::string_view text, bool marks) {
    TextLine line;
    for (size_t i = 0; i < text.size(); ++i) {
        if (marks && text[i] == '&' && i + 1 < text.size()) {
            ++i;
            if (text[i] != '&') line.underline = int(line.text.size());
        }
        line.text += text[i];
    }
    return line;
}

// Lines end where the text says so, and with `width` before the word that doesn't fit.
std::vector<TextLine> Lines(const FontFace& face, std::string_view text, UINT flags, int64_t width) {
    std::vector<TextLine> lines;
    const bool single = flags & DT_SINGLELINE;
    for (size_t at = 0; at <= text.size();) {
        size_t end = single ? text.size() : text.find('\n', at);
        if (end == std::string_view::npos) end = text.size();
        std::string_view part = text.substr(at, end - at);
        if (!single && !part.empty() && part.back() == '\r') part.remove_suffix(1);
        at = end + 1;
        TextLine line = TakeMark(part, !(flags & DT_NOPREFIX));
        while ((flags & DT_WORDBREAK) && !single && face.Width(line.text) > width) {
            int64_t sum = 0;
            size_t fits = 0, space = std::string::npos;
            while (fits < line.text.size()) {
                const std::string_view first = FontFace::First(std::string_view(line.text).substr(fits));
                if ((sum += face.Advance(first)) > width) break;
                if (first == " ") space = fits;
                fits += first.size();
            }
            if (fits < line.text.size() && line.text[fits] == ' ') space = fits;
            if (space == std::string::npos) { // a word wider than the place: it stays whole
                space = line.text.find(' ', fits);
                if (space == std::string::npos) break;
            }
            TextLine head{line.text.substr(0, space), 0, line.underline < int(space) ? line.underline : -1};
            line.text.erase(0, space + 1);
            line.underline = line.underline > int(space) ? line.underline - int(space) - 1 : -1;
            lines.push_back(std::move(head));
        }
        lines.push_back(std::move(line));
    }
    if (lines.size() > 1 && lines.back().text.empty()) lines.pop_back();
    for (TextLine& line : lines) line.width = face.Width(line.text);
    return lines;
}

} // namespace

int CDC::DrawText(std::string_view text, CRect& rect, UINT flags) {
    DrawState& s = *m_state;
    const FontFace& face = *s.now.font;
    // The face measures in the device's units, of which a printed page has many for one of the rectangle's.
    const double scale = s.IsScaled() ? std::abs(double(s.now.viewportExt.cx) / s.now.windowExt.cx) : 1;
    const auto logical = [scale](int64_t length) { return int64_t(std::llround(double(length) / scale)); };
    const int height = int(logical(face.metrics.tmHeight));
    const int64_t room = std::llround((double(rect.right) - rect.left) * scale);
    auto lines = Lines(face, text, flags, room);
    const int total = height * int(lines.size());
    if (flags & DT_CALCRECT) {
        int64_t widest = 0;
        for (const TextLine& line : lines) widest = std::max(widest, line.width);
        rect.right = int32_t(std::min<int64_t>(rect.left + logical(widest), INT32_MAX));
        rect.bottom = rect.top + total;
        return total;
    }
    if (!s.canvas) return total;
    SaveDC();
    if (!(flags & DT_NOCLIP)) IntersectClipRect(rect);
    SetTextAlign(TA_LEFT);
    int y = rect.top;
    if (flags & DT_SINGLELINE) {
        if (flags & DT_VCENTER)
            y = rect.top + (rect.Height() - height) / 2;
        else if (flags & DT_BOTTOM)
            y = rect.bottom - height;
    }
    for (TextLine& line : lines) {
        if ((flags & DT_END_ELLIPSIS) && line.width > room) {
            const int64_t dots = face.Width("...");
            int64_t width = 0;
            size_t kept = 0;
            while (kept < line.text.size()) {
                const std::string_view first = FontFace::First(std::string_view(line.text).substr(kept));
                if (width + face.Advance(first) + dots > room) break;
                width += face.Advance(first);
                kept += first.size();
            }
            line.text = line.text.substr(0, kept) + "...";
            line.width = width + dots;
        }
        const int64_t x = rect.left + logical(flags & DT_CENTER ? (room - line.width) / 2 : flags & DT_RIGHT ? room - line.width : 0);
        ExtTextOut(int32_t(x), y, 0, nullptr, line.text);
        if (line.underline >= 0 && line.underline < int(line.text.size())) {
            const auto left = int32_t(x + logical(face.Width(std::string_view(line.text).substr(0, size_t(line.underline)))));
            const CBrush ink(s.now.textColor);
            const int under = y + int(logical(face.metrics.tmAscent)) + 1;
            const int width = int(logical(face.Advance(FontFace::First(std::string_view(line.text).substr(size_t(line.underline))))));
            FillRect({left, under, left + width, under + 1}, &ink);
        }
        y += height;
    }
    RestoreDC();
    return total;
}

void CDC::DrawRotatedText(std::string_view text, const CRect& rect, int degrees) {
    if (m_state->canvas)
        m_state->canvas->RotatedText(m_state->ToDevice(rect).CenterPoint(), text, *m_state->now.font, m_state->now.textColor, degrees);
}
