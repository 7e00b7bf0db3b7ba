// Where history and live trades meet, for whoever joins the two: both bring what happened while the history was on its way.
#pragma once
#include <cstdint>

class HistoryEnd {
public:
    // Of a trade that was heard meanwhile: it comes behind the history's newest second, or lies in it and isn't known there.
    template <class IsKnown> static bool IsBehind(int64_t time, int64_t newest, const IsKnown& isKnown) {
        return time > newest || (time == newest && !isKnown());
    }

    // Of those that come later: they may lag, so the history has what is older than its end, until they have come as far themselves.
    // What is older from then on was reported late.
    void Set(int64_t end) { m_end = end; }
    void Reach(int64_t time) {
        if (time >= m_end) m_end = INT64_MIN;
    }
    bool Has(int64_t time) const { return time < m_end; }

private:
    int64_t m_end = INT64_MIN;
};
