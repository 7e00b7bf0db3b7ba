#include "ravolt/frame/StatusPanes.h"

#include "ECommon/Globals.h"
#include "client/include/ArkwellClient.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/DC.h"
#include "platform/ui/style/Colors.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/SuiteTime.h"
#include "ravolt/frame/MainFrame.h"

#include <algorithm>
#include <cmath>

enum class Lamp { None, Green, Yellow, Red };
constexpr int kLampWidth = 13, kManyMB = 250;
constexpr uint32_t kRateMs = 5000;

// The labels of the lamps, and what the other panes show until they are first asked.
static constexpr StringRow kLabels[] = {
    {kPaneDepth, "Mkt Depth"},
    {kPaneDataManager, "DM"},
    {kPaneHistory, "Hist"},
    {kPanePassword, "Pwd"},
    {kPaneDomesticTicks, "Dom Tick"},
    {kPaneForeignTicks, "Intl Tick"},
    {kPaneNews, "News"},
    {kPaneBytes, "0000K"},
    {kPaneRate, "00000"},
};
static const StringTable s_labels(kLabels);

static constexpr StringRow kTips[] = {
    {kPaneDepth, "Order books"},
    {kPaneDataManager, "Quotes, which come through the data manager"},
    {kPaneHistory, "History of days and longer bars"},
    {kPanePassword, "Your account for quotes"},
    {kPaneDomesticTicks, "Trades and minute bars, from exchanges at home"},
    {kPaneForeignTicks, "Trades and minute bars, from exchanges abroad"},
    {kPaneMemory, "The memory that Ravolt uses; orange from 250 MB on"},
};

// As wide as the longest text that is to be expected; a null sample is the pane's own label.
static constexpr struct {
    UINT pane;
    const char* sample;
} kSamples[] = {{kPaneServer, "quotes.zentrik.example:99999 "},
                {kPaneRate, "9999.99K bytes/sec"},
                {kPaneBytes, "9999.99K bytes"},
                {kPaneQueue, "9999.99K qbytes"},
                {kPaneDelay, "999.99 sec"}};

static std::string InBytes(double count, const char* unit) {
    if (count <= 1023) return Format("%d %s", int(count), unit);
    if (count > 1048575) return Format("%.2fM %s", count / 1048576, unit);
    return Format("%.2fK %s", count / 1024, unit);
}

StatusPanes::StatusPanes(CMainFrame& frame) : FramePart(frame) {
    OnUpdateCommand(kPaneClock, &StatusPanes::OnUpdateClock);
    OnUpdateCommand(kPaneServer, &StatusPanes::OnUpdateServer);
    OnUpdateCommand(kPaneBytes, &StatusPanes::OnUpdateBytes);
    OnUpdateCommand(kPaneRate, &StatusPanes::OnUpdateRate);
    OnUpdateCommand(kPaneQueue, &StatusPanes::OnUpdateQueue);
    OnUpdateCommand(kPaneDelay, &StatusPanes::OnUpdateDelay);
    for (const UINT pane : {kPaneDomesticTicks, kPaneForeignTicks, kPaneHistory, kPaneDepth, kPanePassword, kPaneDataManager, kPaneNews})
        m_lamps[pane] = false;
}

void StatusPanes::Create(CStatusBar& bar, bool hasDataManager) {
    m_pStatusBar = &bar;
    m_hasDataManager = hasDataManager;
    const CGlobals& globals = Globals();
    std::vector<UINT> panes{kPaneText};
    if (globals.m_bMaintainZentrikConnection || !globals.m_bMaintainArkwellConnection) {
        if (!globals.m_LogonSettings.UseZentrik) panes.push_back(kPaneServer);
        panes.insert(panes.end(),
                     {kPaneMemory, kPaneDomesticTicks, kPaneForeignTicks, kPaneHistory, kPaneDepth, kPanePassword, kPaneDataManager});
    } else
        panes.insert(panes.end(), {kPaneServer, kPaneRate, kPaneBytes, kPaneQueue, kPaneDelay});
    if (globals.m_bMaintainZentrikConnection || globals.m_bMaintainArkwellConnection) panes.push_back(kPaneClock);
    bar.SetIndicators(panes);
    for (const StringRow& row : kTips) bar.SetPaneTip(bar.CommandToIndex(row.id), row.text);
    SetText(kPaneClock, ""); // until the first idle moment
    RefreshMemory();
    Layout();
}

bool StatusPanes::IsDrawn(UINT pane) const {
    return m_lamps.contains(pane) || pane == kPaneMemory || pane == kPaneQueue || pane == kPaneDelay;
}

void StatusPanes::Layout() {
    if (!m_pStatusBar || !m_pStatusBar->m_hWnd) return;
    CClientDC dc(m_pStatusBar);
    const CSelect font(dc, m_pStatusBar->GetFont());
    for (int i = 1; i < m_pStatusBar->GetCount(); ++i) {
        const UINT pane = m_pStatusBar->GetItemID(i);
        std::string sample = pane == kPaneClock    ? HasOwnTimeZone() ? "99:99:99 (GMT+08:00)" : "99:99:99 EDT"
                             : pane == kPaneMemory ? Format("%d MB", std::max(m_memoryMB, 100))
                                                   : LoadString(pane);
        for (const auto& row : kSamples)
            if (row.pane == pane) sample = row.sample;
        const int lamp = IsDrawn(pane) && pane != kPaneMemory ? kLampWidth : 0;
        m_pStatusBar->SetPaneInfo(i, pane, IsDrawn(pane) ? UINT(SBPS_OWNERDRAW) : UINT(SBPS_NORMAL), dc.GetTextExtent(sample).cx + lamp);
    }
    SetText(kPaneServer, ServerText());
}

