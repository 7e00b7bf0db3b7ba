#include "market/rules/DepthBook.h"

static constexpr const char* kMakers[] = {"HRPL", "CSTM", "LNDQ", "NGTC", "OKAF", "SLVB", "TMRN", "VSTH", "WXCB", "ARDN",
                                          "BRKS", "CLNT", "DRWN", "ELMR", "FNCH", "GLDN", "HZLW", "IVRY", "JNPR", "KSTL"};
static_assert(std::size(kMakers) == 2 * DepthBook::kLevels);

DepthRow DepthBook::RowAt(int index, int64_t now, int64_t middle) const {
    // The last second in which this row was one of the two that change.
    constexpr int kOldest = 120, kRows = 2 * kLevels;
    int64_t changed = now;
    for (; changed > now - kOldest; --changed) {
        const uint64_t r = m_draws(51, uint64_t(changed));
        const int one = int(r % kRows), other = int((uint64_t(one) + 1 + r / 256 % (kRows - 1)) % kRows);
        if (one == index || other == index) break;
    }
    const uint64_t r = m_draws(52, uint64_t(changed) * kRows + uint64_t(index));
    DepthRow row;
    if (r % 8 == 0) return row; // taken back, until its next turn
    row.present = true;
    row.side = index < kLevels ? 'B' : 'A';
    row.level = index % kLevels + 1;
    row.price = middle + (row.side == 'B' ? -row.level : row.level);
    row.name = kMakers[index];
    row.size = int32_t(100 * (1 + r / 8 % 30));
    row.orders = int(1 + r / 1024 % 9);
    row.time = changed;
    return row;
}

void DepthBook::Compute(int64_t now, DepthRow (&rows)[2 * kLevels]) const {
    const int64_t minute = now - FloorMod(now, 60);
    TradingDay day(m_listing, m_listing.exchange->DayAt(minute));
    const int64_t middle = day.PriceAt(minute);
    for (int i = 0; i < 2 * kLevels; ++i) rows[i] = RowAt(i, now, middle);
}

std::vector<DepthChange> DepthBook::Full(int64_t now) {
    Compute(now, m_rows);
    std::vector<DepthChange> all;
    for (const DepthRow& row : m_rows)
        if (row.present) all.push_back({'A', row});
    return all;
}

std::vector<DepthChange> DepthBook::Advance(int64_t now) {
    DepthRow rows[2 * kLevels];
    Compute(now, rows);
    std::vector<DepthChange> changes;
    for (int i = 0; i < 2 * kLevels; ++i) {
        const DepthRow &before = m_rows[i], &after = rows[i];
        if (before == after) continue;
        // Many books know their rows by the price, so a moved row is a new one.
        if (before.present && after.present && before.price == after.price) {
            changes.push_back({'U', after});
        } else {
            if (before.present) changes.push_back({'D', before});
            if (after.present) changes.push_back({'A', after});
        }
        m_rows[i] = after;
    }
    return changes;
}
