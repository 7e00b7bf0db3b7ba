#include "quillmod/quotes/FieldStore.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

TEST(FieldStore, KeepsTheDeclaredOrderOfFields) {
    for (int slot = 0; slot < kFieldCount; ++slot) EXPECT_EQ(FieldSlot(FieldOfSlot(slot)), slot);
    // The last ones declared stand out of their number's order; what is not declared shares the first slot.
    const struct {
        int32_t field;
        int slot;
    } kCases[] = {
        {-1, 0},    {0, 1},     {46, 47}, {57, 48},   {9999, 49}, {47, 165}, {60103, 265},   {60102, 266},   {27000, 0},
        {30027, 0}, {30037, 0}, {58, 0},  {70000, 0}, {60104, 0}, {-2, 0},   {INT32_MIN, 0}, {INT32_MAX, 0},
    };
    for (const auto& c : kCases) EXPECT_EQ(FieldSlot(c.field), c.slot) << c.field;
    EXPECT_EQ(FieldTypes(IQuote::FIELD_LAST), 38);
    EXPECT_EQ(FieldTypes(IQuote::FIELD_UNIT_VALUE), 2);
    EXPECT_EQ(FieldTypes(3), 0);
    EXPECT_EQ(FieldTypes(30027), 0);
}

TEST(FieldStore, TextsMoveToABufferThatStays) {
    FieldValue value;
    value.SetText("fourteen chars");
    EXPECT_EQ(value.GetKind(), FieldValue::kShortText);
    value.SetText("fifteen letters");
    EXPECT_EQ(value.GetKind(), FieldValue::kLongText);
    EXPECT_EQ(value.GetText(), "fifteen letters");
    const char* const buffer = value.GetText().data();
    value.SetText("short");
    EXPECT_EQ(value.GetText(), "short");
    EXPECT_EQ(value.GetText().data(), buffer);
    FieldValue copy = value, moved = std::move(value);
    EXPECT_EQ(copy.GetText(), "short");
    EXPECT_EQ(moved.GetText(), "short");
    moved = copy;
    copy.SetDouble(2.5);
    moved = copy;
    EXPECT_EQ(moved.GetDouble(), 2.5);
}

TEST(FieldStore, GettersAnswerOnlyForTheirOwnKind) {
    FieldStore store;
    store.SetInt(IQuote::FIELD_LAST, 0x141);
    store.SetDouble(IQuote::FIELD_BID, 1.5);
    store.SetText(IQuote::FIELD_EXCHANGE, "NYSE");
    store.SetId(IQuote::FIELD_LAST_CID, {1, 2, 0, 3, 4});
    const struct {
        int32_t field;
        bool isInt, isDouble, isNumber, isText, isId;
    } kCases[] = {
        {IQuote::FIELD_LAST, 1, 0, 1, 0, 0},     {IQuote::FIELD_BID, 0, 1, 1, 0, 0}, {IQuote::FIELD_EXCHANGE, 0, 0, 0, 1, 0},
        {IQuote::FIELD_LAST_CID, 0, 0, 0, 0, 1}, {IQuote::FIELD_ASK, 0, 0, 0, 0, 0},
    };
    for (const auto& c : kCases) {
        int32_t integer = 7;
        double number = 7;
        std::string text = "old";
        CID::Id id{9, 0, 0, 0, 0};
        EXPECT_EQ(store.GetInt(c.field, integer), c.isInt) << c.field;
        EXPECT_EQ(integer == 7, !c.isInt);
        EXPECT_EQ(store.GetDoubleValue(c.field, number), c.isDouble) << c.field;
        EXPECT_EQ(store.GetNumber(c.field, number), c.isNumber) << c.field;
        EXPECT_EQ(number == 7, !c.isNumber);
        EXPECT_EQ(store.GetText(c.field, text), c.isText) << c.field;
        EXPECT_EQ(text == "old", !c.isText);
        EXPECT_EQ(store.GetId(c.field, id), c.isId) << c.field;
    }
    char letter;
    EXPECT_TRUE(store.GetChar(IQuote::FIELD_LAST, letter));
    EXPECT_EQ(letter, 'A');
    char buffer[5] = "????";
    EXPECT_TRUE(store.GetTextInto(IQuote::FIELD_EXCHANGE, buffer, 2));
    EXPECT_STREQ(buffer, "NY??");
}

TEST(FieldStore, MergesInDeclaredOrderAndForgetsWhatWasCleared) {
    FieldStore record, quote;
    record.SetInt(IQuote::FIELD_ENTITLED, 1);
    record.SetDouble(IQuote::FIELD_PREVIOUS_CLOSE, 9);
    record.SetText(IQuote::FIELD_DESCRIPTION, "International Business Machines");
    record.SetDouble(IQuote::FIELD_LAST, 10);
    FieldList changed;
    quote.MergeFrom(record, changed);
    EXPECT_THAT(changed, ElementsAre(IQuote::FIELD_LAST, IQuote::FIELD_PREVIOUS_CLOSE, IQuote::FIELD_DESCRIPTION, IQuote::FIELD_ENTITLED));
    EXPECT_EQ(quote.TextOf(IQuote::FIELD_DESCRIPTION), "International Business Machines");

    EXPECT_TRUE(quote.ClearValue(IQuote::FIELD_LAST));
    EXPECT_FALSE(quote.ClearValue(IQuote::FIELD_LAST));
    EXPECT_FALSE(quote.CopyField(IQuote::FIELD_LAST, IQuote::FIELD_TRADE));
    EXPECT_TRUE(quote.CopyField(IQuote::FIELD_PREVIOUS_CLOSE, IQuote::FIELD_TRADE));
    double price;
    EXPECT_TRUE(quote.GetNumber(IQuote::FIELD_TRADE, price));
    EXPECT_EQ(price, 9);

    record.Clear();
    EXPECT_TRUE(record.IsEmpty());
    record.SetInt(IQuote::FIELD_LAST, 5);
    const FieldStore copy = record;
    changed.clear();
    quote.MergeFrom(copy, changed);
    EXPECT_THAT(changed, ElementsAre(IQuote::FIELD_LAST));
    EXPECT_EQ(quote.IntOf(IQuote::FIELD_LAST), 5);
}
