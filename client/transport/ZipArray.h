// Long columns of small numbers, packed to the bit. Their stored forms travel in history answers, so where a chunk ends and how wide
// its items are is part of the format.
#pragma once
#include "platform/core/include/Bytes.h"

#include <algorithm>
#include <unordered_map>
#include <vector>

// Items of one width, which grows with the values. As long as all are 0 there are no bits at all.
class ZipArray2 {
public:
    static constexpr uint32_t kMostItems = 1 << 20; // more in a stored column is damage

    uint32_t GetNItems() const { return m_count; }
    unsigned GetBits() const { return m_bits; } // 0: every item is 0
    bool IsSigned() const { return m_signed; }
    uint32_t Get(uint32_t i) const; // 0 past the end
    int32_t GetSigned(uint32_t i) const;
    bool Fits(uint32_t value) const;
    bool FitsSigned(int32_t value) const;
    void Widen(unsigned bits, bool isSigned);
    void WidenFor(int32_t value);
    void SetValue(uint32_t i, uint32_t value); // both widen and lengthen the array as needed
    void SetSignedValue(uint32_t i, int32_t value);
    void Truncate(uint32_t count);
    void Compact() { m_data.shrink_to_fit(); }
    size_t GetMemSize() const; // as the format counts it

    void Save(ByteWriter& out) const;
    bool Load(ByteReader& in);

private:
    void SetAt(uint32_t i, uint32_t value);
    size_t ByteCount() const { return (size_t(m_count) * m_bits + 7) / 8; }
    void Resize(uint32_t count);

    uint32_t m_count = 0;
    uint8_t m_bits = 0;
    bool m_signed = false;
    std::vector<uint8_t> m_data; // and room for the last window
};

// A run of a column as differences from its first value: for times.
class ZipArrayDelta {
public:
    uint32_t GetNItems() const { return m_values.GetNItems(); }
    int32_t Get(uint32_t i) const { return int32_t(uint32_t(m_base) + uint32_t(m_values.GetSigned(i))); }
    bool Set(uint32_t i, int32_t value, bool mayRefuse); // false: a new run is cheaper than wider items
    void Truncate(uint32_t count) { m_values.Truncate(count); }
    void Compact() { m_values.Compact(); }
    void Save(ByteWriter& out) const;
    bool Load(ByteReader& in);

private:
    static constexpr int32_t kNotSet = INT32_MIN;
    int32_t m_base = kNotSet;
    ZipArray2 m_values;
};

// A run of a column as places in a list of its distinct values: for everything that repeats.
class ZipArrayDict {
public:
    uint32_t GetNItems() const { return m_places.GetNItems(); }
    int32_t Get(uint32_t i) const { return m_values.GetSigned(m_places.Get(i)); }
    bool Set(uint32_t i, int32_t value, bool mayRefuse);
    void Truncate(uint32_t count) { m_places.Truncate(count); }
    void Compact();
    void Save(ByteWriter& out) const;
    bool Load(ByteReader& in);

private:
    bool IsUsedElsewhere(uint32_t i) const;
    uint32_t FindPlace(int32_t value); // past the end for a new one
    void SetValueAt(uint32_t place, int32_t value);
    ZipArray2 m_places, m_values;
    std::unordered_map<int32_t, uint32_t> m_placeOf; // only of a growing run with many values
};

// A column: runs that follow each other. Only the last one grows.
template <class Run> class ZipColumn {
public:
    uint32_t GetNItems() const { return m_runs.empty() ? 0 : m_runs.back().first + m_runs.back().run.GetNItems(); }
    int32_t GetAt(uint32_t i) const {
        if (m_runs.empty()) return 0;
        const Part& part = m_runs[Find(i)];
        return part.run.Get(i - part.first);
    }
    void SetAt(uint32_t i, int32_t value) {
        if (m_runs.empty()) m_runs.push_back({0, {}});
        Part& part = m_runs[Find(i)];
        if (part.run.Set(i - part.first, value, m_runs.size() < kMostRuns)) return;
        part.run.Compact();
        m_runs.push_back({i, {}});
        m_runs.back().run.Set(0, value, false);
    }
    void Truncate(uint32_t count) {
        while (!m_runs.empty() && m_runs.back().first >= count) m_runs.pop_back();
        if (GetNItems() > count) m_runs.back().run.Truncate(count - m_runs.back().first);
    }
    void RemoveAll() { m_runs.clear(); }
    void Compact() {
        if (!m_runs.empty()) m_runs.back().run.Compact();
    }

    void Save(ByteWriter& out) const {
        out.U16(uint16_t(m_runs.size()));
        for (const Part& part : m_runs) part.run.Save(out);
    }
    bool Load(ByteReader& in) {
        RemoveAll();
        for (int left = in.U16(); left > 0 && !in.bad; --left) {
            const uint32_t first = GetNItems();
            m_runs.push_back({first, {}});
            if (!m_runs.back().run.Load(in) || GetNItems() > ZipArray2::kMostItems) return false;
        }
        return !in.bad;
    }

private:
    static constexpr size_t kMostRuns = UINT16_MAX; // the stored count has two bytes
    struct Part {
        uint32_t first;
        Run run;
    };
    size_t Find(uint32_t i) const { // most questions are about the last run
        if (i >= m_runs.back().first) return m_runs.size() - 1;
        const auto after = std::upper_bound(m_runs.begin(), m_runs.end(), i, [](uint32_t n, const Part& part) { return n < part.first; });
        return size_t(after - m_runs.begin()) - 1;
    }
    std::vector<Part> m_runs;
};

using ZipArrayDeltaArray = ZipColumn<ZipArrayDelta>;
using ZipArrayDictArray = ZipColumn<ZipArrayDict>;
