#include "formats/records/FlatBlock.h"
#include "formats/records/RecordCodec.h"
#include "formats/records/RecordProtocol.h"
#include "formats/records/RecordStream.h"
#include "platform/core/include/Bytes.h"

#include <gtest/gtest.h>

#include <random>

using Bytes = std::vector<uint8_t>;

static Bytes Copy(std::span<const uint8_t> bytes) { return {bytes.begin(), bytes.end()}; }

static CLastRecType Quote(const std::string& symbol, int trades) {
    CLastRecType record;
    record.AddByteField(1, 'B');
    record.AddStringField(13, symbol);
    record.AddPriceField(19, 4330 + trades, 'C');
    record.AddIntField(16, kFieldTime, 1331130600);
    return record;
}

TEST(TypedRecord, EveryTypeComesBack) {
    CLastRecType record;
    EXPECT_EQ(record.GetTotalLength(), 28);
    record.AddByteField(1, 'Z');
    record.AddStringField(13, "LIST_IBM *O");
    EXPECT_EQ(record.AddStringArrayField(495, {"AB", "", "C"}), 25);
    record.AddShortField(7, -3);
    record.AddIntField(16, kFieldTime, 1331130600);
    record.AddLongField(39, 17);
    record.AddDoubleField(40, 43.25);
    record.AddPriceField(19, -4330, 'C');
    record.AddRawField(166, kFieldBytes, Bytes(70, 9));
    record.AddRawField(331, kFieldCorrection, Bytes(kCorrectionSize, 8));

    const Bytes block = record.ToBlock();
    FlatBlockReader reader(block);
    RecordGroup group;
    ASSERT_TRUE(reader.Next(group));
    EXPECT_EQ(group.type, kTypedRecord);
    CLastRecType copy;
    copy.LoadData(group.records);
    EXPECT_FALSE(reader.Next(group));
    EXPECT_FALSE(reader.Damaged());

    CLrtArg arg;
    arg.type = kFieldText; // a byte then also comes as text
    ASSERT_EQ(copy.ReadFirstField(arg), 0);
    EXPECT_EQ(arg.text, "Z");
    copy.ReadNextField(arg);
    EXPECT_EQ(arg.text, "LIST_IBM *O");
    copy.ReadNextField(arg);
    EXPECT_EQ(arg.texts, (std::vector<std::string>{"AB", "C"}));
    copy.ReadNextField(arg);
    EXPECT_EQ(arg.number, -3);
    copy.ReadNextField(arg);
    EXPECT_EQ(arg.number, 1331130600);
    copy.ReadNextField(arg);
    EXPECT_EQ(arg.number, 17);
    copy.ReadNextField(arg);
    EXPECT_EQ(arg.real, 43.25);
    copy.ReadNextField(arg);
    EXPECT_EQ(arg.number, -4330);
    EXPECT_EQ(arg.baseCode, 'C');
    copy.ReadNextField(arg);
    EXPECT_EQ(arg.bytes, Bytes(70, 9));
    copy.ReadNextField(arg);
    EXPECT_EQ(arg.correction[35], 8);
    EXPECT_EQ(copy.ReadNextField(arg), kRecordEnd);
    EXPECT_EQ(copy.ReadNextField(arg), kRecordEnd);

    arg.id = 39;
    EXPECT_EQ(copy.FindField(arg), 0);
    EXPECT_EQ(arg.number, 17);
    arg.id = 999;
    EXPECT_EQ(copy.FindField(arg), 0);
    EXPECT_EQ(arg.type, kFieldLong);
    arg.id = 39;
    arg.number = 18;
    Bytes area = Copy(copy.FieldArea());
    EXPECT_EQ(UpdateLongFieldInPlace(arg, area), 1);
    copy.LoadData(area);
    copy.FindField(arg);
    EXPECT_EQ(arg.number, 18);
}

