#include "client/transport/ZipArray.h"

#include "client/transport/BitStream.h"

namespace {

constexpr uint8_t kSignedMark = 0x40, kNoBitsMark = 0x80;
constexpr size_t kWindow = 8;

unsigned CountWidth(uint32_t count) { return count <= UINT8_MAX ? 1 : count <= UINT16_MAX ? 2 : 4; }

void WriteCount(ByteWriter& out, uint32_t count) { out.Write(&count, CountWidth(count)); }

uint32_t ReadCount(ByteReader& in, unsigned width) {
    switch (width) {
    case 1: return in.U8();
    case 2: return in.U16();
    case 4: return in.U32();
    default: in.bad = true; return 0;
    }
}

uint32_t Magnitude(int32_t value) { return value < 0 ? 0 - uint32_t(value) : uint32_t(value); }

} // namespace

uint32_t ZipArray2::Get(uint32_t i) const { return m_bits && i < m_count ? ReadBits(m_data.data(), size_t(i) * m_bits, m_bits) : 0; }

int32_t ZipArray2::GetSigned(uint32_t i) const {
    const uint32_t value = Get(i);
    if (!m_signed || !m_bits) return int32_t(value);
    const unsigned unused = 32 - m_bits;
    return int32_t(value << unused) >> unused;
}

bool ZipArray2::Fits(uint32_t value) const { return value == 0 || BitsNeeded(value) <= m_bits; }

bool ZipArray2::FitsSigned(int32_t value) const {
    if (value >= 0 && !m_signed) return Fits(uint32_t(value));
    if (m_bits < 2 || !m_signed) return false;
    return m_bits == 32 || Magnitude(value) < uint32_t(1) << (m_bits - 1);
}

void ZipArray2::Widen(unsigned bits, bool isSigned) {
    ZipArray2 wider;
    wider.m_bits = uint8_t(bits);
    wider.m_signed = isSigned;
    wider.Resize(m_count);
    if (m_bits && wider.m_bits)
        for (uint32_t i = 0; i < m_count; ++i)
            WriteBits(wider.m_data.data(), size_t(i) * wider.m_bits, wider.m_bits, uint32_t(GetSigned(i)));
    *this = std::move(wider);
}

void ZipArray2::WidenFor(int32_t value) {
    if (value >= 0 && !m_signed) return Widen(BitsNeeded(uint32_t(value)), false);
    unsigned bits = BitsNeeded(Magnitude(value)) + 1;
    if (!m_signed) bits = std::max(bits, m_bits + 1u); // what is there gets a sign too
    Widen(std::min(bits, 32u), true);
}

void ZipArray2::Resize(uint32_t count) {
    m_count = count;
    if (m_bits) m_data.resize(ByteCount() + kWindow);
}

void ZipArray2::SetAt(uint32_t i, uint32_t value) {
    if (i >= m_count) Resize(i + 1);
    if (m_bits) WriteBits(m_data.data(), size_t(i) * m_bits, m_bits, value);
}

void ZipArray2::SetValue(uint32_t i, uint32_t value) {
    if (!Fits(value)) Widen(BitsNeeded(value), false);
    SetAt(i, value);
}

void ZipArray2::SetSignedValue(uint32_t i, int32_t value) {
    if (!FitsSigned(value)) WidenFor(value);
    SetAt(i, uint32_t(value));
}

void ZipArray2::Truncate(uint32_t count) {
    for (uint32_t i = count; m_bits && i < m_count; ++i) SetAt(i, 0); // later items may count on finding 0
    if (count < m_count) Resize(count);
}

size_t ZipArray2::GetMemSize() const { return m_bits ? 3 + CountWidth(m_count) + ByteCount() : 4; }

// A head byte with the width of the count; without bits only the count follows, else the width of the items, the count and the items.
void ZipArray2::Save(ByteWriter& out) const {
    const unsigned width = CountWidth(m_count);
    if (!m_bits) {
        out.U8(uint8_t(kNoBitsMark | width));
        WriteCount(out, m_count);
        return;
    }
    out.U8(uint8_t(width | (m_signed ? kSignedMark : 0)));
    out.U8(m_bits);
    WriteCount(out, m_count);
    out.Write(m_data.data(), ByteCount());
}

