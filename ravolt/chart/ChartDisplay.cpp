// The settings that all charts share.
#include "ravolt/app/RavoltApp.h"
#include "ravolt/chart/ChartHost.h"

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

void ChartDisplay::Load() {
    m_nBlankBars = RavoltApp::GetProfileIntById("Display", "BlankBars", m_nBlankBars);
    m_bMinimizeVScaleWidth = RavoltApp::GetProfileIntById("Display", "MinimizeVScaleWidth", m_bMinimizeVScaleWidth);
    m_bMagnet = RavoltApp::GetProfileIntById("Lines", "Magnet", m_bMagnet);
    uint8_t old;
    if (RavoltApp::GetProfileBinaryById("Display", "OldStyleTimeScale", &old, 1)) m_bOldStyleTimeScale = old;
}

void ChartDisplay::SetBlankBars(int bars) {
    if (bars == m_nBlankBars) return;
    m_nBlankBars = bars;
    RavoltApp::WriteProfileIntById("Display", "BlankBars", bars);
}

void ChartDisplay::SetMinimizeVScaleWidth(bool on) {
    if (on == (m_bMinimizeVScaleWidth != 0)) return;
    m_bMinimizeVScaleWidth = on;
    RavoltApp::WriteProfileIntById("Display", "MinimizeVScaleWidth", on);
}

void ChartDisplay::SetOldStyleTimeScale(bool on) {
    if (on == (m_bOldStyleTimeScale != 0)) return;
    const uint8_t value = m_bOldStyleTimeScale = on;
    RavoltApp::WriteProfileBinaryById("Display", "OldStyleTimeScale", &value, 1);
}
