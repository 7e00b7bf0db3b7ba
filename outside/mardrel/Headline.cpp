#include "outside/mardrel/Headline.h"

#include "outside/marketline/MarketLine.h"
#include "platform/core/include/Text.h"

namespace mardrel {

constexpr int kNumbersPerDay = 1 << 15, kLastDay = UINT16_MAX;

std::optional<Headline> Headline::FromRow(std::string_view row) {
    marketline::RowReader fields(row);
    const std::string_view key = fields.Text();
    const size_t dash = key.find('-');
    if (dash == key.npos) return {};
    const int day = ParseInt(key.substr(0, dash)), number = ParseInt(key.substr(dash + 1));
    if (day < 1 || day > kLastDay || number < 0 || number >= kNumbersPerDay) return {};

    Headline headline{.id = day * kNumbersPerDay + number, .time = fields.Number()};
    if (headline.Key() != key) return {};
    headline.symbols = fields.Text();
    headline.categories = fields.Text();
    headline.source = fields.Text();
    headline.text = fields.Text();
    headline.lowerText = Lower(headline.text);
    return headline;
}

int Headline::DayOf(int32_t id) { return id / kNumbersPerDay; }

std::string Headline::Key() const { return std::to_string(DayOf(id)) + '-' + std::to_string(id % kNumbersPerDay); }

} // namespace mardrel
