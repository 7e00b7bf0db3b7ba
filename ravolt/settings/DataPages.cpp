#include "ravolt/settings/DataPages.h"

#include "ravolt/depth/PenaltyBox.h"

using namespace dlg;
using P = Preferences;

// ---- Connection

static std::vector<DlgRow> ConnectionRows() {
    constexpr int kMostSeconds = 600, kSwitchWidth = 110;
    const struct {
        const char* text;
        UINT check, number, spin;
        int32_t P::*on, P::*seconds;
    } caches[] = {{"Bars:", 1715, 1085, 1041, &P::m_cacheBars, &P::m_barCacheSeconds},
                  {"T&&S:", 2600, 1086, 1042, &P::m_cacheTicks, &P::m_tickCacheSeconds},
                  {"Snapshots:", 1716, 1088, 2478, &P::m_cacheSnapshots, &P::m_snapshotCacheSeconds}};

    std::vector<DlgRow> rows = {Group("Cache Times *")};
    for (const auto& cache : caches)
        rows.insert(rows.end(), {Line(""), Check(cache.check, cache.text, Drafted(cache.on)).Size(kSwitchWidth),
                                 Number(cache.number, "", Drafted(cache.seconds), 0, kMostSeconds).Spin(cache.spin).If(cache.check),
                                 Label(kNoId, "seconds.")});
    rows.insert(rows.end(), {Line(""), Label(kNoId, "*  Changes take effect after next program restart"), Group("Zentrik Data Manager"),
                             Label(kNoId, "At Ravolt shutdown..."),
                             Check(2506, "Also shut down Zentrik Data Manager", Drafted(&P::m_bCloseDmAtShutdown)),
                             Check(2448, "Ask for confirmation", Drafted(&P::m_bCloseDmAtShutdownAskConfirmation))});
    return rows;
}

CMainPropertyPage_Connection::CMainPropertyPage_Connection() : PreferencePage(kConnectionPage, 1548, "Connection", ConnectionRows()) {}

// ---- Multi-minute bars

CMainPropertyPage_MultiMinuteBars::CMainPropertyPage_MultiMinuteBars()
    : PreferencePage(
        kMultiMinuteBarsPage, 1774, "Multi-Minute Bars",
        {Group("How should Ravolt build multi-minute bars?"),
         Radio(Drafted(&CGlobals::m_bEnable_MultiMinuteBarSetOption_DivideBarsEvenly),
               {{2602, "Build bars from specified interval (fast charts, last bar in session always completed)"},
                {2601, "Build bars from largest interval that fits evenly into session times (higher bandwidth, more accurate bars)"}}),
         Label(kNoId, "(Open charts will follow after program is restarted)")}) {}

// ---- Hot lists

static std::vector<DlgRow> HotListRows() {
    std::vector<DlgRow> rows = {Group("Maximum # of hot list items in a ..."),
                                Number(1087, "Quote Sheet:", Drafted(&CGlobals::m_nHotlistItems), 1, 100).Spin(2479),
                                Line("Hot List View:"), Label(kNoId, "100")};
    if (!Globals().m_bMaintainArkwellConnection) // its servers send their lists unasked
        rows.insert(rows.end(),
                    {Group("Updates"), Line("Refresh interval:"),
                     Number(1088, "", Drafted(&CGlobals::m_nZentrikHotlistRefreshInterval), 20, 1000).Spin(2480), Label(2591, "Seconds")});
    return rows;
}

CMainPropertyPage_HotLists::CMainPropertyPage_HotLists() : PreferencePage(kHotListsPage, 1779, "Hot Lists", HotListRows()) {}

// ---- Level II staling

constexpr UINT kStaling = 1813, kClearAuto = 1805, kClearManual = 1803;

static constexpr char kStalingText[] =
    "Ravolt can flag the bids and asks of Level-II market makers (MMs) when they are considered invalid. This process is called "
    "\"staling.\"\r\n\r\n"
    "Staling can be made to occur automatically, whenever an MM's bid is found to be greater than the Level-I best bid, or its ask is "
    "below the Level-I best ask. An additional constraint on auto-staling is that the Level-I best bid or best ask must have arrived more "
    "recently than the Level-II data. In a future version the user will be able to choose other algorithms.\r\n\r\n"
    "The Ravolt user may also stale a bid or ask manually, through an item on the Level-II window's context menu.\r\n\r\n"
    "Once staled, a bid or ask will remain stale until any of these happens:\r\n"
    "  1) the user manually unstales it using the menu;\r\n"
    "  2) it is refreshed (i.e., its timestamp changes);\r\n"
    "  3) the user purges all staling information using a command on Level-II preferences page; or\r\n"
    "  4) Ravolt is restarted.\r\n\r\n"
    "A single set of staling information is maintained for all of Ravolt; each Level-II window may choose whether or not to display it. "
    "When Ravolt exits the list of staled MMs is not preserved.\r\n\r\n"
    "A staled entry is colorized; its background color is tinted slightly to make it visible. A slightly darker tint is used when the "
    "machine is configured for only 256 colors. When more colors are available, visibly different tints will be used for automatically "
    "and manually staled MMs.\r\n\r\n"
    "The user may also add an \"L\" in the Indicator column of MMs and sort them with all other naturally stale MMs, away from the "
    "bid-ask interface. The advantage of doing this is that one does not need to look at them; the disadvantage is that the staled MMs "
    "may be important to your trading style, and should not be hidden off-screen with other, naturally \"L\"-ed MMs.\r\n\r\n"
    "The \"Clear Auto-Staled Items\" and \"Clear Manually Staled Items\" buttons remove artificially staled items from the pool, effective "
    "when the button is pressed. Changes that can be made by checkbox take effect after the Preferences Dialog is closed.";

static std::vector<DlgRow> StalingRows() {
    return {Memo(kDescription, "").ReadOnly().Size(kPageTextWidth, 200),
            Group("Staling"),
            Check(kStaling, "Enable Staling", Drafted(&P::m_bStaling)).Focus(),
            Check(1800, "Automatically stale bids/asks that are inconsistent", Drafted(&P::m_bAutoStaling)).If(kStaling),
            Check(1812, "Place \"L\" flag on staled bids/asks and resort them", Drafted(&P::m_bSortStaledMMs)).If(kStaling),
            Push(kClearAuto, "Clear Auto-Staled Items"),
            Push(kClearManual, "Clear Manually Staled Items")};
}

CMainPropertyPage_LevelII::CMainPropertyPage_LevelII() : PreferencePage(kStalingPage, 1598, "Level II Staling", StalingRows()) {
    OnClick(kClearAuto, [] {
        PenaltyBox().ClearAuto();
        RunPreferenceEffects(kRestaleDepth);
    });
    OnClick(kClearManual, [] {
        PenaltyBox().ClearManual();
        RunPreferenceEffects(kRestaleDepth);
    });
}

BOOL CMainPropertyPage_LevelII::OnInitDialog() {
    SetDlgItemText(kDescription, kStalingText);
    return PreferencePage::OnInitDialog();
}
