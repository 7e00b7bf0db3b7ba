#include "ravolt/studies/overlays/WavePatterns.h"

#include <gmock/gmock.h>

#include <random>

using namespace waves;

namespace {

using Corners = std::tuple<int32_t, int32_t, int32_t, double>; // the three records, and the ratio

// Few different values, so that extremes are often equal; some records are both top and bottom.
std::vector<Extreme> RandomExtremes(int count) {
    std::mt19937 random(7);
    std::vector<Extreme> extremes;
    for (int32_t record = 0; record < count; ++record) {
        const auto kinds = 1 + random() % 3;
        Extreme& extreme = extremes.emplace_back(Extreme{record, {}});
        if (kinds & 1) extreme.values[kTops] = double(14 + random() % 9);
        if (kinds & 2) extreme.values[kBottoms] = double(10 + random() % 9);
    }
    return extremes;
}

} // namespace

TEST(WavePatterns, AreThoseOfThePlainSearch) {
    const std::vector<Extreme> all = RandomExtremes(60);
    std::vector<Corners> expected, found;
    for (const int side : {0, 1})
        for (size_t p = 0; p < all.size(); ++p)
            for (size_t j = p + 1; j < all.size(); ++j) {
                const auto first = all[p].values[side], second = all[j].values[side];
                const auto beyond = [&](double a, double b) { return side ? a > b : a < b; };
                std::optional<Point> best;
                for (size_t k = p; first && second && k <= j; ++k)
                    if (const auto o = all[k].values[1 - side];
                        o && beyond(*o, *first) && beyond(*o, *second) && (!best || beyond(*o, best->value)))
                        best = Point{all[k].record, *o};
                if (best) expected.emplace_back(p, j, best->record, (*second - best->value) / (*first - best->value) * 100);
            }
    for (const Pattern& p : FindPatterns(all, {}, std::nullopt, SIZE_MAX))
        found.emplace_back(p.first.record, p.second.record, p.opposite.record, p.ratio);
    EXPECT_GT(found.size(), 1000u);
    EXPECT_TRUE(std::ranges::is_sorted(found, std::greater(), [](const Corners& corners) { return std::get<1>(corners); }));
    std::ranges::sort(expected);
    std::ranges::sort(found);
    EXPECT_EQ(found, expected);
    EXPECT_EQ(FindPatterns(all, {}, std::nullopt, 10).size(), 10u);
}

TEST(WavePatterns, TheTableThinsThemOut) {
    const Extreme swing[] = {{0, {200, std::nullopt}}, {5, {std::nullopt, 100}}, {9, {158, std::nullopt}}};
    const double table[] = {50, 61.8};
    EXPECT_EQ(FindPatterns(swing, table, 8, 9).at(0).tableRatio, 61.8);
    EXPECT_TRUE(FindPatterns(swing, table, 3, 9).empty() && FindPatterns(swing, {}, 8, 9).empty());
    EXPECT_NEAR(FindPatterns(swing, table, std::nullopt, 9).at(0).ratio, 58, 1e-9);
    EXPECT_TRUE(FindPatterns(RandomExtremes(100'000), std::array{9999.0}, 1, 2000).empty()); // and it ends
}

TEST(WavePatterns, ProjectionsLieBeyondTheHotZone) {
    const Extreme swing[] = {{0, {200, std::nullopt}}, {5, {std::nullopt, 100}}, {9, {std::nullopt, 90}}};
    const double table[] = {38, 50, 100, 600, 160};
    const auto levels = [&](const ProjectionRules& rules) {
        std::vector<double> found;
        for (const Projection& projection : FindProjections(swing, table, rules, 99)) found.push_back(projection.level);
        return found;
    };
    EXPECT_THAT(levels({155, 140, 160, 500, 6}), testing::ElementsAre(150, 200, 260));
    EXPECT_THAT(levels({155, 155, 155, 500, 1}), testing::ElementsAre(200));
    EXPECT_THAT(levels({95, 95, 95, 500, 6}), testing::IsEmpty()); // the swing has not turned
}
