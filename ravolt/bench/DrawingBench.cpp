// Drawings on the busy chart. Each benchmark times its work and a twin by turns, and tells their ratio.
#include "ECommon/StreamData.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/ui/include/TestDriver.h"
#include "ravolt/bench/BusyChart.h"
#include "ravolt/drawing/LinesDialogs.h"
#include "ravolt/drawing/Tools.h"

#include <benchmark/benchmark.h>

#include <chrono>
#include <random>

namespace {

struct DrawnChart : BusyChart {
    // Of all tools, so many bars before the visible ones. Out of view they lie far above the prices too, as many run on to the right.
    explicit DrawnChart(int count, BarIndex barsBack = 0) {
        std::mt19937 random(1);
        const ChartAxes& axes = Lines().Axes();
        for (int i = 0; i < count; ++i) {
            const ToolRow& row = ToolRows()[size_t(i) % ToolRows().size()];
            auto line = CreateLine(nullptr, row.id);
            const CPoint start{50 + int(random() % 1600), 200 + int(random() % 600)};
            const CPoint points[] = {start, start + CSize{100, -80}, start + CSize{160, -20}};
            for (int point = 0; point < row.points; ++point) line->SetPoint(point, *axes.AnchorAt(points[point]));
            line->SetText("Support held twice");
            line->Derive(axes);
            if (barsBack) (void)line->MoveAll(axes, -barsBack, [](double price) { return price + 1e4; });
            Lines().AddLine(std::move(line));
        }
        PaintAll();
    }
    PaneLines& Lines() { return Price().Lines(); }
    const auto& All() { return Lines().GetCurrentGroup()->m_Lines; }
    void PaintOnly(const CRect& area) {
        invalid = {area};
        PaintInvalid();
    }
};

struct Surface {
    Surface(const LOGFONT& description) : font(description) {
        bitmap.CreateCompatibleBitmap(2100, 1080);
        dc.CreateCompatibleDC();
        dc.SelectObject(&bitmap);
        dc.SelectObject(&font);
        dc.SetBkMode(TRANSPARENT);
    }
    CFont font;
    CBitmap bitmap;
    CDC dc;
};

void Compare(benchmark::State& state, const std::function<void()>& work, const std::function<void()>& twin) {
    const auto seconds = [](const std::function<void()>& run) {
        const auto begin = std::chrono::steady_clock::now();
        run();
        return std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count();
    };
    double least = 1e9, leastOfTwin = 1e9;
    for (auto _ : state) {
        least = std::min(least, seconds(work));
        leastOfTwin = std::min(leastOfTwin, seconds(twin));
    }
    state.counters["ms"] = least * 1000;
    state.counters["ratio"] = least / leastOfTwin;
}

// The twin draws the same clipped lines and texts from a ready list. At most 1.5; argument 1: after each scroll, with their layout.
void DrawingsInView(benchmark::State& state) {
    DrawnChart chart(300);
    Surface surface(chart.m_lfChart);
    const CRect pane = chart.Price().GetRect();
    surface.dc.IntersectClipRect(pane);
    std::vector<Figures> ready;
    for (const auto& line : chart.All()) ready.push_back(line->Layout(chart.Lines().Axes()));
    int step = 1;
    const auto twin = [&] {
        for (const Figures& figures : ready) {
            for (Figures::Stroke stroke : figures.Strokes()) {
                if (!Overlap(stroke.box, pane)) continue;
                const CSelect pen(surface.dc, stroke.pen);
                surface.dc.Polyline(&figures.Points()[stroke.first], int(stroke.count));
            }
            for (const Figures::Text& text : figures.Texts()) {
                if (!Overlap(text.box, pane)) continue;
                surface.dc.SetTextColor(text.color);
                surface.dc.TextOut(text.at.x, text.at.y, text.text);
            }
        }
    };
    Compare(
        state,
        [&] {
            if (state.range(0)) chart.m_pHScale->ScrollBy(step = -step);
            chart.Lines().Draw(surface.dc);
        },
        twin);
}

// A ray from years away and ellipses a thousand times the pane, against those that fit: at most 1.
void DrawingsFarAndHuge(benchmark::State& state) {
    DrawnChart chart(0);
    const ChartAxes& axes = chart.Lines().Axes();
    Surface surface(chart.m_lfChart);
    const auto make = [&](UINT tool, BarIndex bars, double rise) {
        auto line = CreateLine(nullptr, tool);
        CCharPoint seen = *axes.AnchorAt({1200, 400}), far{.pr = seen.pr - rise};
        (void)axes.MoveToBar(far, axes.BarOf(seen) - bars);
        if (tool == ID_TOOL_CIRCLES)
            seen.pr = far.pr + rise * std::sqrt(2), (void)axes.MoveToBar(seen, axes.BarOf(far) + BarIndex(double(bars) * std::sqrt(2)));
        line->SetPoint(0, far);
        line->SetPoint(1, seen);
        line->Derive(axes);
        return line;
    };
    const UINT tool = UINT(state.range(0));
    const auto huge = make(tool, 200000, 200), fitting = make(tool, tool == ID_TOOL_RAY ? 1200 : 200, tool == ID_TOOL_RAY ? 1.2 : 0.2);
    const auto draw = [&](CLine& line) {
        line.SetHover(false); // so that it is laid out again
        line.Draw(surface.dc, axes, axes.Rect());
    };
    Compare(
        state, [&] { draw(*huge); }, [&] { draw(*fitting); });
}

// Against the bare chart: at most 1.2. Argument 1: while scrolling.
void DrawingsOutOfView(benchmark::State& state) {
    DrawnChart drawn(5000, 30000), bare(0);
    const auto paint = [&](DrawnChart& chart) {
        if (state.range(0)) {
            chart.ScrollAndRefresh(-1);
            chart.PaintInvalid();
            chart.ScrollAndRefresh(1);
        }
        chart.PaintAll();
    };
    Compare(
        state, [&] { paint(drawn); }, [&] { paint(bare); });
}

// The next three against a whole paint: at most 0.2, 1 and 1.
void DrawingsOverAChangedBar(benchmark::State& state) {
    DrawnChart chart(300);
    const CRect pane = chart.Price().GetRect();
    Compare(
        state,
        [&] {
            chart.PaintOnly({pane.right - 14, pane.top, pane.right - 2, pane.bottom});
        },
        [&] { chart.PaintAll(); });
}

void DrawingsHitTest(benchmark::State& state) {
    DrawnChart chart(5000);
    Compare(
        state,
        [&] {
            benchmark::DoNotOptimize(chart.Lines().HitTestLines({1500, 500}));
        },
        [&] { chart.PaintAll(); });
}

void DrawingsDragStep(benchmark::State& state) {
    DrawnChart chart(300);
    ChooseTool(ID_TOOL_RETRACEMENT);
    chart.Lines().OnLButtonDown(0, {800, 600});
    int y = 400;
    Compare(
        state,
        [&] {
            chart.Lines().OnMouseMove(0, {1000, y ^= 8});
            chart.PaintInvalid();
        },
        [&] { chart.PaintAll(); });
    ChooseTool(ID_TOOL_POINTER);
}

// 10,000 drawings against 1,000: about 10.
void DrawingsSavedLoadedAndListed(benchmark::State& state) {
    DrawnChart many(10000), few(1000);
    const std::string path = PathJoin(ProgramFolder(), "drawings");
    const auto run = [&](DrawnChart& chart) {
        SaveStream(path, "The drawings", [&](StreamData& stream) { chart.Lines().SaveLineGroups(stream, true); });
        chart.Lines().ClearLineGroups();
        if (StreamData stream; stream.Open(path, false)) chart.Lines().LoadLineGroups(stream);
        CDlgLines dialog;
        dialog.AddChart("", chart.Price());
        drive::OnNextDialog(dialog.Number(), [](CDialog& open) { open.EndDialog(IDCANCEL); });
        dialog.DoModal();
    };
    Compare(
        state, [&] { run(many); }, [&] { run(few); });
}

// Within 300 ms.
void DrawingsLargestDialog(benchmark::State& state) {
    for (auto _ : state) {
        drive::OnNextDialog(1745, [](CDialog& open) { open.EndDialog(IDCANCEL); });
        CreateLine(nullptr, ID_TOOL_EXTENSION)->EditProperties(nullptr, false);
    }
}

} // namespace

BENCHMARK(DrawingsInView)->Arg(0)->Arg(1)->Iterations(30);
BENCHMARK(DrawingsFarAndHuge)->Arg(ID_TOOL_RAY)->Arg(ID_TOOL_CIRCLES)->Iterations(200);
BENCHMARK(DrawingsOutOfView)->Arg(0)->Arg(1)->Iterations(50);
BENCHMARK(DrawingsOverAChangedBar)->Iterations(30);
BENCHMARK(DrawingsHitTest)->Iterations(5);
BENCHMARK(DrawingsDragStep)->Iterations(30);
BENCHMARK(DrawingsSavedLoadedAndListed)->Iterations(3);
BENCHMARK(DrawingsLargestDialog)->Iterations(5)->Unit(benchmark::kMillisecond);
