// A depth window of 100 rows a side on a surface of 1920 x 1080. What counts is each figure's ratio to its twin.
#include "client/operators/OpSnapshotBase.h"
#include "ravolt/base/messages.h"
#include "ravolt/bench/SharedMarket.h"
#include "ravolt/depth/LevelIIView.h"
#include "ravolt/tests/ScriptedBook.h"
#include "ravolt/tests/TestGrid.h"

#include <benchmark/benchmark.h>

namespace {

struct Depth {
    Depth() {
        SharedMarket::Open();
        view->ChangeExpr("BUSY");
        PumpFor(60'000, [&] { return view->Book().Side(BookSide::Bid).Count() >= 100; });
        view->SendMessage(WM_DRAW_REFRESHED);
        view->RedrawWindow();
    }
    static Operator& Book() {
        const std::unique_ptr<SnapshotSet> any(pArkwellClient->CreateSnapshotSet("BUSY"));
        const OperatorMgr& operators = any->GetOperator()->GetManager();
        for (OpId id = 1;; ++id)
            if (Operator* op = operators.FindOperator(id); op && op->GetType() == OP_LEVELII) return *op;
    }
    ShownView<CLevelIIView> view{{1920, 1080}};
};

void DepthFullPaint(benchmark::State& state) {
    const Depth depth;
    for (auto _ : state) depth.view->Invalidate(FALSE), depth.view->SendMessage(WM_PAINT);
}

void DepthFullPaintTwin(benchmark::State& state) {
    const Depth depth;
    const DepthLayout& layout = depth.view->Layout();
    const DepthSettings& settings = depth.view->Settings();
    CFont font(settings.font);
    std::vector<std::pair<CRect, GridCell>> cells;
    CClientDC measuring(&*depth.view);
    const DepthEmphasis nobody;
    const DepthPainter painter(measuring, font, settings, layout, nobody);
    for (const BookSide side : kBookSides) {
        for (int position = 0; position < layout.VisibleRows(); ++position) {
            const CRect row = layout.RowsRect(side, {position, position + 1});
            for (int i = 0; i < std::ssize(settings.columns[side]); ++i)
                cells.emplace_back(
                    CRect(layout.Left(side, i), row.top, layout.Right(side, i), row.bottom),
                    painter.Cell(side, *depth.view->Book().Side(side).At(position), settings.columns[side][size_t(i)].field));
        }
    }
    for (auto _ : state) {
        CClientDC dc(&*depth.view);
        dc.SelectObject(&font);
        for (const auto& [rect, cell] : cells) {
            dc.SetBkColor(cell.colors.back);
            dc.ExtTextOut(rect.left, rect.top, ETO_OPAQUE, &rect, cell.text);
        }
    }
}

// From the operator's message to the surface, with the meter.
void DepthOneRow(benchmark::State& state) {
    const Depth depth;
    ScriptedOrder order{"BEST", depth.view->Book().Side(BookSide::Bid).At(0)->numbers.units + 1};
    Operator& book = Depth::Book();
    for (auto _ : state) {
        order.size = order.size % 900 + 100;
        order.SendTo(book);
        depth.view->SendMessage(WM_DRAW_REFRESHED);
    }
}

// With staling on; the argument says whether every row is staled.
void DepthSort(benchmark::State& state) {
    const Depth depth;
    DepthSide side(BookSide::Bid);
    StalingPass pass{.expression = "NASDAQ:BUSY", .staleAll = state.range(0) != 0, .resort = true};
    for (auto _ : state) {
        side.Read(*depth.view->Book().GetSet(), "BUSY", {});
        side.Sort(false, &pass);
        pass.staleAll = false;
    }
    PenaltyBox().ClearManual();
}

} // namespace

// Fixed rounds, since each new try would open its book again.
BENCHMARK(DepthFullPaint)->Iterations(1000)->Unit(benchmark::kMicrosecond);
BENCHMARK(DepthFullPaintTwin)->Iterations(1000)->Unit(benchmark::kMicrosecond);
BENCHMARK(DepthOneRow)->Iterations(3000)->Unit(benchmark::kMicrosecond);
BENCHMARK(DepthSort)->Arg(0)->Arg(1)->Iterations(10000)->Unit(benchmark::kMicrosecond);
