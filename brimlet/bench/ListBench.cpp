// A headline list of 1200 x 800 on a scripted feed. What counts is each figure's ratio to its twin.
#include "brimlet/query/HeadlineCommands.h"
#include "brimlet/tests/ListWindow.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Clock.h"
#include "tests/support/TestHome.h"

#include <benchmark/benchmark.h>

#include <malloc.h>
#include <random>

namespace {

using Clock = std::chrono::steady_clock;
constexpr int kFew = 200, kSome = 10'000, kMany = 100'000;

double SecondsOf(const std::function<void()>& work) {
    const Clock::time_point begin = Clock::now();
    work();
    return std::chrono::duration<double>(Clock::now() - begin).count();
}

std::vector<ScriptedNews::Item> Items(int count) {
    std::vector<ScriptedNews::Item> items;
    for (int i = 0; i < count; ++i) items.push_back({Format("Company %06d reports its quarter and raises its outlook", i), "XYZ ABC"});
    return items;
}

// Scrolled to its middle, with some rows selected.
struct LongList : RunningBrimlet {
    explicit LongList(int64_t count) {
        news.Send(Items(int(count)));
        SetSettingInt(SettingId::SinglePreview, 1);
        list.emplace(OpenList());
        AfxGetMainWnd()->MoveWindow(0, 0, 1240, 1000);
        list->document.Frame()->MoveWindow(0, 0, 1200, 800);
        const int middle = int(count / 2);
        list->table.SetSelection({{middle, middle + 3}, {middle + 9, middle + 9}}, middle);
        list->table.SetTopIndex(middle);
        Paint();
    }
    void Paint() { benchmark::DoNotOptimize(CaptureWindow(list->table)); }
    void TakeNews() { // the control lays its rows out when it is first asked for a place
        list->view.Refresh();
        benchmark::DoNotOptimize(list->table.GetTopIndex());
    }
    void AwaitCount(int count) { // the loop doesn't run meanwhile, so the list does nothing unmeasured
        while (list->document.Link().Count() < count) Sleep(0);
    }

    std::optional<ListWindow> list;
};

void PaintRows(benchmark::State& state) {
    LongList shown(state.range(0));
    for (auto _ : state) shown.Paint();
}
BENCHMARK(PaintRows)->Arg(kFew)->Arg(kMany)->Iterations(500)->Unit(benchmark::kMicrosecond);

void ScrollByAPage(benchmark::State& state) {
    LongList shown(state.range(0));
    CHeadlineTable& table = shown.list->table;
    int direction = 1;
    for (auto _ : state) {
        table.SetTopIndex(table.GetTopIndex() + (direction = -direction) * table.GetCountPerPage());
        shown.Paint();
    }
}
BENCHMARK(ScrollByAPage)->Arg(kFew)->Arg(kMany)->Iterations(500)->Unit(benchmark::kMicrosecond);

void SortTheRecordsTwin(benchmark::State& state) {
    std::vector<HeadlineRecord> records(kMany);
    std::mt19937 random;
    for (auto _ : state) {
        for (HeadlineRecord& record : records) record.SetNumber(HeadlineField::Time, int32_t(random() % kSecondsPerDay));
        state.SetIterationTime(SecondsOf([&] {
            std::sort(records.begin(), records.end(),
                      [](const auto& a, const auto& b) { return a.Number(HeadlineField::Time) < b.Number(HeadlineField::Time); });
        }));
    }
}
BENCHMARK(SortTheRecordsTwin)->UseManualTime()->Iterations(5)->Unit(benchmark::kMillisecond);

void OneNewHeadline(benchmark::State& state) {
    LongList shown(kMany);
    int count = kMany;
    for (auto _ : state)
        state.SetIterationTime(SecondsOf([&] {
            shown.news.SendOne({"One more"});
            shown.AwaitCount(++count);
            shown.TakeNews();
        }));
}
BENCHMARK(OneNewHeadline)->UseManualTime()->Iterations(50)->Unit(benchmark::kMillisecond);

void OneChangedMark(benchmark::State& state) {
    LongList shown(kMany);
    const int32_t headline = shown.list->table.Rows().IdAt(kMany / 3);
    bool flagged = false;
    for (auto _ : state) {
        std::ignore =
            shown.list->document.Link().Execute(ForHeadlines(SetCommand(HeadlineField::Flagged, flagged = !flagged), {&headline, 1}));
        shown.TakeNews();
    }
}
BENCHMARK(OneChangedMark)->UseRealTime()->Iterations(50)->Unit(benchmark::kMillisecond);

void SelectAllAndMark(benchmark::State& state) {
    LongList shown(state.range(0));
    bool read = false;
    for (auto _ : state) {
        shown.list->table.SelectOnly(0);
        GiveCommand(ID_SELECT_ALL);
        GiveCommand((read = !read) ? ID_MARK_READ : ID_MARK_UNREAD);
        shown.TakeNews();
    }
}
BENCHMARK(SelectAllAndMark)->Arg(kSome)->Arg(kMany)->UseRealTime()->Iterations(10)->Unit(benchmark::kMillisecond);

// Every cursor that a burst opens shows as another count of rows.
void ABurstOfHeadlines(benchmark::State& state) {
    constexpr int kBurst = 1000;
    LongList shown(kMany);
    int count = kMany, seen = kMany, cursors = 0;
    for (auto _ : state) {
        for (const ScriptedNews::Item& item : Items(kBurst)) shown.news.SendOne(item);
        count += kBurst;
        Soon([&] {
            cursors += std::exchange(seen, shown.list->table.GetItemCount()) != shown.list->table.GetItemCount();
            return seen == count;
        });
    }
    state.counters["cursors"] = benchmark::Counter(cursors, benchmark::Counter::kAvgIterations);
}
BENCHMARK(ABurstOfHeadlines)->UseRealTime()->Iterations(5)->Unit(benchmark::kMillisecond);

} // namespace

int main(int argc, char** argv) {
    benchmark::Initialize(&argc, argv);
    // Else the first benchmark alone pays for fresh pages under each picture that it takes.
    mallopt(M_MMAP_THRESHOLD, 32 << 20);
    mallopt(M_TRIM_THRESHOLD, 256 << 20);
    TestHome home;
    CWindowApplication application(argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
