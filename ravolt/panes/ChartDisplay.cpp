// The settings that all charts share, and those that a new one begins with.
#include "platform/ui/include/WndTypes.h"
#include "ravolt/base/Profile.h"
#include "ravolt/base/ReadableColor.h"
#include "ravolt/panes/ChartHost.h"

#include <algorithm>
#include <cstring>

static LOGFONT FirstFont(const char* face, uint8_t charSet) {
    LOGFONT font;
    font.lfHeight = -11;
    font.lfCharSet = charSet;
    font.lfOutPrecision = 3, font.lfClipPrecision = 2, font.lfQuality = 1, font.lfPitchAndFamily = 0x22;
    std::strncpy(font.lfFaceName, face, sizeof font.lfFaceName - 1);
    return font;
}

ChartDisplay& AllCharts() {
    static ChartDisplay display = [] {
        ChartDisplay first;
        first.m_lfLastChart = FirstFont("Arial", 0);
        first.m_lfLastSymbol = FirstFont("Symbol", 2);
        return first;
    }();
    return display;
}

bool ChartSettings::HasFactoryGround() const {
    return m_crBack == GetSysColor(COLOR_WINDOW) || m_crBack == kLightGround || m_crBack == kDarkGround;
}

COLORREF ChartSettings::TextColor() const {
    constexpr COLORREF kBlack = 0; // of old layouts
    const COLORREF factory[] = {kBlack, kLightGroundText, kDarkGroundText, GetSysColor(COLOR_WINDOWTEXT)};
    return std::ranges::find(factory, m_crText) != std::end(factory) ? ReadableOn(m_crBack, m_crText, kTextContrast) : m_crText;
}

void ChartSettings::UseFactoryColors() { UseFactoryColors(GetSysColor(COLOR_WINDOW), GetSysColor(COLOR_WINDOWTEXT)); }

void ChartSettings::UseFactoryColors(COLORREF back, COLORREF text) {
    m_crBack = back;
    m_crText = text;
    const bool dark = GetGValue(m_crBack) < 128;
    m_crUp = m_crCandleUp = dark ? RGB(0x3F, 0xB6, 0x8B) : RGB(0x0F, 0x8A, 0x5F);
    m_crDown = m_crCandleDown = dark ? RGB(0xF0, 0x61, 0x6D) : RGB(0xD4, 0x3A, 0x4A);
    m_crFilteredTicks = dark ? RGB(0x8A, 0x7A, 0x30) : RGB(0xF0, 0xD8, 0x70);
    m_crGrid = dark ? RGB(0x3A, 0x3F, 0x46) : RGB(0xC8, 0xCC, 0xD2);
    m_crCursor = dark ? RGB(0x6B, 0x74, 0x80) : RGB(0x9A, 0xA2, 0xAD);
}

void ChartDisplay::Load() { m_bMagnet = GetProfileIntById("Lines", "Magnet", m_bMagnet); }