bool ZipArray2::Load(ByteReader& in) {
    *this = {};
    const uint8_t head = in.U8();
    const bool hasBits = !(head & kNoBitsMark);
    const unsigned bits = hasBits ? in.U8() : 0;
    const uint32_t count = ReadCount(in, hasBits ? head & 0x0F : head & 0x7F);
    if (in.bad || (hasBits && bits == 0) || bits > 32 || count > kMostItems) return false;
    m_signed = hasBits && head & kSignedMark;
    m_bits = uint8_t(bits);
    m_count = count;
    const std::span<const uint8_t> items = in.Take(ByteCount());
    if (in.bad) {
        *this = {};
        return false;
    }
    if (hasBits) {
        Resize(count);
        std::copy(items.begin(), items.end(), m_data.begin());
    }
    return true;
}

bool ZipArrayDelta::Set(uint32_t i, int32_t value, bool mayRefuse) {
    if (m_base == kNotSet) m_base = value;
    const int32_t difference = int32_t(uint32_t(value) - uint32_t(m_base));
    if (mayRefuse && i == GetNItems() && !m_values.FitsSigned(difference)
        && (m_values.GetMemSize() + 4) * 8 < size_t(i) * (m_values.GetBits() + 2))
        return false;
    m_values.SetSignedValue(i, difference);
    return true;
}

void ZipArrayDelta::Save(ByteWriter& out) const {
    out.I32(m_base);
    m_values.Save(out);
}

bool ZipArrayDelta::Load(ByteReader& in) {
    m_base = in.I32();
    return m_values.Load(in);
}

bool ZipArrayDict::IsUsedElsewhere(uint32_t i) const {
    const uint32_t place = m_places.Get(i);
    for (uint32_t other = GetNItems(); other-- > 0;)
        if (other != i && m_places.Get(other) == place) return true;
    return false;
}

uint32_t ZipArrayDict::FindPlace(int32_t value) {
    constexpr uint32_t kFew = 32;
    const uint32_t known = m_values.GetNItems();
    if (known <= kFew) {
        for (uint32_t place = known; place-- > 0;)
            if (m_values.GetSigned(place) == value) return place;
        return known;
    }
    if (m_placeOf.empty())
        for (uint32_t place = 0; place < known; ++place) m_placeOf[m_values.GetSigned(place)] = place;
    const auto found = m_placeOf.find(value);
    return found == m_placeOf.end() ? known : found->second;
}

void ZipArrayDict::SetValueAt(uint32_t place, int32_t value) {
    if (!m_placeOf.empty()) {
        if (place < m_values.GetNItems()) m_placeOf.erase(m_values.GetSigned(place));
        m_placeOf[value] = place;
    }
    m_values.SetSignedValue(place, value);
}

bool ZipArrayDict::Set(uint32_t i, int32_t value, bool mayRefuse) {
    const uint32_t known = m_values.GetNItems();
    if (const uint32_t place = FindPlace(value); place < known) {
        m_places.SetValue(i, place);
        return true;
    }
    const uint32_t count = GetNItems();
    if (i < count && !IsUsedElsewhere(i)) {
        SetValueAt(m_places.Get(i), value);
        return true;
    }
    if (!m_places.Fits(known)) {
        const unsigned bits = m_places.GetBits();
        if (mayRefuse && i == count && known < i / 2
            && (m_places.GetMemSize() + m_values.GetMemSize()) * 8 < size_t(i) * (bits + 2) + 9 * size_t(known))
            return false;
        m_places.Widen(std::max(bits + 1, BitsNeeded(known)), false);
    }
    SetValueAt(known, value);
    m_places.SetValue(i, known);
    return true;
}

void ZipArrayDict::Compact() {
    m_places.Compact();
    m_values.Compact();
    m_placeOf = {};
}

void ZipArrayDict::Save(ByteWriter& out) const {
    m_places.Save(out);
    m_values.Save(out);
}

bool ZipArrayDict::Load(ByteReader& in) {
    m_placeOf = {};
    if (!m_places.Load(in) || !m_values.Load(in)) return false;
    return m_values.GetBits() || m_values.GetNItems() <= 1; // distinct values cannot all be 0
}
