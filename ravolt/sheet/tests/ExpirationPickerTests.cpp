#include "ravolt/sheet/ExpirationPicker.h"

#include <gtest/gtest.h>

TEST(ExpirationPicker, KeepsItsChecksInStep) {
    const struct {
        const char* before;
        int item;
        const char *after, *summary;
    } cases[] = {
        {"0000000000000011", 4, "0000100000000000", "Some Listed"},   {"0000100000000000", 0, "1000100000000000", "Leaps; Some Listed"},
        {"0011111111111000", 13, "0111111111111100", "Listed"},       {"1111111111111100", 2, "1001111111111100", "Leaps; Some Listed"},
        {"1000000000000010", 1, "1111111111111100", "Leaps; Listed"}, {"1111111111111100", 1, "1000000000000000", "Leaps"},
        {"0111111111111100", 14, "0000000000000010", "Some Listed"},  {"0000000000000010", 14, "0000000000000000", "-- Expiration --"}};
    for (const auto& row : cases) {
        COptionExpirationCheckedComboBox picker;
        COptionExpirationData data;
        data.SetFromCode(row.before);
        picker.SetData(data);
        picker.Toggle(row.item);
        EXPECT_EQ(picker.GetData().GetCode(), std::string(row.after) + "0000") << row.before;
        EXPECT_STREQ(picker.SummaryText(), row.summary);
    }
}
