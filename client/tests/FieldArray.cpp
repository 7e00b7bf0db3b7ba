#include "client/transport/FieldArray.h"

#include <gtest/gtest.h>

TEST(FieldArray, KeepsRecordsOnBothSidesOfZero) {
    FieldArray fields;
    int16_t close = -1, again = -1, none = -1;
    ASSERT_TRUE(fields.AddField("Close", kFieldDWords, 0, &close));
    ASSERT_TRUE(fields.AddField("Close", kFieldDoubles, 0x80000000, &again));
    EXPECT_FALSE(fields.AddField("Bad", 7, 0, &none));
    EXPECT_EQ(fields.GetNFields(), 2);
    EXPECT_EQ(fields.FindField("Close"), close);
    EXPECT_EQ(fields.FindField("close"), -1);
    EXPECT_EQ(fields.ElementAt(again).GetAttribute(), 0x80000000);

    uint32_t value = 99;
    fields.SetDWord(-1, close, 7);
    EXPECT_TRUE(fields.GetDWord(-1, close, &value));
    EXPECT_EQ(value, 7u);
    EXPECT_FALSE(fields.GetDWord(0, close, &value));
    EXPECT_FALSE(fields.GetDWord(-2, close, &value));
    EXPECT_FALSE(fields.GetDWord(-1, 5, &value));

    for (int record = -5; record <= 5; ++record) fields.SetDWord(record, close, uint32_t(record + 10));
    fields.ClearRange(close, 5, 3);
    EXPECT_TRUE(fields.GetDWord(4, close, &value));
    for (const int record : {-1000, 1000}) fields.Reserve(record); // makes room, and no records
    fields.ClearRange(close, -2, 1);
    std::vector<int> left;
    for (int record = -7; record <= 7; ++record)
        if (fields.GetDWord(record, close, &value)) left.push_back(int(value) - 10);
    EXPECT_EQ(left, (std::vector{-5, -4, -3, 2, 3, 4, 5}));
    fields.EnsureRange(-100, 100);
    fields.ClearRange(close, INT32_MIN, INT32_MAX);
    EXPECT_FALSE(fields.GetDWord(3, close, &value));
}

TEST(FieldArray, RoundsToTheKindOfTheColumn) {
    const struct {
        int kind;
        double stored;
        uint32_t read;
    } cases[] = {
        {kFieldWords, 2.5, 3},    {kFieldWords, -2.5, 65533},        {kFieldBytes, 257, 1},     {kFieldDWords, 4294967295.0, 4294967295u},
        {kFieldDoubles, 1.49, 1}, {kFieldDoubles, -1.5, 0xFFFFFFFE}, {kFieldDoubles, 1e300, 0}, {kFieldHandles, 1, 0}};
    for (const auto& test : cases) {
        const auto column = MakeFieldData(test.kind);
        column->SetDouble(3, test.stored);
        EXPECT_EQ(column->GetDWord(3), test.read) << test.kind << " " << test.stored;
    }
    const auto handles = MakeFieldData(kFieldHandles);
    handles->SetDWord(2, 0xFFFFFFFE);
    EXPECT_EQ(handles->GetDWord(2), 0xFFFFFFFEu);
    EXPECT_EQ(handles->GetDouble(2), 0) << "a handle is no amount";
}
