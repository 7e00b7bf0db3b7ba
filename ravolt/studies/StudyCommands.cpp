#include "ravolt/studies/StudyCommands.h"

#include "ECommon/ETime.h"
#include "ravolt/panes/Study.h"

#include <algorithm>

using enum StudyRow::Where;
using enum StudyRow::Offer;

// In the order of the menu, and of the sheet of defaults. The two numbers are the place in StudyDefaults.dat, and not 0 for a page there.
// clang-format off
static constexpr StudyRow kRows[] = {
    {kOverlayExpressionStudy, kMenuPane,  kInMenu,            15, 12, {ID_STUDY_OVERLAY_EXPRESSION, "&Overlay Expression", "Lay another symbol or formula over the prices"}},
    {kAdaptiveAverageStudy,   kPricePane, kInMenu,             0,  3, {ID_STUDY_ADAPTIVE_AVERAGE, "Ada&ptive Moving Average", "Add adaptive moving averages"}},
    {kWaveStudy,              kMenuPane,  kInMenu,             0,  1, {32772, "&Quorvel\x99 Study", "Find Fibonacci patterns"}, ID_TOGGLE_WAVE, "QuorvelDefaults.dat"},
    {kBollingerStudy,         kMenuPane,  kInMenu,             2,  5, {ID_STUDY_BOLLINGER, "&Bollinger Bands", "Add Bollinger bands"}},
    {kDonchianStudy,          kMenuPane,  kInMenu,             4, 13, {32946, "&Donchian Channel", "Add Donchian channels"}},
    {kDataDrivenOverlayStudy, kPricePane, kInMenu,             0,  0, {33299, "&Data-Driven Overlay", "Lay the values of an expression over the prices"}},
    {kEnvelopeStudy,          kMenuPane,  kInMenu,             3,  7, {32933, "E&nvelopes", "Add lines above and below an average, at first 10 % away"}},
    {kFloatTurnoverStudy,     kMenuPane,  kInMenu,            20, 21, {33320, "&Float Turnover Channel", "Add float turnover channels"}, ID_TOGGLE_FLOAT_TURNOVER},
    {kJmaStudy,               kMenuPane,  kInMenu,             0,  0, {33375, "Jurik &JMA", "Add smooth moving averages"}, 0, "JurikJMADefaults.dat"},
    {kKeltnerStudy,           kMenuPane,  kInMenu,            24, 20, {33289, "Keltner Channel", "Add Keltner channels"}},
    {kMovingAverageStudy,     kMenuPane,  kInMenu,             1,  9, {ID_STUDY_MOVING_AVERAGE, "&Moving Average", "Add moving averages"}},
    {kParabolicSarStudy,      kMenuPane,  kInMenu,             0, 30, {33287, "&Parabolic SAR", "Add stop and reversal points"}, ID_TOGGLE_PARABOLIC_SAR, "ParabolicSARDefaults.dat"},
    {kDailyPivotStudy,        kMenuPane,  kInPivotMenu,        0, 28, {33376, "Daily Pivot", "Add the pivot levels of the day"}, ID_TOGGLE_DAILY_PIVOT, "DailyPivotDefaults.dat", 90 * ETime::kMinute},
    {kWeeklyPivotStudy,       kMenuPane,  kInPivotMenu,        0, 29, {33377, "Weekly Pivot", "Add the pivot levels of the week"}, ID_TOGGLE_WEEKLY_PIVOT, "WeeklyPivotDefaults.dat", ETime::kWeekly - 1},
    {kVolumeAtPriceStudy,     kMenuPane,  kInMenu,            21, 26, {33321, "Volume At &Price (VAP)", "Show how much was traded at each price"}, ID_TOGGLE_VOLUME_AT_PRICE},
    {kVwapStudy,              kPricePane, 0,                   0,  0, {32961, "&Volume-Weighted Average Price (VWAP)", "Add the day's average price by volume"}},
    {kWealthLabStudy,         kPricePane, 0,                   0,  0, {33363, "Wealth-Lab Study", "Create WealthLab Study"}},

    {kAccumulationStudy,      kOwnPane,   kInMenu,            23, 24, {33301, "Accumulation Distribution", "Add a pane with accumulation and distribution"}},
    {kCyclesStudy,            kOwnPane,   kInMenu | kOnTicks,  0,  0, {ID_STUDY_CYCLES, "Orvane Cycles (CYC)", "Add a pane with cycles"}},
    {kAtrStudy,               kOwnPane,   kInMenu,            18,  4, {33277, "Average True Range (ATR)", "Add a pane with the average true range"}},
    {kChoppinessStudy,        kOwnPane,   kInMenu,            11,  6, {32950, "C&hoppiness", "Add a pane with the choppiness index"}},
    {kCciStudy,               kOwnPane,   kInMenu,            17, 25, {33286, "&Commodity Channel Index (CCI)", "Add a pane with the commodity channel index"}},
    {kDataDrivenPaneStudy,    kOwnPane,   kInMenu | kOnTicks,  0,  0, {33333, "&Data-Driven Pane Study", "Add a pane with the values of an expression"}},
    {kAdxStudy,               kOwnPane,   kInMenu,            10,  2, {32963, "D&irectional Movement (ADX)", "Add a pane with the directional movement"}},
    {kVelStudy,               kOwnPane,   kInMenu,             0,  0, {33379, "Jurik &VEL", "Add a pane with the smooth momentum"}, 0, "JurikVELDefaults.dat"},
    {kDmxStudy,               kOwnPane,   kInMenu,             0,  0, {33380, "Jurik DMX", "Add a pane with the smooth directional movement"}, 0, "JurikDMXDefaults.dat"},
    {kMacdStudy,              kOwnPane,   kInMenu,             9,  8, {32929, "M&ACD", "Add a pane with the convergence and divergence of averages"}},
    {kMomentumStudy,          kOwnPane,   kInMenu,            12, 10, {32931, "Momen&tum", "Add a pane with the momentum"}},
    {kMoneyFlowStudy,         kOwnPane,   kInMenu,            25, 23, {33300, "Money &Flow Index", "Add a pane with the money flow index"}},
    {kObvStudy,               kOwnPane,   kInMenu,             5, 11, {32934, "On Ba&lance Volume (OBV)", "Add a pane with the on balance volume"}},
    {kOpenInterestStudy,      kOwnPane,   kInMenu,            19, 19, {32921, "O&pen Interest (OI)", "Add a pane with the open interest"}},
    {kOptionVolumeStudy,      kOwnPane,   kInMenu,             0,  0, {33356, "O&ption Volume (OV)", "Add a pane with the volume of the options"}},
    {kPpoStudy,               kOwnPane,   kInMenu,            22, 27, {33331, "&Percent Price Oscillator (PPO)", "Add a pane with the percent price oscillator"}},
    {kRocStudy,               kOwnPane,   kInMenu,            13, 14, {32932, "RO&C", "Add a pane with the rate of change"}},
    {kRsiStudy,               kOwnPane,   kInMenu,             7, 15, {32930, "&RSI", "Add a pane with the relative strength index"}},
    {kStochasticStudy,        kOwnPane,   kInMenu,             6, 16, {32916, "&Stochastic", "Add a pane with the stochastic"}},
    {kStochRsiStudy,          kOwnPane,   kInMenu,            14, 17, {33276, "&StochRSI", "Add a pane with the stochastic of the relative strength"}},
    {kVolumeStudy,            kOwnPane,   kInMenu | kOnTicks,  8, 18, {32917, "&Volume", "Add a pane with the volume"}},
    {kWilliamsStudy,          kOwnPane,   kInMenu,            16, 22, {33275, "&Williams %R", "Add a pane with Williams %R"}},
    {kVolatilityStudy,        kOwnPane,   0,                   0,  0, {33285, "Volatility", "Volatility, Extreme Value Method"}},
    {kMultiStochStudy,        kOwnPane,   0,                   0,  0, {776, "MultiStoch", "MultiStoch"}},
    {kTsvStudy,               kOwnPane,   0,                   0,  0, {0, "", ""}},
};
// clang-format on

static const std::vector<CommandRow> kCommands = [] {
    std::vector<CommandRow> commands;
    for (const StudyRow& row : kRows)
        if (row.command.id) commands.push_back(row.command);
    return commands;
}();
static const CommandTable s_commands(kCommands);

std::span<const StudyRow> StudyRows() { return kRows; }
const StudyRow& StudyRowOf(int type) { return *std::ranges::find(kRows, type, &StudyRow::type); }

menu::Rows StudyMenuItems() {
    using namespace menu;
    Rows items;
    const StudyRow* before = nullptr;
    for (const StudyRow& row : kRows) {
        if (!(row.offer & (kInMenu | kInPivotMenu))) continue;
        const bool inPopup = row.offer & kInPivotMenu, wasInPopup = before && (before->offer & kInPivotMenu);
        if (inPopup != wasInPopup) items.push_back(inPopup ? Popup("Pivots") : End());
        if (before && (before->type == kOverlayExpressionStudy || (before->where == kOwnPane) != (row.where == kOwnPane)))
            items.push_back(Sep());
        items.push_back(Cmd(row.command.id));
        before = &row;
    }
    return items;
}
