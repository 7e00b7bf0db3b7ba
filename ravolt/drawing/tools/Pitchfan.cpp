// Rays from the first point through shares of the line between the other two, and parallel rays from where they cross it.
#include "ECommon/StreamData.h"
#include "platform/ui/include/Button.h"
#include "platform/ui/include/Dialog.h"
#include "platform/ui/include/Edit.h"
#include "platform/ui/include/ListBox.h"
#include "ravolt/drawing/SettingGroups.h"
#include "ravolt/drawing/Tools.h"

using namespace tools;
using namespace record;

namespace {

constexpr int kRays = 9;
constexpr PieceSpan kFan{2, 2 + kRays}, kParallels{kFan.end, kFan.end + kRays};
enum FanControl : UINT { kSlope = kFirstOwnControl, kFirstSame };

// A column whose box "Same" is set has one value in all its lines. The boxes are bits of the first fan line's factor; their order here is
// that of the defaults.
constexpr struct SameBox {
    PieceSpan lines;
    PieceControl column;
    int bit;
} kSameBoxes[] = {{kFan, kColor, 8},       {kFan, kWidth, 4},  {kParallels, kColor, 2},
                  {kParallels, kWidth, 1}, {kFan, kStyle, 32}, {kParallels, kStyle, 16}};

struct Pitchfan : ToolValues {
    Pitchfan() {
        for (size_t i = 0; i < kRays; ++i) {
            lines[kFan.first + i] = {{.color = kRed}, 100 - 12.5 * double(i)};
            lines[kParallels.first + i] = Plain(kGrey);
        }
    }
    std::array<Level, kParallels.end> lines{Level{{0, 1, kTeal}}, Plain(kRed)};
    double slope = 50;
    std::array<int32_t, std::size(kSameBoxes)> same{1, 1, 1, 1, 1, 1};
};

LinePlace InSameBit(int bit) {
    const auto bits = [](const CLine& line) { return int(WholeBars(line.Pieces()[kFan.first].factor) & 63); };
    return {[=](const CLine& line) -> DlgValue { return int64_t((bits(line) & bit) != 0); },
            [=](CLine& line, const DlgValue& on) {
                line.EditPieces()[kFan.first].factor = (bits(line) & ~bit) | (std::get<int64_t>(on) ? bit : 0);
            }};
}

DlgRow Location(int piece) {
    DlgRow row = Number(ControlOf(piece, kRatio), "", {}, piece == kFan.first ? -100 : -1000, 2000);
    row.limited = piece != kFan.first + 2;
    return row;
}

Settings LineGrid(const char* heading, PieceSpan pieces) {
    const bool located = pieces.first == kFan.first;
    std::vector<std::string> heads{"Display:", "Color:", "Thickness:", "Style:"};
    if (located) heads.insert(heads.begin(), "Location, %:");
    Settings grid{Group(heading), Grid(heads)};
    for (int i = pieces.first; i < pieces.end; ++i) {
        const Member<Level> line = Member(&Pitchfan::lines)[i];
        grid += Line("#" + std::to_string(i - pieces.first + 1));
        if (located) grid += Setting(line / &Level::ratio, {}, InPieces(i, &Piece::percent).Derives(), Location(i));
        grid += {Display(PenOf(line) / &Pen::shown, i), PenFields(PenOf(line), i)};
    }
    if (pieces.first < kFan.first) return grid;
    grid += {Line("Same"), Label(0, "")};
    if (located) grid += Label(0, "");
    for (int i = 0; i < int(std::size(kSameBoxes)); ++i)
        if (kSameBoxes[i].lines.first == pieces.first)
            grid += Setting(Member(&Pitchfan::same)[i], 3 + i, InSameBit(kSameBoxes[i].bit), Check(kFirstSame + UINT(i), "Same"));
    return grid;
}

Tool::Description DescribeTool() {
    constexpr int kTextWidth = 240;
    const RecordItem defaultSlope{
        .kind = RecordItem::kCustom, // older versions take it for their default
        .write = [](StreamData& stream, const CLine&) { stream.PutDouble(static_cast<const Pitchfan&>(PitchfanTool().Defaults()).slope); },
        .read = [](StreamData& stream, CLine&) { stream.GetDouble(); }};
    return {.dialog = {1665, "Pitchfan"},
            .page = {1671, "Pitchfan"},
            .shapes = {{{0, kFan.first}, {}}, {{kFan.first, kParallels.end}, {.kind = Piece::kRay}}},
            .settingsMoveTimes = true,
            .record = {Mode(), Block({defaultSlope, Block({Count(kParallels.end, RecordItem::kUpTo), Pieces({0, kParallels.end})})})},
            .settings = {
                StoredRows(
                    Member(&Pitchfan::lines),
                    [](int i) {
                        return StoredPlace{2, i};
                    },
                    RowEnd::kAlertAndStyle),
                LineGrid("Fan Lines", kFan),
                LineGrid("Anchors", {0, kFan.first}),
                Column(),
                LineGrid("Parallel Lines", kParallels),
                Group(kContinued),
                Line(""),
                Label(0, "Parallel line slopes are defined by a fan line at this location (%): ").Size(kTextWidth),
                Setting(&Pitchfan::slope, 1, InPieces(1, &Piece::factor).Derives(), Number(kSlope, "", {}, -1000, 2000)),
            }};
}

// Copies from control to control, so that a field that is half typed brings no message.
class SameColumns : public ToolControls {
public:
    explicit SameColumns(CDialog& window) : m_window(window) {}
    void OnInit() override {
        for (UINT i = 0; i < std::size(kSameBoxes); ++i) OnNotice(kFirstSame + i, BN_CLICKED);
    }
    void OnNotice(UINT id, int code) override {
        for (UINT i = 0; i < std::size(kSameBoxes); ++i) {
            const SameBox& box = kSameBoxes[i];
            if (m_copying || !m_window.IsDlgButtonChecked(kFirstSame + i)) continue;
            if (id == kFirstSame + i) Spread(box, ControlOf(box.lines.first, box.column));
            if (code != (box.column == kWidth ? int(EN_CHANGE) : int(CBN_SELCHANGE))) continue;
            for (int piece = box.lines.first; piece < box.lines.end; ++piece)
                if (id == ControlOf(piece, box.column)) Spread(box, id);
        }
    }

private:
    void Spread(const SameBox& box, UINT id) {
        m_copying = true;
        CWnd* from = m_window.GetDlgItem(id);
        for (int piece = box.lines.first; piece < box.lines.end; ++piece) {
            CWnd* to = m_window.GetDlgItem(ControlOf(piece, box.column));
            if (to == from) continue;
            if (box.column == kWidth)
                to->SetWindowText(from->GetWindowText());
            else if (box.column == kColor)
                static_cast<CColorListBox*>(to)->SelectColor(static_cast<CColorListBox*>(from)->GetColor());
            else
                static_cast<CComboBox*>(to)->SetCurSel(static_cast<CComboBox*>(from)->GetCurSel());
        }
        m_window.UpdateEnabled();
        m_copying = false;
    }
    CDialog& m_window;
    bool m_copying = false;
};

struct Fanning : Tool {
    Fanning() : Tool(Pitchfan(), DescribeTool()) {}
    std::unique_ptr<ToolControls> MakeControls(const ToolControls::Form& form) const override {
        return std::make_unique<SameColumns>(form.window);
    }
    void Derive(Sketch& sketch) const override {
        const Spot &pivot = sketch.a, &zero = sketch.c;
        const double width = double(sketch.b.bar - zero.bar), height = sketch.b.price - zero.price, slope = sketch.Piece(1).factor / 100;
        const BarIndex run = WholeBars(slope * width) + zero.bar - pivot.bar;
        const double rise = zero.price + slope * height - pivot.price;
        for (int i = kFan.first; i < kFan.end; ++i) {
            const double share = sketch.Piece(i).percent / 100;
            const Spot crossing{WholeBars(double(zero.bar) + share * width), zero.price + share * height};
            sketch.Set(i, pivot, crossing);
            sketch.Set(i + kRays, crossing, {crossing.bar + run, crossing.price + rise});
        }
    }
};

} // namespace

Tool& PitchfanTool() {
    static Fanning tool;
    return tool;
}
