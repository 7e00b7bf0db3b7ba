// What the files of the studies are written with: the rows that most dialogs have, and the factory colours.
#pragma once
#include "platform/core/include/Text.h"
#include "ravolt/studies/StudyKind.h"

namespace study {

using namespace dlg;

constexpr COLORREF kBlack = 0, kBlue = RGB(0, 0, 255), kRed = RGB(255, 0, 0), kGreen = RGB(0, 255, 0), kMagenta = RGB(255, 0, 255),
                   kGrey = RGB(128, 128, 128), kDarkGreen = RGB(0, 127, 0), kAutomaticColor = 0xFFFFFFFF;

inline DlgRow Length(UINT id, UINT spin, DlgField field, const char* label = "Length:") {
    return Number(id, label, std::move(field), 1, 1000).Spin(spin);
}
inline DlgRow Thickness(UINT id, UINT spin, DlgField field, const char* label = "Thickness:") {
    return Number(id, label, std::move(field), 1, 100).Spin(spin);
}
inline DlgRow Color(UINT id, DlgField field) { return Colour(id, "Color:", std::move(field)); }
inline DlgRow Hidden(DlgField field) { return Check(1911, "Hidden", std::move(field)); }
inline DlgRow AutoScale(DlgField field) { return Check(1934, "Automatically Adjust Pane Vertical Scale", std::move(field)); }

// `what` may be empty.
inline DlgRow Report(UINT id, const std::string& what, DlgField field) {
    return Check(id, "Report " + what + (what.empty() ? "" : " ") + "in Cursor Data Window", std::move(field));
}

inline DlgRow Source(DlgField field, PriceField last = kVolumeField, const char* label = "Source:") {
    std::vector<std::string> names;
    for (int i = 0; i <= last; ++i) names.push_back(GetPriceFieldName(i));
    return Choice(1110, label, std::move(field), names);
}

inline std::vector<StudyLevel> Levels(std::initializer_list<int> values, COLORREF color, int width) {
    std::vector<StudyLevel> levels;
    for (const int value : values) levels.push_back({double(value), color, width});
    return levels;
}

using Settings = std::vector<StudySetting>;
inline Settings operator+(Settings rows, const Settings& more) {
    rows.insert(rows.end(), more.begin(), more.end());
    return rows;
}

} // namespace study
