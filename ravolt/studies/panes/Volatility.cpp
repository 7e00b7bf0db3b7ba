// Volatility by the method of extreme values.
#include "ravolt/studies/SettingRows.h"

namespace {
using namespace study;

struct Volatility {
    int length = 14, upper = 70, lower = 30;
    COLORREF color = kBlue, levelColor = kBlack;
    int width = 1, levelWidth = 1;
};

StudyPlan Plan(const Volatility& s, const std::string& symbol) {
    const std::string title = Format("VolaEVM(%d)", s.length);
    return {.title = title,
            .requests = {Format("VOLAEVM(%s,%d)", symbol, s.length)},
            .levels = Levels({s.upper, s.lower}, s.levelColor, s.levelWidth),
            .curves = {StudyCurve("VOLAEVM", s.color, s.width).Reported(true, title)},
            .fitRange = [](ValueRange values) {
                return ValueRange{values.min * 0.85, values.max * 1.1};
            }};
}

StudyKind Kind() {
    using S = Volatility;
    const Settings rows = {
        Group("Settings"),
        {1, Length(1108, 1041, &S::length)},
        {4, Color(1101, &S::color)},
        {5, Thickness(1036, 1042, &S::width)},
        Group("Level Lines"),
        {2, Number(1117, "Upper:", &S::upper, 0, 100).Spin(1043)},
        {3, Number(1120, "Lower:", &S::lower, 0, 100).Spin(1044)},
        {6, Color(1118, &S::levelColor)},
        {7, Thickness(1119, 1045, &S::levelWidth)},
    };
    return {.settings = {S(), kZeroInLayouts, rows}, .plan = Plan, .dialog = {1645, "Volatility, Extreme Values Method"}};
}
const StudyKindMaker s_volatility(kVolatilityStudy, Kind);

} // namespace
