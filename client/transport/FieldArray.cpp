#include "client/transport/FieldArray.h"

#include "client/refdata/RefData.h"

#include "externals/frostel/include/Frostel/FrostelClient.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>

namespace {

constexpr double kAbsent = std::numeric_limits<double>::quiet_NaN();

int64_t Round(double value) { // half away from zero
    constexpr double limit = 9.2e18;
    return std::abs(value) < limit ? int64_t(value + (value < 0 ? -0.5 : 0.5)) : 0;
}

enum class Handle : uint32_t {}; // of an object; it is no amount, so it has no value as a double

template <class T> class Column final : public FieldData {
    static constexpr bool kReal = std::is_same_v<T, double>, kHandle = std::is_same_v<T, Handle>;

public:
    size_t GetByteSize() const override { return m_values.size() * sizeof(T); }
    void SetSize(int32_t count) override {
        if (E_ASSERT(count >= 0)) m_values.resize(size_t(count));
    }
    void Reserve(size_t count) override { m_values.reserve(count); }
    int32_t GetSize() const override { return int32_t(m_values.size()); }
    void InsertOne(int32_t i) override {
        if constexpr (!kHandle)
            if (E_ASSERT(i >= 0 && i <= GetSize())) m_values.insert(m_values.begin() + i, T(1));
    }
    void RemoveOne(int32_t i) override {
        if constexpr (!kHandle)
            if (E_ASSERT(i >= 0 && i < GetSize())) m_values.erase(m_values.begin() + i);
    }
    uint32_t GetDWord(int32_t i) const override {
        if constexpr (kReal)
            return uint32_t(Round(At(i)));
        else
            return uint32_t(At(i));
    }
    double GetDouble(int32_t i) const override {
        if constexpr (kHandle)
            return 0;
        else
            return At(i);
    }
    void CopyDoubles(int32_t i, std::span<const uint8_t> present, double* out, ptrdiff_t step) const override {
        const T* values = m_values.data() + i;
        const ptrdiff_t count = std::ssize(present);
        if constexpr (kHandle) {
            for (ptrdiff_t k = 0; k < count; ++k) out[k * step] = kAbsent;
        } else if (std::memchr(present.data(), 0, present.size())) {
            for (ptrdiff_t k = 0; k < count; ++k) out[k * step] = present[size_t(k)] ? double(values[k]) : kAbsent;
        } else { // nearly always, and then a test of each mark would cost more than the copy
            for (ptrdiff_t k = 0; k < count; ++k) out[k * step] = double(values[k]);
        }
    }
    void SetDWord(int32_t i, uint32_t value) override { Place(i) = T(value); }
    void SetDouble(int32_t i, double value) override {
        if constexpr (kReal)
            Place(i) = value;
        else if constexpr (!kHandle)
            Place(i) = T(Round(value));
    }

private:
    T At(int32_t i) const { return i >= 0 && i < GetSize() ? m_values[size_t(i)] : T(); }
    T& Place(int32_t i) {
        if (i >= GetSize()) m_values.resize(size_t(i) + 1);
        return m_values[size_t(i)];
    }
    std::vector<T> m_values;
};

constexpr uint8_t kPresent = 3;

} // namespace

std::unique_ptr<FieldData> MakeFieldData(int kind) {
    switch (kind) {
    case kFieldBytes: return std::make_unique<Column<uint8_t>>();
    case kFieldWords: return std::make_unique<Column<uint16_t>>();
    case kFieldDWords:
    case kFieldTimes: return std::make_unique<Column<uint32_t>>();
    case kFieldDoubles: return std::make_unique<Column<double>>();
    case kFieldHandles: return std::make_unique<Column<Handle>>();
    default: return nullptr;
    }
}

bool Field::Init(const char* name, int kind, uint32_t attribute) {
    m_name = TheRefData().atoms.Add(name);
    m_attribute = attribute;
    for (Side* side : {&m_forward, &m_backward}) *side = {{}, MakeFieldData(kind)};
    return m_forward.values != nullptr;
}

const char* Field::GetName() const { return TheRefData().atoms.GetString(m_name); }

// The place of a record on its side: -1 is the first one of the backward side.
int32_t Field::Place(int32_t record) { return record < 0 ? ~record : record; }

const Field::Side* Field::Find(int32_t record) const {
    const Side& side = record < 0 ? m_backward : m_forward;
    const size_t place = size_t(Place(record));
    return place < side.present.size() && side.present[place] ? &side : nullptr;
}

Field::Side& Field::Mark(int32_t record) {
    Side& side = record < 0 ? m_backward : m_forward;
    const size_t place = size_t(Place(record));
    if (place >= side.present.size()) side.present.resize(place + 1);
    side.present[place] = kPresent;
    return side;
}

bool Field::GetDWord(int32_t record, uint32_t* out) const {
    const Side* side = Find(record);
    if (side) *out = side->values->GetDWord(Place(record));
    return side != nullptr;
}