TEST(TypedRecord, RefusesWhatNoReaderTakes) {
    CLastRecType record;
    EXPECT_EQ(record.AddStringField(13, ""), kRecordEmptyValue);
    EXPECT_EQ(record.AddStringArrayField(13, {}), kRecordEmptyValue);
    EXPECT_EQ(record.AddRawField(13, 11, Bytes(4)), kRecordBadType);
    EXPECT_EQ(record.GetTotalLength(), 28);
    EXPECT_GT(record.AddRawField(166, kFieldBytes, Bytes(60000)), 0);
    EXPECT_EQ(record.AddRawField(166, kFieldBytes, Bytes(60000)), kRecordFull);
    EXPECT_EQ(record.GetTotalLength(), 28 + 60008);
    // Longer than a group's 16-bit length can tell, yet read whole.
    record.AddRawField(167, kFieldBytes, Bytes(20000));
    const Bytes block = record.ToBlock();
    FlatBlockReader reader(block);
    RecordGroup group;
    ASSERT_TRUE(reader.Next(group));
    EXPECT_EQ(group.records.size(), record.FieldArea().size());
}

TEST(TypedRecord, DamagedFieldsEndTheWalk) {
    Bytes area = Copy(Quote("XYZ", 1).FieldArea());
    for (size_t i = 0; i < area.size(); ++i)
        for (int value : {0, 1, 7, 0x7F, 0xFF}) {
            Bytes broken = area;
            broken[i] = uint8_t(value);
            CLastRecType record;
            record.LoadData(broken);
            CLrtArg arg;
            int fields = 0;
            for (int result = record.ReadFirstField(arg); result == 0; result = record.ReadNextField(arg)) ++fields;
            EXPECT_LE(fields, 8);
        }
}

TEST(FlatBlock, GroupsAndMessages) {
    MessageRecord message;
    message.kind = MessageRecord::NoData;
    message.text = "No Data.";
    message.flags |= MessageRecord::kHasValue;
    message.value = 2;
    FlatBlockWriter writer;
    EXPECT_TRUE(writer.AddGroup(kIssueRecord, "IBM", Bytes(128, 3)));
    EXPECT_EQ(writer.Block().size(), 152u);
    EXPECT_TRUE(writer.AddMessage("ZZZ", message));
    EXPECT_TRUE(writer.AddGroup(kTypedRecord, "", Quote("XYZ", 1).FieldArea()));
    EXPECT_FALSE(writer.AddGroup(kRawRecord, std::string(256, 'N'), {}));

    FlatBlockReader reader(writer.Block());
    RecordGroup group;
    ASSERT_TRUE(reader.Next(group));
    EXPECT_EQ(group.name, "IBM");
    EXPECT_EQ(group.records.size(), FixedRecordSize(group.type));
    ASSERT_TRUE(reader.Next(group));
    MessageRecord read;
    ASSERT_TRUE(read.Read(group.records));
    EXPECT_EQ(read.text, "No Data.");
    EXPECT_EQ(read.kind, MessageRecord::NoData);
    EXPECT_EQ(read.value, 2);
    EXPECT_EQ(read.flags, 0xF0000000);
    ASSERT_TRUE(reader.Next(group));
    EXPECT_EQ(group.type, kTypedRecord);
    EXPECT_FALSE(reader.Next(group));

    Bytes cut = writer.Block();
    cut.resize(cut.size() - 1);
    FlatBlockReader damaged(cut);
    int groups = 0;
    while (damaged.Next(group)) ++groups;
    EXPECT_EQ(groups, 2);
    EXPECT_TRUE(damaged.Damaged());
}

// Every setting that a block's time can choose, on bodies with runs, markers and noise.
TEST(RecordCodec, EveryCodingComesBack) {
    std::mt19937 random(3);
    Bytes body(100, 0);
    body.insert(body.end(), 80, ' ');
    body.insert(body.end(), 70, 0xF5);
    for (int i = 0; i < 60; ++i) body.push_back(uint8_t(random()));
    body.push_back(0xF5);
    body.push_back(0);
    for (uint32_t time = 1331130600; time < 1331130600 + 260; ++time)
        for (RecordCoding coding : {kPlain, kRunLength, kImploded}) {
            const Bytes record = MakeRecord(body, 5, time);
            const Bytes coded = CodeBlock(record, coding);
            EXPECT_EQ(coded.size() < record.size(), coding != kPlain);
            EXPECT_EQ(DecodeBlock(coded), record) << time << " coding " << coding;
        }
    // 100 zeros are two runs; a single marker is one of its own.
    Bytes out(500);
    EXPECT_EQ(RunLengthEncodeBlock(MakeRecord(Bytes(100, 0), 1, 0), out), kRecordHeadSize + 4);
    EXPECT_EQ(out[21], 63);
    EXPECT_EQ(out[23], 37);
    EXPECT_EQ(RunLengthEncodeBlock(MakeRecord(Bytes{1, 2, 3, 0xF5, 4}, 1, 0), out), 0u);

    Bytes first{0x01, 0x01}, turned(2);
    RotateBytes(first, turned, -1, false);
    EXPECT_EQ(turned, (Bytes{0x02, 0x80}));
}

