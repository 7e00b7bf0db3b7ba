// A text in a font of its own, with its top left corner on a bar and a price, or as far to the left as its end needs. Minimized, a small
// picture stands for it.
#include "platform/ui/include/Button.h"
#include "platform/ui/include/CommonDialogs.h"
#include "platform/ui/include/Edit.h"
#include "platform/ui/include/ListBox.h"
#include "platform/ui/include/Pictures.h"
#include "ravolt/base/LayoutFile.h"
#include "ravolt/base/ReadableColor.h"
#include "ravolt/base/StreamBlock.h"
#include "ravolt/drawing/SettingGroups.h"
#include "ravolt/drawing/ToolLine.h"
#include "ravolt/drawing/Tools.h"
#include "ravolt/panes/DataPane.h"

using namespace tools;

namespace {

enum NoteControl : UINT { kNoteColor = 1033, kText = 1249, kFont = 1251, kMinimize = 1252 };
constexpr UINT kTextFormat = DT_NOPREFIX | DT_NOCLIP;
constexpr int kFrame = 3, kPictureSide = 14;

void PutFont(StreamData& stream, const LOGFONT& font) {
    stream.PutByte(std::bit_cast<std::array<uint8_t, sizeof font>>(font).data(), sizeof font);
}

LOGFONT GetFont(StreamData& stream) {
    std::array<uint8_t, sizeof(LOGFONT)> bytes;
    stream.GetByte(bytes.data(), bytes.size());
    return SafeFont(std::bit_cast<LOGFONT>(bytes));
}

class CTextLine : public ToolLine {
public:
    using ToolLine::ToolLine;
    std::unique_ptr<CLine> Clone() const override { return std::make_unique<CTextLine>(*this); }
    const Note* GetNote() const override { return &m_note; }
    void SetText(const std::string& text) override { SetNote({text, m_note.font}); }
    void SetNote(Note note) {
        m_note = std::move(note);
        m_size.reset();
        ForgetLayout();
    }

private:
    bool ShowsPicture() const { return IsMinimized() || m_note.text.empty(); } // else an empty one could never be found
    void Measure() const;
    void AddFigures(Figures& figures, const ChartAxes& axes) const override;
    void DrawFigures(CDC& dc, const ChartAxes& axes, const CRect& paint) const override;

    Note m_note;
    mutable CFont m_font;
    mutable std::optional<CSize> m_size; // of the text; the font is made with it
};

void CTextLine::Measure() const {
    m_font.CreateFontIndirect(m_note.font);
    CDC dc;
    dc.CreateCompatibleDC();
    dc.SelectObject(&m_font);
    CRect box;
    dc.DrawText(m_note.text, box, kTextFormat | DT_CALCRECT);
    m_size = box.Size();
}

// As far to the left as its end needs
static CRect IntoPane(CRect area, const ChartAxes& axes) {
    const int left = axes.Rect().left - axes.SheetShift(), right = axes.Rect().right - axes.SheetShift();
    if (area.left < right) area.OffsetRect(std::min(std::max(right - kFrame - area.Width(), left + kFrame) - area.left, 0), 0);
    return area;
}

void CTextLine::AddFigures(Figures& figures, const ChartAxes& axes) const {
    if (!axes.CanShow(GetPoint(0).pr)) return;
    if (!m_size) Measure();
    const CPoint corner = ToPixel({axes.XOnSheet(BarOfPoint(0)), axes.Y(GetPoint(0).pr)});
    CRect area{corner, ShowsPicture() ? CSize{kPictureSide, kPictureSide} : *m_size};
    if (!ShowsPicture() && area.right + kFrame > axes.Rect().right) {
        figures.FollowView();
        area = IntoPane(area, axes);
    }
    figures.SetArea(area, kFrame);
    if (GetState() == kPlain) return;

    // A press on the text types, so the frame is what the user drags.
    const CRect& box = figures.Area();
    const double left = box.left - kFrame, top = box.top - kFrame, right = box.right + kFrame - 1, bottom = box.bottom + kFrame - 1;
    const Place corners[] = {{left, top}, {right, top}, {right, bottom}, {left, bottom}, {left, top}};
    const CPen dots(PS_DOT, 1, axes.Pane().GetView().TextColor());
    for (size_t i = 1; i < std::size(corners); ++i) figures.AddSegment(corners[i - 1], corners[i], dots, 0);
}

void CTextLine::DrawFigures(CDC& dc, const ChartAxes& axes, const CRect& paint) const {
    ToolLine::DrawFigures(dc, axes, paint);
    const CRect& box = Layout(axes).Area();
    const int saved = dc.SaveDC();
    dc.SetBkMode(TRANSPARENT);
    if (!dc.IsPrinting()) dc.IntersectClipRect(Layout(axes).Bounds()); // slanted letters would leave traces beside their box
    if (!ShowsPicture()) {
        CFont onPaper;
        CRect place = box;
        dc.SelectObject(&m_font);
        if (const double growth = axes.Pane().GetView().m_letterGrowth; growth != 1) {
            LOGFONT letters = m_note.font;
            letters.lfHeight = int32_t(std::round(letters.lfHeight * growth));
            onPaper.CreateFontIndirect(letters);
            dc.SelectObject(&onPaper);
            dc.DrawText(m_note.text, place, kTextFormat | DT_CALCRECT);
            place = IntoPane(place, axes);
        }
        dc.SetTextColor(ShownColor(axes, 0));
        dc.DrawText(m_note.text, place, kTextFormat);
    } else if (const CIcon* picture = LoadIcon("minimized-note", kPictureSide)) {
        dc.DrawIcon(box.left, box.top, *picture);
    }
    dc.RestoreDC(saved);
}

struct NoteValues : ToolValues {
    std::string text;
    LOGFONT font{
        .lfHeight = -11, .lfOutPrecision = 3, .lfClipPrecision = 2, .lfQuality = 1, .lfPitchAndFamily = 0x22, .lfFaceName = "Arial"};
    COLORREF color = kBlack;
    int32_t minimized = 0;
};

// The field of the dialog shows the note as the chart will.
class NoteControls : public ToolControls {
public:
    explicit NoteControls(const Form& form)
        : m_window(form.window), m_values(static_cast<NoteValues&>(form.values)), m_readOnly(form.forSeveral),
          m_ground(form.pane ? form.pane->GetChartBackColor() : RGB(255, 255, 255)) {}

