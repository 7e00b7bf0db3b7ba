// Reads and writes a struct as one block of a stream, from a table of its members. Whole numbers, switches and colours are stored in 32
// bits, real numbers as doubles, texts as strings.
//
//   const StoredMembers stored({{1, &Band::length}, {2, &Band::color, 0}, {{3, 1}, &Band::lower, Fallback::Like(&Band::upper)}});
#pragma once
#include "platform/ui/include/DlgRows.h"

#include <optional>

class StreamData;

// 3 is the third thing in the block; {3, 1} is the first one in a block that lies there. Only the order of the numbers counts.
struct StoredPlace {
    StoredPlace() = default;
    StoredPlace(int place) : path{place} {}
    StoredPlace(std::initializer_list<int> places) : path(places) {}
    std::vector<int> path;
};

// What a member becomes when the block ends before it, as the blocks of older versions do.
class Fallback {
public:
    Fallback() = default; // it stays as it was
    Fallback(double value) : m_value(value) {}
    static Fallback Like(DlgField earlier); // the value of a member that was read before it
    DlgValue For(const DlgField& member, const void* record) const;

private:
    std::optional<double> m_value;
    DlgField m_like;
};

struct StoredMember {
    enum Form { kPlain, kDWord, kUnlessZero }; // of a whole number; one that is left out is the last of its block
    StoredPlace place;
    DlgField field; // none: an empty block lies there
    Fallback fallback = {};
    Form form = kPlain;
};

class StoredMembers {
public:
    enum class MissingBlock { kTakeFallbacks, kChangeNothing };

    StoredMembers() = default;
    explicit StoredMembers(std::vector<StoredMember> members, MissingBlock missing = MissingBlock::kTakeFallbacks); // in any order

    void Write(StreamData& stream, const void* record) const;
    void Read(StreamData& stream, void* record) const;

private:
    template <class Visit> void Walk(StreamData& stream, Visit visit) const;
    std::vector<StoredMember> m_members; // in the stored order
    MissingBlock m_missing = MissingBlock::kTakeFallbacks;
};