TEST(RecordStream, BlocksInAnyForm) {
    Bytes stream;
    std::vector<Bytes> pack;
    const auto add = [&](const Bytes& bytes) { stream.insert(stream.end(), bytes.begin(), bytes.end()); };
    int count = 0;
    const auto record = [&] {
        ++count;
        return MakeRecord(Quote("XYZ", count).ToBlock(), uint32_t(count), uint32_t(1331130600 + count));
    };
    for (RecordCoding coding : {kPlain, kRunLength, kImploded}) add(CodeBlock(record(), coding));
    for (int i = 0; i < 40; ++i) pack.push_back(CodeBlock(record(), RecordCoding(i % 3)));
    add(PackRecords(pack, 1));
    add(ConnectionHeader().Write());
    add(record());

    for (size_t piece : {stream.size(), size_t(1), size_t(50)}) {
        RecordStream in;
        int seen = 0;
        for (size_t at = 0; at < stream.size(); at += piece) {
            in.Append(std::span(stream).subspan(at, std::min(piece, stream.size() - at)));
            for (auto block = in.Next(); !block.empty(); block = in.Next()) EXPECT_EQ(Copy(block), Quote("XYZ", ++seen).ToBlock());
        }
        EXPECT_EQ(seen, count);
        EXPECT_EQ(in.Dropped(), 0);
    }

    // Nonsense is thrown away and the next record counts again.
    RecordStream in;
    in.Append(Bytes(40, 'x'));
    EXPECT_TRUE(in.Next().empty());
    EXPECT_EQ(in.Dropped(), 1);
    Bytes broken = pack[1];
    broken[2] = broken[9] = 0xFF;
    in.Append(broken);
    EXPECT_TRUE(in.Next().empty());
    in.Append(record());
    EXPECT_FALSE(in.Next().empty());
}

TEST(RecordCodec, BlocksThatShrinkToAlmostNothingComeBack) {
    for (size_t zeros = 1; zeros < 40; ++zeros) {
        Bytes block(kRecordHeadSize + zeros);
        Put32le(&block[8], uint32_t(block.size()));
        EXPECT_EQ(DecodeBlock(CodeBlock(block, kImploded)), block) << zeros;
    }
}

TEST(RecordProtocol, ConnectionHeaderLayout) {
    ConnectionHeader header;
    header.program = "Sample market";
    header.user = "user";
    header.password = "secret";
    header.build = 200;
    header.heartbeat = 60;
    header.heartbeatFactor = 3;
    const Bytes bytes = header.Write();
    ASSERT_EQ(bytes.size(), 468u);
    EXPECT_EQ(Get32le(&bytes[16]), 468u);
    EXPECT_EQ(Get32le(&bytes[68]), 999u);
    EXPECT_EQ(bytes[122], 's');
    EXPECT_EQ(Get16le(&bytes[204]), 200);
    EXPECT_EQ(bytes[262], 60);
    EXPECT_EQ(bytes[263], 3);
    ConnectionHeader read;
    EXPECT_EQ(read.Read(std::span(bytes).first(200)), 0);
    EXPECT_EQ(read.Read(bytes), 468);
    EXPECT_EQ(read.password, "secret");
    header.brief = true;
    EXPECT_EQ(read.Read(header.Write()), 172);
    EXPECT_EQ(read.Read(Bytes(500, 'x')), -1);
}

TEST(RecordProtocol, LongestRequestFits) {
    EXPECT_EQ(MakeRequest(kSubscribe, std::string(kLongestRequest, 'A'), 0).size(), 149u);
    EXPECT_EQ(MakeRequest(kUnsubscribeAll, "", 0).size(), 20u);
}
