// A quote sheet of 12 columns on a surface of 1920 x 1080, fed by the sample market. What counts is each figure's ratio to its twin.
#include "platform/ui/include/WinApp.h"
#include "ravolt/bench/PlainCells.h"
#include "ravolt/bench/SharedMarket.h"
#include "ravolt/sheet/QuoteView.h"
#include "ravolt/tests/TestGrid.h"
#include "tests/support/bench/ThreadTime.h"

#include <benchmark/benchmark.h>

#include <chrono>

namespace {

using Clock = std::chrono::steady_clock;
constexpr DWORD kPatienceMs = 120'000;
constexpr uint8_t kTrade[] = {Snap::Last, Snap::Net, Snap::NetPercent, Snap::TradeSize, Snap::Volume};

double SecondsSince(Clock::time_point begin) { return std::chrono::duration<double>(Clock::now() - begin).count(); }

std::vector<std::string> Symbols(int count, char first = 'Q') {
    std::vector<std::string> symbols;
    for (int i = 0; i < count; ++i)
        symbols.push_back(Format("%c%c%c%c%c", first, 'A' + i / 8000, 'A' + i / 400 % 20, 'A' + i / 20 % 20, 'A' + i % 20));
    return symbols;
}

bool HasPrice(const SnapshotSet* set) {
    uint32_t price;
    return set && set->GetDWord(Snap::Last, &price);
}

struct Sheet {
    Sheet() {
        SharedMarket::Open();
        SheetLayout layout = view->GetLayout();
        layout.columns.clear();
        for (const FieldId field :
             std::initializer_list<FieldId>{Snap::Symbol, Snap::Open, Snap::High, Snap::Low, Snap::Last, Snap::TradeSize, Snap::Net,
                                            Snap::NetPercent, Snap::BestBid, Snap::BestAsk, Snap::Volume, Field::Profit})
            layout.columns.push_back({field, 158});
        view->SetLayout(layout);
    }
    explicit Sheet(int rows) : Sheet() {
        view->LoadSymbolList(Symbols(rows), "");
        WaitForPrices(rows);
        view->PumpChanges();
        view->RedrawWindow();
    }
    SnapshotSet* Set(int line) const { return view->Rows().At(line)->GetSet(); }
    bool WaitForPrices(int rows, const std::function<void()>& eachTurn = {}) const {
        int line = 0;
        return PumpFor(kPatienceMs, [&] {
            if (eachTurn) eachTurn();
            while (line < rows && HasPrice(Set(line))) ++line;
            return line == rows;
        });
    }

