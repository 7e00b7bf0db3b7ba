#include "formats/records/ShortRecord.h"

#include <gtest/gtest.h>

#include <map>

namespace {

constexpr uint32_t kTime = 1700000000;

// Every field as "type:value".
std::map<int, std::string> Shown(const CLastRecType& record) {
    std::map<int, std::string> shown;
    FieldCursor cursor(record.FieldArea());
    for (TypedField field; cursor.Next(field);) {
        std::ostringstream text;
        text.precision(12);
        text << field.type << ':';
        if (field.type == kFieldText)
            text << field.Text();
        else if (field.type == kFieldByte)
            text << char(field.Int());
        else if (field.type == kFieldCorrection)
            text << Block68ToPriceField(field.data).value << Block68ToPriceField(field.data).text.View();
        else if (field.type == kFieldRecordId)
            text << RecordId::Read(field.data).number << ' ' << RecordId::Read(field.data).tail;
        else
            text << field.Double();
        EXPECT_TRUE(shown.emplace(field.id, text.str()).second) << "twice: " << field.id;
    }
    return shown;
}

std::vector<uint8_t> Spread() {
    std::vector<uint8_t> bytes(400);
    const PriceField last{.value = -1.25, .size = 300, .exchange = {"CME"}}, bid{.value = 0.333, .size = 70000, .time = kTime - 1};
    const PriceField high{.value = 2};
    ShortWriter out(bytes, "ES Z6:ES H7", 'M', {.number = 77, .flags = RecordId::kValid, .tail = 0x4142});
    out.Last(&last);
    out.Quote(&bid, nullptr);
    out.DayPrices({nullptr, &high, nullptr, nullptr});
    out.SecondCount(fields::Volume, 5e9);
    out.Status(std::string_view("\2\0\0\0\0\10  +-YY", 12));
    out.Value(fields::YearHigh, 3, kTime - 9);
    out.Price(fields::SpecialTrade, last);
    for (const auto id : {fields::Ticks, fields::Delay, fields::NewsCount, fields::DaysToExpiry, fields::Strike}) out.Number(id, 0);
    out.Number(fields::TradeTime, kTime);
    out.Text(fields::Alias, "");
    out.Text(fields::Name, "Calendar");
    bytes.resize(size_t(out.Finish()));
    return bytes;
}

} // namespace

TEST(ShortRecord, ComesBackAsATypedRecord) {
    CLastRecType record;
    CShortCid reader(CShortCid::Side::Host);
    ASSERT_TRUE(reader.Expand(Spread(), record));
    EXPECT_TRUE(reader.HadStatus());
    const std::map<int, std::string> expected = {{1, "1:Y"},           {13, "2:ES Z6:ES H7"}, {17, "2:B@@@@H"},      {36, "1:M"},
                                                 {40, "2:  +-"},       {19, "8:-125"},        {28, "6:300"},         {34, "2:CME"},
                                                 {20, "7:0.333"},      {30, "6:70000"},       {216, "9:1699999999"}, {22, "8:200"},
                                                 {50, "7:3"},          {86, "9:1699999991"},  {39, "6:0"},           {47, "6:0"},
                                                 {154, "6:0"},         {348, "6:0"},          {123, "7:0"},          {16, "9:1700000000"},
                                                 {58, "2:Calendar"},   {215, "9:1700000000"}, {29, "7:5000000000"},  {266, "7:5000000000"},
                                                 {346, "68:-1.25CME"}, {330, "67:77 16706"}};
    EXPECT_EQ(Shown(record), expected);
}

TEST(ShortRecord, HasTheBytesThatPeersExpect) {
    std::vector<uint8_t> bytes(100);
    const PriceField last{.value = 2, .size = 5, .exchange = {"N"}};
    ShortWriter out(bytes, "$X", 'n', {});
    out.Last(&last, 70000);
    out.Number(fields::Ticks, 3);
    bytes.resize(size_t(out.Finish()));
    // clang-format off
    const std::vector<uint8_t> expected = {
        'u', 0xED, 2, 1, 0, 0, 0, 0, 0, 0, 46, 0, 0, 0, 0, 0, '$', 'X', 0, 0, 0, 0,
        0x50, 0x43, 0, 0, 0, 0, 0, 0, 0, 0x40, 5, 'N', 0x22, 0x70, 0x11, 1, 0,
        0x81, 0xD0, 0x31, 28, 3, 0, 0};
    // clang-format on
    EXPECT_EQ(bytes, expected);
}

TEST(ShortRecord, AFundHasItsOwnFieldsAndOrderOfStatus) {
    std::vector<uint8_t> bytes(100);
    const PriceField value{.value = 10.5}, offer{.value = 11};
    ShortWriter out(bytes, "SAMPX", 'M', {});
    out.Last(&value);
    out.RangePrices({&offer});
    out.Status("__+-K@A@@@@@");
    CLastRecType record;
    ASSERT_TRUE(CShortCid(CShortCid::Side::Host).Expand(std::span(bytes).first(size_t(out.Finish())), record));
    const std::map<int, std::string> expected = {{1, "1:K"},     {13, "2:SAMPX"}, {17, "2:A@@@@@"}, {36, "1:M"},
                                                 {40, "2:__+-"}, {259, "8:1050"}, {260, "8:1100"}};
    EXPECT_EQ(Shown(record), expected);
}

TEST(ShortRecord, ABriefHeadTakesItsLetterFromTheSymbol) {
    const std::vector<uint8_t> bytes = {'t', 'M' - 'A', 3, 0x09, 0, 0, 0, 0, 0, 0, 'I', 'B', 'M', 7, 0x00, 0x01, 0x39, 0x30, 0, 0, 0};
    CLastRecType record;
    EXPECT_FALSE(CShortCid(CShortCid::Side::DataManager).Expand(bytes, record));
    CShortCid reader(CShortCid::Side::DataManager, [](std::string_view) { return CShortCid::Letters{'B'}; });
    ASSERT_TRUE(reader.Expand(bytes, record));
    EXPECT_FALSE(reader.HadStatus());
    EXPECT_EQ(Shown(record), (std::map<int, std::string>{{1, "1:B"}, {13, "2:IBM"}, {36, "1:M"}, {19, "8:12345"}}));
}

TEST(ShortRecord, WhatIsCutShortOrHasNoRoomGivesNothing) {
    const std::vector<uint8_t> whole = Spread();
    CLastRecType record;
    for (size_t length = 0; length < whole.size(); ++length) {
        std::vector<uint8_t> cut(whole.begin(), whole.begin() + ptrdiff_t(length));
        if (length >= 12) Put16le(&cut[10], uint16_t(length));
        EXPECT_FALSE(CShortCid(CShortCid::Side::Host).Expand(cut, record)) << length;
    }
    std::vector<uint8_t> small(20), large(100);
    EXPECT_EQ(ShortWriter(small, "$X", 'M', {}).Finish(), 0);
    EXPECT_EQ(ShortWriter(large, std::string(33, 'X'), 'M', {}).Finish(), -1);
}
