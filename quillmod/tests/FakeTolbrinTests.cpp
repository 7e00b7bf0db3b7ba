// The fake stands under the library's tests, so what it promises is tested first.
#include "tests/support/fake/FakeTolbrin.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

TEST(FakeTolbrin, PlaysMessagesAndRecordsCalls) {
    FakeTolbrin fake;
    CEvent event;
    tolbrin::Handle handle = 0;
    ASSERT_EQ(tolbrin::Open("host", "user", "secret", tolbrin::kQuotes, &handle, &event, 0, 0, 0), tolbrin::kOk);
    fake.Send(tolbrin::kQuotes, 28, FakeRecords().Char(1, 'B').Text(13, "XYZ").Double(19, 43.3).End().Char(1, 'B').Text(13, "IBM").End());
    EXPECT_TRUE(event.Test());

    int kind, sub, textLength = 255;
    char text[256];
    uint8_t data[256];
    uint32_t size = 8;
    EXPECT_EQ(tolbrin::Read(handle, &kind, &sub, text, &textLength, data, &size, 1), tolbrin::kTooSmall);
    ASSERT_LE(size, sizeof data);
    ASSERT_EQ(tolbrin::Read(handle, &kind, &sub, text, &textLength, data, &size, 1), tolbrin::kOk);
    EXPECT_EQ(kind, 28);

    tolbrin::Block* block;
    tolbrin::CreateBlock(int(size), &block);
    tolbrin::LoadBlock(block, data, int(size));
    std::vector<int> ids;
    for (int result = tolbrin::FirstField(block); result == tolbrin::kOk; result = tolbrin::NextField(block))
        ids.push_back(tolbrin::FieldId(block));
    EXPECT_THAT(ids, ElementsAre(1, 13, 19, 0, 1, 13, 0));

    tolbrin::LoadBlock(block, data, int(size));
    ASSERT_EQ(tolbrin::FindField(block, 19, 7), tolbrin::kOk);
    EXPECT_EQ(tolbrin::FieldDouble(block), 43.3);
    tolbrin::FreeBlock(block);

    fake.SetResult("Request", tolbrin::kNotConnected);
    EXPECT_EQ(tolbrin::Request(handle, "XYZ", tolbrin::kLasting), tolbrin::kNotConnected);
    tolbrin::Close(handle);
    EXPECT_EQ(tolbrin::Cancel(handle, "XYZ"), tolbrin::kNoSuchHandle);
    EXPECT_THAT(fake.Texts("Request"), ElementsAre("XYZ"));
}