bool Field::GetDouble(int32_t record, double* out) const {
    const Side* side = Find(record);
    if (side) *out = side->values->GetDouble(Place(record));
    return side != nullptr;
}

void Field::ReadColumn(int32_t first, std::span<double> out) const {
    const int64_t end = first + std::ssize(out);
    const int64_t heldFirst = std::clamp<int64_t>(-std::ssize(m_backward.present), first, end);
    const int64_t heldEnd = std::clamp<int64_t>(std::ssize(m_forward.present), first, end);
    const int64_t seam = std::clamp<int64_t>(0, heldFirst, heldEnd);
    const auto at = [&](int64_t record) { return out.data() + (record - first); };
    const auto copy = [&](const Side& side, int64_t record, int64_t count, ptrdiff_t step) {
        if (count == 0) return;
        const int32_t place = Place(int32_t(record));
        side.values->CopyDoubles(place, std::span(side.present).subspan(size_t(place), size_t(count)), at(record), step);
    };
    std::fill(at(first), at(heldFirst), kAbsent);
    copy(m_backward, seam - 1, seam - heldFirst, -1);
    copy(m_forward, seam, heldEnd - seam, 1);
    std::fill(at(heldEnd), at(end), kAbsent);
}

void Field::SetDWord(int32_t record, uint32_t value) { Mark(record).values->SetDWord(Place(record), value); }

void Field::SetDouble(int32_t record, double value) { Mark(record).values->SetDouble(Place(record), value); }

void Field::EnsureRange(int32_t first, int32_t last) {
    for (const int32_t record : {first, last}) {
        Side& side = record < 0 ? m_backward : m_forward;
        const int32_t count = Place(record) + 1;
        if (size_t(count) > side.present.size()) side.present.resize(size_t(count));
        if (count > side.values->GetSize()) side.values->SetSize(count);
    }
}

void Field::Reserve(int32_t record) {
    Side& side = record < 0 ? m_backward : m_forward;
    const size_t count = size_t(Place(record)) + 1;
    side.present.reserve(count);
    side.values->Reserve(count);
}

void Field::ClearRange(int32_t first, int32_t last) {
    const auto clear = [](std::vector<uint8_t>& present, int64_t from, int64_t to) { // `to` is left out
        to = std::min(to, int64_t(present.size()));
        if (from < to) std::fill(present.begin() + from, present.begin() + to, uint8_t(0));
    };
    if (first > last) return;
    if (last >= 0) clear(m_forward.present, std::max(first, 0), int64_t(last) + 1);
    if (first < 0) clear(m_backward.present, Place(std::min(last, -1)), int64_t(Place(first)) + 1);
}

bool FieldArray::AddField(const char* name, int kind, uint32_t attribute, int16_t* index) {
    auto field = std::make_unique<Field>();
    if (m_fields.size() > INT16_MAX || !field->Init(name, kind, attribute)) return false;
    if (index) *index = GetNFields();
    m_fields.push_back(std::move(field));
    return true;
}

int16_t FieldArray::FindField(const char* name) const {
    for (int16_t i = 0; i < GetNFields(); ++i)
        if (std::string_view(m_fields[size_t(i)]->GetName()) == name) return i;
    return -1;
}

const char* FieldArray::GetFieldName(int16_t field) const { return HasField(field) ? ElementAt(field).GetName() : nullptr; }

bool FieldArray::GetDWord(int32_t record, int16_t field, uint32_t* out) const {
    return HasField(field) && ElementAt(field).GetDWord(record, out);
}

bool FieldArray::GetDouble(int32_t record, int16_t field, double* out) const {
    return HasField(field) && ElementAt(field).GetDouble(record, out);
}

void FieldArray::ReadColumn(int32_t first, int16_t field, std::span<double> out) const {
    if (HasField(field))
        ElementAt(field).ReadColumn(first, out);
    else
        std::ranges::fill(out, kAbsent);
}

void FieldArray::SetDWord(int32_t record, int16_t field, uint32_t value) {
    if (HasField(field)) ElementAt(field).SetDWord(record, value);
}

void FieldArray::SetDouble(int32_t record, int16_t field, double value) {
    if (HasField(field)) ElementAt(field).SetDouble(record, value);
}

uint8_t FieldArray::GetPriceType(int16_t field) const { return HasField(field) ? ElementAt(field).GetPriceType() : uint8_t(255); }

void FieldArray::SetPriceType(int16_t field, uint8_t type) {
    if (HasField(field)) ElementAt(field).SetPriceType(type);
}

void FieldArray::EnsureRange(int32_t first, int32_t last) {
    for (const auto& field : m_fields) field->EnsureRange(first, last);
}

void FieldArray::Reserve(int32_t record) {
    for (const auto& field : m_fields) field->Reserve(record);
}

void FieldArray::ClearRange(int16_t field, int32_t first, int32_t last) {
    if (HasField(field)) ElementAt(field).ClearRange(first, last);
}
