#include "ravolt/studies/overlays/WaveSettings.h"

namespace {
using namespace study;
using S = WaveSettings;

enum Block { kDefinition = 1, kProjected, kRatios, kCompleted };

StoredPlace At(Block block, int place) { return {1, block, place}; }

StudySetting PageCheck(Block block) {
    return StudySetting(At(block, 0), DlgField([block](S& s) -> int& { return s.pageChecks[block - kDefinition]; })).NoDefault();
}

DlgRow FieldChoice(UINT id, const char* label, DlgField field) {
    DlgRow row = Source(std::move(field), kVolumeField, label);
    row.id = id;
    return row;
}

Settings RatioTable() {
    constexpr size_t kLines = 7;
    constexpr std::pair<UINT, UINT> kControls[] = {{1188, 1190}, {1193, 1195}, {1198, 1200}, {1203, 1205}, {1208, 1210},
                                                   {1213, 1215}, {1218, 1220}, {1223, 1225}, {1231, 1234}, {1240, 1242},
                                                   {1250, 1251}, {1255, 1256}, {1294, 1295}, {1299, 1300}, {1304, 1305},
                                                   {1309, 1310}, {1314, 1315}, {1319, 1320}, {1324, 1325}, {1329, 1330}};
    Settings rows = {Group("Wave Ratio Table"), Grid({"Display:", "Percent:", "", "Display:", "Percent:", "", "Display:", "Percent:"})};
    for (size_t line = 0; line < kLines; ++line) {
        for (size_t i = line; i < std::size(kControls); i += kLines) {
            const auto [check, edit] = kControls[i];
            const std::string number = std::to_string(i + 1);
            rows.insert(rows.end(),
                        {i == line ? Line(number) : Label(0, number),
                         {At(kRatios, int(2 * i + 1)), Check(check, "", [i](S& s) -> bool& { return s.ratios[i].enabled; })},
                         {At(kRatios, int(2 * i + 2)), Number(
                                                           edit, "", [i](S& s) -> double& { return s.ratios[i].percent; }, 0, 10000)}});
        }
    }
    return rows;
}

Settings DefinitionPage() {
    constexpr int kNarrow = 64;
    const auto at = [](int place) { return At(kDefinition, place); };
    const Settings waves = {
        {{1, 0}, DlgField()},
        PageCheck(kDefinition),
        PageCheck(kRatios),
        {at(3), &S::reserved},
        Group(""),
        {at(1), Number(1108, "Wave Size:", &S::waveSize, 1, 1000).Spin(2150)},
        Label(0, "Waves are formed by a series of high/low extremes this far apart."),
        {at(8), Check(2163, "Subdivide some waves to help produce an alternation of high/low extremes.", &S::alternate)},
        Line("Field to use for high extremes:"),
        {at(6), FieldChoice(2142, "", &S::highField).Size(88)},
        {at(7), FieldChoice(1111, "And low extremes:", &S::lowField).Size(88)},
        Line("Include how many screens to left:"),
        {at(4), Number(2141, "", &S::screensLeft, 0, 10).Size(kNarrow)},
        {at(5), Number(2147, "And to right:", &S::screensRight, 0, 10).Size(kNarrow)},
        Group(""),
        Line(""),
        {at(12), Check(2157, "Filter patterns with Wave Ratio Table.", &S::filter)},
        {at(13), Number(2155, "Error tolerance:", &S::tolerance, 1, 50).Size(kNarrow)},
        Label(0, "%"),
        Line(""),
        {at(14), Check(2177, "If Table && Actual ratios are within", &S::mark)},
        {at(15), Number(2179, "", &S::markLimit, 1, 25).Size(kNarrow)},
        {at(16), Colour(2178, "%, use", &S::markColor)},
        Line(""),
        {at(17), Check(2154, "Show Actual Ratio", &S::showActual)},
        {at(18), Check(2153, "Show Table Ratio", &S::showTable)},
        Group("When projecting nearby future patterns, "),
        Line(""),
        {at(19), Number(2188, "Show up to", &S::levelsPerSwing, 1, 20).Size(kNarrow)},
        Label(0, "price levels per initial swing point"),
        Line(""),
        {at(20), Number(2191, "Show only price levels that are nearer than", &S::nearness, 30, 2000).Size(kNarrow)},
        Label(0, "% of initial swing distance"),
        Line(""),
        {at(21), Number(2192, "Size of Hot Zone, in bars.", &S::hotZoneBars, 0, 100).Size(kNarrow)},
        Label(0, "(Inside the price range of the Hot Zone,\nup/down projections may overlap.)"),
        Column(),
        Group(""),
        {at(2), Check(1911, "Hide Entire Study, Preserving Settings", &S::hidden)},
        {at(9), Check(2185, "Draw ZigZag Line Connecting all Extremes", &S::drawZigZag)},
        {at(10), Check(2162, "Draw Existing Patterns", &S::drawPatterns)},
        {at(11), Check(2176, "Draw Projected (Future) Patterns", &S::drawProjections)}};
    return waves + RatioTable();
}

struct PenRow {
    const char* label;
    S::Pen S::*pen;
    Block block;
    int widthPlace, stylePlace, colorPlace;
    UINT color, width, spin, style;
};

Settings PenLine(const PenRow& row) {
    const auto of = [pen = row.pen]<class T>(T S::Pen::*member) { return DlgField([pen, member](S& s) -> T& { return s.*pen.*member; }); };
    return {Line(row.label),
            {At(row.block, row.colorPlace), Colour(row.color, "", of(&S::Pen::color))},
            {At(row.block, row.widthPlace), Number(row.width, "", of(&S::Pen::width), 1, 50).Spin(row.spin)},
            {At(row.block, row.stylePlace), PenStyle(row.style, "", of(&S::Pen::style))}};
}

// The entry for no colour is listed only when a file has brought it.
StudySetting LabelBox(int place, UINT id, DlgField field) {
    DlgRow row = Colour(id, "", std::move(field));
    row.heads = {"-None-"};
    return {At(kProjected, place), row};
}

Settings AppearancePage() {
    const DlgRow heads = Grid({"Color", "Thick", "Style"});
    Settings rows =
        Settings{PageCheck(kProjected), PageCheck(kCompleted),
                 Group("Completed Patterns -- Triangles connecting extremes, optionally filtered"), heads}
        + PenLine({"Laterals", &S::laterals, kCompleted, 1, 2, 3, 1101, 2143, 2151, 2146})
        + PenLine({"Legs", &S::legs, kCompleted, 4, 5, 6, 1102, 2144, 2152, 2145})
        + Settings{Group("ZigZags -- Broken line connecting the extremes identified by Quorvel"),
                   Grid({"Color", "Thick", "Style", "Show Labels"})}
        + PenLine({"", &S::zigZag, kCompleted, 8, 9, 7, 2180, 2182, 2184, 2183})
        + Settings{{At(kCompleted, 13), Check(2194, "Show Labels", &S::zigZagLabels)},
                   Column(),
                   Group("Projected (Future) Patterns -- Patterns that would occur, if price reaches a Wave Table level"),
                   Grid({"Color", "Thick", "Style", "Label Bkgnd"})}
        + PenLine({"Topping", &S::topping, kProjected, 3, 4, 5, 2167, 2166, 2168, 2165}) + Settings{LabelBox(12, 2186, &S::toppingBox)}
        + PenLine({"Bottoming", &S::bottoming, kProjected, 6, 7, 8, 2169, 2170, 2171, 2172})
        + Settings{LabelBox(13, 2187, &S::bottomingBox)}
        + PenLine({"Legs", &S::projectedLegs, kProjected, 9, 10, 11, 1103, 2147, 2175, 2148})
        + Settings{Group(""),
                   {At(kCompleted, 10), Check(2193, "Show Labels", &S::projectionLabels)},
                   Line(""),
                   {At(kProjected, 1), Check(2174, "Hide legs when within", &S::hideLegsNearEdge)},
                   {At(kProjected, 2), Number(2173, "", &S::edgeBars, 0, 100).Size(64)},
                   Label(0, "bars of right edge."),
                   Line(""),
                   {At(kCompleted, 11), Check(2196, "Reserve space on chart above/below price graph for projections.", &S::reserveSpace)},
                   {At(kCompleted, 12), Number(2195, "", &S::reservePercent, 0, 15).Size(64)},
                   Label(0, "%"),
                   Line(""),
                   Label(0, "(Press <enter> on chart after change to activate.)")};
    for (StudySetting& row : rows) row.page = 1;
    return rows;
}

} // namespace

SettingTable WaveSettingTable() { return {S(), kKeptWhenMissing, DefinitionPage() + AppearancePage()}; }