    void OnInit() override {
        ShowFont();
        if (CWnd* field = m_window.GetDlgItem(kText)) field->EnableWindow(!m_readOnly);
    }
    void OnNotice(UINT id, int code) override {
        if (id == kFont && code == BN_CLICKED && CFontDialog(m_values.font, FALSE, &m_window).DoModal() == IDOK) ShowFont();
        if (id == kNoteColor) ShowFont();
    }
    CBrush* OnCtlColor(CDC& dc, CWnd& control) override {
        const auto* colors = static_cast<CColorListBox*>(m_window.GetDlgItem(kNoteColor));
        if (control.GetDlgCtrlID() != kText || !colors) return nullptr;
        const COLORREF color = colors->GetColor();
        dc.SetTextColor(color == NoteValues().color ? ReadableOn(m_ground.Color(), color, kTextContrast) : color);
        dc.SetBkColor(m_ground.Color());
        return &m_ground;
    }

private:
    void ShowFont() {
        CWnd* field = m_window.GetDlgItem(kText);
        if (!field) return;
        m_font.CreateFontIndirect(m_values.font);
        field->SetFont(&m_font);
        field->Invalidate();
    }
    CDialog& m_window;
    NoteValues& m_values;
    const bool m_readOnly;
    CBrush m_ground;
    CFont m_font;
};

Tool::Description DescribeTool() {
    constexpr int kLongestText = 32000; // a stream keeps little more
    LineRecord stored = record::Plain(1);
    stored.insert(stored.begin(), {.kind = RecordItem::kCustom,
                                   .write =
                                       [](StreamData& stream, const CLine& line) {
                                           PutFont(stream, line.GetNote()->font);
                                           stream.PutString(line.GetNote()->text);
                                       },
                                   .read =
                                       [](StreamData& stream, CLine& line) {
                                           const LOGFONT font = GetFont(stream);
                                           static_cast<CTextLine&>(line).SetNote({stream.GetString(), font});
                                       }});
    LinePlace text{[](const CLine& line) -> DlgValue { return line.GetNote()->text; },
                   [](CLine& line, const DlgValue& value) { line.SetText(std::get<std::string>(value)); }};
    return {
        .dialog = {284, "Notes"},
        .page = {1574, "Notes"},
        .shapes = {{0, {.kind = Piece::kBox, .flags = Piece::kVisible}}},
        .record = std::move(stored),
        .settings = {
            Group(""),
            Setting(&NoteValues::text, {}, std::move(text).Own(), Memo(kText, "").Size(320, 120).Limit(kLongestText).Style(ES_WANTRETURN))
                .DialogOnly(),
            Setting(&NoteValues::color, {}, InPieces(0, &Piece::color), Colour(kNoteColor, "Color:")),
            Setting(&NoteValues::minimized, {}, InFlag(0, Piece::kMinimized), Check(kMinimize, "Minimize")),
            Push(kFont, "Font..."),
        }};
}

// A font is no value that the table could carry, so it travels beside it.
struct Noting : Tool {
    Noting() : Tool(NoteValues(), DescribeTool()) {}
    std::unique_ptr<ToolLine> MakeLine(const ToolRow& row) const override { return std::make_unique<CTextLine>(row); }
    std::unique_ptr<ToolControls> MakeControls(const ToolControls::Form& form) const override {
        return std::make_unique<NoteControls>(form);
    }

    void Take(ToolValues& values, const CLine& line) const override {
        Tool::Take(values, line);
        static_cast<NoteValues&>(values).font = line.GetNote()->font;
    }
    bool Give(const ToolValues& values, CLine& line, Giving what) const override {
        static_cast<CTextLine&>(line).SetNote({line.GetNote()->text, static_cast<const NoteValues&>(values).font});
        return Tool::Give(values, line, what);
    }
    void Read(StreamData& stream, ToolValues& values) const override {
        auto& note = static_cast<NoteValues&>(values);
        const StreamBlock block(stream);
        if (!block || stream.BytesLeft() < sizeof note.font) return;
        note.font = GetFont(stream);
        note.color = stream.GetDWord(note.color);
        note.minimized = stream.GetLong(note.minimized);
    }
    void Write(StreamData& stream, const ToolValues& values) const override {
        const auto& note = static_cast<const NoteValues&>(values);
        const StreamBlock block(stream);
        PutFont(stream, note.font);
        stream.PutDWord(note.color);
        stream.PutLong(note.minimized);
    }
};

} // namespace

Tool& NoteTool() {
    static Noting tool;
    return tool;
}
