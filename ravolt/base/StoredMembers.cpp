#include "ravolt/base/StoredMembers.h"

#include "ravolt/base/StreamBlock.h"

#include <algorithm>

Fallback Fallback::Like(DlgField earlier) {
    Fallback fallback;
    fallback.m_like = std::move(earlier);
    return fallback;
}

DlgValue Fallback::For(const DlgField& member, const void* record) const {
    const DlgValue kept = (m_like ? m_like : member).Get(record);
    if (!m_value) return kept;
    if (std::holds_alternative<std::string>(kept)) return std::string();
    return member.IsReal() ? DlgValue(*m_value) : DlgValue(int64_t(*m_value));
}

StoredMembers::StoredMembers(std::vector<StoredMember> members, MissingBlock missing) : m_members(std::move(members)), m_missing(missing) {
    std::ranges::stable_sort(
        m_members, {}, [](const StoredMember& member) -> const auto& { return member.place.path; });
}

// Opens and closes the inner blocks on the way from each member to the next.
template <class Visit> void StoredMembers::Walk(StreamData& stream, Visit visit) const {
    std::vector<int> open;
    for (const StoredMember& member : m_members) {
        const std::span<const int> blocks(member.place.path.data(), member.place.path.size() - 1);
        const size_t shared = size_t(std::ranges::mismatch(open, blocks).in1 - open.begin());
        for (; open.size() > shared; open.pop_back()) stream.CloseBlock();
        for (; open.size() < blocks.size(); open.push_back(blocks[open.size()])) stream.OpenBlock();
        if (member.field)
            visit(member);
        else
            const StreamBlock empty(stream);
    }
    for (; !open.empty(); open.pop_back()) stream.CloseBlock();
}

void StoredMembers::Write(StreamData& stream, const void* record) const {
    const StreamBlock block(stream);
    Walk(stream, [&](const StoredMember& member) {
        const DlgValue value = member.field.Get(record);
        const auto* whole = std::get_if<int64_t>(&value);
        if (whole && *whole == 0 && member.form == StoredMember::kUnlessZero) return;
        if (whole && member.form == StoredMember::kDWord)
            stream.PutDWord(uint32_t(*whole));
        else if (whole)
            stream.PutLong(int32_t(*whole));
        else if (const auto* real = std::get_if<double>(&value))
            stream.PutDouble(*real);
        else
            stream.PutString(std::get<std::string>(value));
    });
}

void StoredMembers::Read(StreamData& stream, void* record) const {
    const StreamBlock block(stream);
    if (!block && m_missing == MissingBlock::kChangeNothing) return;
    Walk(stream, [&](const StoredMember& member) {
        DlgValue value = member.fallback.For(member.field, record);
        if (const auto* whole = std::get_if<int64_t>(&value))
            value = int64_t(stream.GetLong(int32_t(*whole)));
        else if (const auto* real = std::get_if<double>(&value))
            value = stream.GetDouble(*real);
        else if (stream.BytesLeft())
            value = stream.GetString();
        member.field.Set(record, value);
    });
}
