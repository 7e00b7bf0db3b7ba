#include "formats/records/FlatBlock.h"
#include "formats/records/RecordStream.h"

#include <gtest/gtest.h>

namespace {

using Bytes = std::vector<uint8_t>;

Bytes Join(const std::vector<Bytes>& parts) {
    Bytes all;
    for (const Bytes& part : parts) all.insert(all.end(), part.begin(), part.end());
    return all;
}

Bytes Block() {
    CLastRecType record;
    record.AddStringField(13, "XYZ");
    return record.ToBlock();
}

std::vector<Bytes> Drain(RecordStream& stream) {
    std::vector<Bytes> units;
    for (auto unit = stream.Next(); !unit.empty(); unit = stream.Next()) units.emplace_back(unit.begin(), unit.end());
    return units;
}

const std::vector<Bytes> kShortUnits = {
    {'v', 1, 2, 0x23, 7, 7, 7},
    {'u', 0xC0, 1, 0, 0, 0, 0, 0, 0, 0, 14, 0, 'A', 0},
    // No length of its own: head, letter, symbol, id, a last with a size of two bytes, a volume of four, the end
    Join({{'t', 0x80, 2, 0x09}, Bytes(6), {'B', 'A', 'B', 9}, {0x80, 0x41}, Bytes(6, 1), {0x22}, Bytes(4, 2), {0}})};

} // namespace

TEST(RecordStream, ShortUnitsComeWholeAloneAndPacked) {
    const Bytes bytes = Join({Join(kShortUnits), PackRecords(kShortUnits, 1), MakeRecord(Block(), 1, 0)});
    std::vector<Bytes> expected = kShortUnits;
    expected.insert(expected.end(), kShortUnits.begin(), kShortUnits.end());
    expected.push_back(Block());

    RecordStream stream;
    std::vector<Bytes> units;
    for (const uint8_t& byte : bytes) {
        stream.Append({&byte, 1});
        for (Bytes& unit : Drain(stream)) units.push_back(unit);
    }
    EXPECT_EQ(units, expected);
    EXPECT_EQ(stream.Dropped(), 0);
}

TEST(RecordStream, ARecordRightBehindNonsenseIsKept) {
    const Bytes emptyShortRecord = {'u', 0x40, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0};
    RecordStream stream;
    stream.Append(Join({Bytes(33, 'x'), MakeRecord(Block(), 1, 0), emptyShortRecord, MakeRecord(Block(), 2, 0)}));
    EXPECT_EQ(Drain(stream), std::vector(2, Block()));
    EXPECT_EQ(stream.Dropped(), 2);
}

TEST(RecordStream, ADamagedLengthHoldsNothingUp) {
    Bytes damaged = MakeRecord(Block(), 1, 0);
    damaged[9] ^= 0x40;
    RecordStream stream;
    stream.Append(Join({damaged, MakeRecord(Block(), 2, 0)}));
    EXPECT_EQ(Drain(stream), std::vector(1, Block()));
    EXPECT_TRUE(stream.HasStrayed());
}

TEST(RecordStream, ACutPacketDoesNotSpoilTheNext) {
    const Bytes record = MakeRecord(Block(), 1, 0);
    RecordStream stream;
    stream.AppendPacket(std::span(record).first(record.size() - 1));
    EXPECT_TRUE(Drain(stream).empty());
    stream.AppendPacket(record);
    EXPECT_EQ(Drain(stream), std::vector(1, Block()));
    EXPECT_EQ(stream.Dropped(), 1);
}

TEST(RecordStream, TellsOfHeadsAndHeaders) {
    struct : RecordStream::Listener {
        void OnRecordHead(const RecordHead& head) override { heard += "head " + std::to_string(head.time) + ';'; }
        void OnPack(const PackHead& pack) override { heard += "pack " + std::to_string(pack.sequence) + ';'; }
        void OnHeader(const ConnectionHeader& header) override { heard += header.redirect ? header.program : "header;"; }
        std::string heard;
    } listener;
    RecordStream stream(&listener);
    stream.Append(Join({PackRecords(std::vector<Bytes>{MakeRecord(Block(), 1, 77)}, 20), ConnectionHeader().Write(),
                        ConnectionHeader{.program = "[there]", .redirect = true}.Write()}));
    Drain(stream);
    EXPECT_EQ(listener.heard, "pack 20;head 77;header;[there]");
}