void StatusPanes::SetText(UINT pane, const std::string& text) {
    if (m_pStatusBar) m_pStatusBar->SetPaneText(m_pStatusBar->CommandToIndex(pane), text);
}

// A pane that the frame draws is drawn anew.
void StatusPanes::Redraw(UINT pane) { SetText(pane, ""); }

void StatusPanes::SetIndicator(UINT pane, bool on) {
    const auto lamp = m_lamps.find(pane);
    if (lamp == m_lamps.end() || std::exchange(lamp->second, on) == on) return;
    for (const UINT shown : {pane, UINT(kPaneDomesticTicks), UINT(kPaneForeignTicks)}) Redraw(shown);
}

// Their history comes past the data manager, but without quotes no new trade does.
bool StatusPanes::IsLit(UINT pane) const {
    const bool needsQuotes = pane == kPaneDomesticTicks || pane == kPaneForeignTicks;
    return m_lamps.at(pane) && (!needsQuotes || (m_lamps.at(kPaneDataManager) && m_lamps.at(kPanePassword)));
}

void StatusPanes::RefreshMemory() {
    const int megabytes = int(std::lround(double(WorkingSet()) / 1048576));
    if (std::exchange(m_memoryMB, megabytes) == megabytes) return;
    Layout();
    Redraw(kPaneMemory);
}

// ---- Texts, asked for in idle moments

void StatusPanes::OnUpdateClock(CCmdUI& ui) { ui.SetText(GetSuiteTime().clock); }

std::string StatusPanes::ServerText() {
    const std::string name = pArkwellClient->GetServerName();
    if (name.empty()) return "";
    return CompareNoCase(name, "Zentrik") == 0 ? "Zentrik Quillmod" : Format("%s:%d", name, pArkwellClient->GetServerPort());
}

void StatusPanes::OnUpdateServer(CCmdUI& ui) { ui.SetText(ServerText()); }
void StatusPanes::OnUpdateBytes(CCmdUI& ui) { ui.SetText(InBytes(pArkwellClient->GetNBytesReceived(), "bytes")); }

void StatusPanes::OnUpdateRate(CCmdUI& ui) {
    const uint64_t now = TickCount64();
    if (now - m_lastRateTick < kRateMs) return;
    const uint32_t bytes = pArkwellClient->GetNBytesReceived();
    const double seconds = std::max(double(now - m_lastRateTick) / 1000, 1.0);
    if (m_lastRateTick && bytes >= m_lastBytes) ui.SetText(InBytes(std::floor((bytes - m_lastBytes) / seconds), "bytes/sec"));
    m_lastBytes = bytes; // fewer than before: a new connection
    m_lastRateTick = now;
}

void StatusPanes::OnUpdateQueue(CCmdUI&) {
    const uint32_t waiting = pArkwellClient->GetBytesInRecvMessageQ();
    if (std::exchange(m_nQueueBytes, waiting) != waiting) Redraw(kPaneQueue);
}

void StatusPanes::OnUpdateDelay(CCmdUI&) {
    constexpr uint32_t kStep = 5; // smaller changes are not worth a redraw
    const uint32_t delay = pArkwellClient->GetServerDelay();
    if (delay / kStep == m_nServerDelay / kStep) return;
    m_nServerDelay = delay;
    Redraw(kPaneDelay);
}

// ---- Drawing

void StatusPanes::Draw(DRAWITEMSTRUCT& item) {
    const UINT pane = m_pStatusBar->GetItemID(item.itemID);
    const auto level = [](uint32_t value, uint32_t yellow, uint32_t red) {
        return !Frame().IsReady() || value > red ? Lamp::Red : value > yellow ? Lamp::Yellow : Lamp::Green;
    };
    std::string text = LoadString(pane);
    Lamp lamp = Lamp::None;
    switch (pane) {
    case kPaneQueue:
        text = InBytes(m_nQueueBytes, "qbytes");
        lamp = level(m_nQueueBytes, 1023, 5119);
        break;
    case kPaneDelay:
        text = Format("%.2f sec", m_nServerDelay / 2000.0);
        lamp = level(m_nServerDelay, 2999, 9999);
        break;
    case kPaneMemory: text = Format("%d MB", m_memoryMB); break;
    case kPaneDataManager:
        if (!m_hasDataManager) break;
        [[fallthrough]];
    default: lamp = IsLit(pane) ? Lamp::Green : Lamp::Red;
    }
    const UiColors& colors = Colors();
    CRect rect = item.rcItem;
    rect.DeflateRect(4, 0);
    if (lamp != Lamp::None) {
        CBrush fill(lamp == Lamp::Green ? ToColorRef(colors.barUp) : lamp == Lamp::Yellow ? RGB(224, 160, 0) : ToColorRef(colors.barDown));
        CPen none(PS_NULL, 0, 0);
        const CSelect pen(*item.hDC, none);
        const CSelect brush(*item.hDC, fill);
        const int top = rect.CenterPoint().y - 3;
        item.hDC->Ellipse(rect.left, top, rect.left + 7, top + 7);
        rect.left += kLampWidth;
    }
    item.hDC->SetBkMode(TRANSPARENT);
    item.hDC->SetTextColor(pane == kPaneMemory && m_memoryMB >= kManyMB ? RGB(200, 130, 0) : ToColorRef(colors.secondaryText));
    item.hDC->DrawText(text, rect, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX);
}