    ShownView<EQuoteView> view{{1920, 1080}};
};

// ---- Painting

void SheetFullPaint(benchmark::State& state) {
    const Sheet sheet(100);
    for (auto _ : state) sheet.view->Repaint(), sheet.view->SendMessage(WM_PAINT);
}

void SheetFullPaintTwin(benchmark::State& state) {
    const Sheet sheet(100);
    PaintCellsOnly(state, *sheet.view);
}

void SheetTenCells(benchmark::State& state) {
    const Sheet sheet(100);
    COLORREF color = 0;
    for (auto _ : state) {
        ++color; // so that the cells differ, with the same work of formatting as after a trade
        for (int i = 0; i < 10; ++i) {
            sheet.view->Rows().At(i * 6)->m_colors.text = color & 0xFF;
            sheet.view->RefreshCell(i * 6, i * 7 % 11);
        }
        sheet.view->DrawRefreshed();
    }
}

// ---- Changes and sorting

// The same 1,000 rows change, whatever their number. The second argument adds positions, a subtotal every 100 rows and a total.
void SheetPump(benchmark::State& state) {
    const int count = int(state.range(0));
    const Sheet sheet(count);
    std::vector<SnapshotSet*> changing;
    for (int i = 0; i < 1000; ++i) changing.push_back(sheet.Set(i));
    if (SheetRows& rows = sheet.view->Rows(); state.range(1)) {
        for (int line = 0; line < count; ++line) rows.At(line)->SetPosition({.shares = 100, .basis = 20});
        for (int line = count; line > 0; line -= 100) rows.Insert(line, rows.Make(kSubtotalWord));
        rows.Insert(0, rows.Make(kTotalWord));
        sheet.view->RowsChanged();
    }
    for (auto _ : state) {
        for (SnapshotSet* set : changing) set->SkFieldChange(kTrade);
        sheet.view->PumpChanges();
        sheet.view->DrawRefreshed();
    }
}

// Each round sorts by a field that has nothing to do with the order before.
constexpr FieldId kSortFields[] = {Snap::NetPercent, Snap::Last};

void SheetSort(benchmark::State& state) {
    const Sheet sheet(20000);
    size_t round = 0;
    for (auto _ : state) sheet.view->Rows().Sort(kSortFields[++round % 2], true);
}

void SheetSortTwin(benchmark::State& state) {
    const Sheet sheet(20000);
    std::vector<std::pair<double, const SnapshotSet*>> rows;
    for (int line = 0; line < sheet.view->LineCount(); ++line) rows.emplace_back(0, sheet.Set(line));
    size_t round = 0;
    for (auto _ : state) {
        const FieldId field = kSortFields[++round % 2];
        for (auto& [key, set] : rows) key = set->RetDouble(field);
        std::stable_sort(rows.begin(), rows.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
    }
}

// ---- With the market

void SheetOpen(benchmark::State& state) {
    for (auto _ : state) {
        const Sheet sheet;
        static char first = 'R'; // symbols that nobody has asked for yet
        const auto symbols = Symbols(int(state.range(0)), first++);
        const auto begin = Clock::now();
        LongestTurn longest;
        const auto eachTurn = [&] { longest.End(); };
        sheet.view->LoadSymbolList(symbols, "");
        sheet.WaitForPrices(sheet.view->VisibleLines(), eachTurn);
        state.counters["first screen ms"] = SecondsSince(begin) * 1000;
        if (!sheet.WaitForPrices(int(symbols.size()), eachTurn)) state.SkipWithError("prices are missing");
        state.SetIterationTime(SecondsSince(begin));
        state.counters["longest turn ms"] = longest.Ms();
    }
}

// Processor time of ten seconds with 5,000 live symbols, sorted and with a total.
void SheetLive(benchmark::State& state) {
    const Sheet sheet(5000);
    sheet.view->AddRowFromExpression(5000, kTotalWord);
    sheet.view->SetOrder({true, false, Snap::NetPercent});
    for (auto _ : state) PumpFor(10'000);
}

void SheetLiveTwin(benchmark::State& state) {
    SharedMarket::Open();
    ISSSetSink sink;
    std::vector<SnapshotSet*> sets;
    for (const std::string& symbol : Symbols(5000)) {
        sets.push_back(pArkwellClient->CreateSnapshotSet(symbol.c_str()));
        sets.back()->SetSink(&sink);
        sets.back()->Init();
    }
    PumpFor(kPatienceMs, [&] { return std::ranges::all_of(sets, HasPrice); });
    for (auto _ : state) PumpFor(10'000);
    for (SnapshotSet* set : sets) pArkwellClient->DeleteSnapshotSet(set);
}

} // namespace

// Fixed rounds, since each new try would open its quotes again.
BENCHMARK(SheetFullPaint)->Iterations(300)->Unit(benchmark::kMicrosecond);
BENCHMARK(SheetFullPaintTwin)->Iterations(300)->Unit(benchmark::kMicrosecond);
BENCHMARK(SheetTenCells)->Iterations(3000)->Unit(benchmark::kMicrosecond);
BENCHMARK(SheetPump)->ArgsProduct({{1000, 20000}, {0, 1}})->Iterations(300)->Unit(benchmark::kMicrosecond);
BENCHMARK(SheetSort)->Iterations(30)->Unit(benchmark::kMillisecond);
BENCHMARK(SheetSortTwin)->Iterations(30)->Unit(benchmark::kMillisecond);
BENCHMARK(SheetOpen)->Arg(5000)->Arg(20000)->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK(SheetLive)->Iterations(1)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);
BENCHMARK(SheetLiveTwin)->Iterations(1)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);
