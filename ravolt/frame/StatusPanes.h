// The panes of the status bar: which services are up, the server and its traffic, the program's memory, the clock.
#pragma once
#include "platform/ui/include/StatusBar.h"
#include "ravolt/frame/FramePart.h"

#include <map>
#include <string>

enum StatusPane : UINT {
    kPaneText = 0,
    kPaneDepth = 756,
    kPaneBytes = 59140,
    kPaneDelay = 59141,
    kPaneClock = 59145,
    kPaneServer = 59146,
    kPaneRate = 59147,
    kPaneQueue = 59148,
    kPaneDataManager = 59150,
    kPaneHistory = 59151,
    kPanePassword = 59152,
    kPaneDomesticTicks = 59153,
    kPaneForeignTicks = 59154,
    kPaneNews = 59155, // never placed
    kPaneMemory = 59168
};

class StatusPanes : public FramePart {
public:
    explicit StatusPanes(CMainFrame& frame);
    void Create(CStatusBar& bar, bool hasDataManager); // chooses the panes by the services in use
    void Layout();                                     // after a change of server, memory text or time zone
    void SetIndicator(UINT pane, bool on);
    void RefreshMemory();
    void Draw(DRAWITEMSTRUCT& item);

private:
    void OnUpdateClock(CCmdUI& ui);
    void OnUpdateServer(CCmdUI& ui);
    void OnUpdateBytes(CCmdUI& ui);
    void OnUpdateRate(CCmdUI& ui);
    void OnUpdateQueue(CCmdUI& ui);
    void OnUpdateDelay(CCmdUI& ui);
    static std::string ServerText();
    bool IsDrawn(UINT pane) const; // by Draw, not by the bar
    bool IsLit(UINT pane) const;   // green, or else red
    void SetText(UINT pane, const std::string& text);
    void Redraw(UINT pane);

    CStatusBar* m_pStatusBar = nullptr;
    std::map<UINT, bool> m_lamps; // which services are up
    bool m_hasDataManager = true; // or else quotes come straight from a server
    uint32_t m_nQueueBytes = 0, m_nServerDelay = 0;
    uint32_t m_lastBytes = 0;
    uint64_t m_lastRateTick = 0;
    int m_memoryMB = 0;
};
