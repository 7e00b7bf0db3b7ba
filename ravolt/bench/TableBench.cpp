// Time and sales on a surface of 1920 x 1080, over as many made ticks as a figure needs. What counts is each figure's ratio to its twin.
#include "ECommon/EPrice.h"
#include "client/operators/OperatorTypes.h"
#include "client/operators/SessionServices.h"
#include "client/operators/ticks/TickOperator.h"
#include "ravolt/bench/PlainCells.h"
#include "ravolt/bench/SharedMarket.h"
#include "ravolt/table/BASView.h"
#include "ravolt/tests/TestGrid.h"

#include <benchmark/benchmark.h>

namespace {

class MadeTicks : public TickOperator {
public:
    static inline int count = 0;
    static inline MadeTicks* newest = nullptr;

    MadeTicks(uint16_t type, SessionServices& session) : TickOperator(type, session) { newest = this; }
    bool Create() override {
        std::vector<ETrade> ticks;
        for (int i = 0; i < count; ++i) ticks.push_back(Next());
        Replace(0, ticks);
        return true;
    }
    int Compare(const Operator&) const override { return 1; }
    bool IsRequestPending() const override { return false; }
    void Trade() { Append(Next()); }

private:
    void RequestFrom(ETime) override {}
    ETrade Next() {
        constexpr uint16_t kSides[] = {0, kTradeAtBid, kTradeAtAsk};
        ETrade tick{.yPriceType = kPriceDecimal2, .wFlags = uint16_t(kTradeLast | kSides[m_made % 3])};
        tick.lPrice = int32_t(4400 + m_made % 17);
        tick.dwSize = 100 * (m_made % 23 + 1);
        tick.SetETime(m_session.GetServerETime() - ETime::kDay + m_made++ / 100);
        return tick;
    }
    uint32_t m_made = 0;
};

struct TapeView : EBASView {
    TapeView() : EBASView(kTimeAndSalesWindow) {}
};

struct Tape {
    explicit Tape(int64_t ticks) {
        SharedMarket::Open();
        const OperatorMaker real = FindOperatorMaker(OP_BASALES, DataPath::DataManager);
        AddOperatorMaker(OP_BASALES, DataPath::DataManager, MakeOperator<MadeTicks>);
        MadeTicks::count = int(ticks);
        TableLayout layout = view->GetLayout();
        for (GridColumn& column : layout.columns) column.width = 214; // its nine columns fill the surface
        view->SetLayout(layout);
        view->ChangeExpr("XYZ", false);
        PumpFor(60'000, [this] { return view->Records().Row(0).exists; });
        AddOperatorMaker(OP_BASALES, DataPath::DataManager, real);
        view->RedrawWindow();
    }
    ShownView<TapeView> view{{1920, 1080}};
};

void TapeFullPaint(benchmark::State& state) {
    const Tape tape(1000);
    for (auto _ : state) tape.view->Repaint(), tape.view->SendMessage(WM_PAINT);
}

void TapeFullPaintTwin(benchmark::State& state) {
    const Tape tape(1000);
    PaintCellsOnly(state, *tape.view);
}

// With the reading and drawing that the repaint timer does once for all trades of an interval.
void TapeNewTrade(benchmark::State& state) {
    const Tape tape(state.range());
    for (auto _ : state) {
        MadeTicks::newest->Trade();
        tape.view->ScrollRecords(0);
        tape.view->DrawRefreshed();
    }
}

void TapeScrollPage(benchmark::State& state) {
    const Tape tape(state.range());
    tape.view->ScrollRecords(-int(state.range() / 2));
    int page = tape.view->VisibleLines();
    for (auto _ : state) {
        tape.view->ScrollRecords(page = -page);
        tape.view->DrawRefreshed();
    }
}

BENCHMARK(TapeFullPaint)->Unit(benchmark::kMicrosecond);
BENCHMARK(TapeFullPaintTwin)->Unit(benchmark::kMicrosecond);
BENCHMARK(TapeNewTrade)->Arg(1000)->Arg(1'000'000)->Unit(benchmark::kMicrosecond);
BENCHMARK(TapeScrollPage)->Arg(1000)->Arg(1'000'000)->Unit(benchmark::kMicrosecond);

} // namespace
