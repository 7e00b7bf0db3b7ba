#include "platform/core/include/NearSearch.h"

#include <gtest/gtest.h>

TEST(NearSearch, FindsTheSamePlaceFromEveryGuess) {
    for (size_t size = 0; size < 20; ++size)
        for (size_t place = 0; place <= size; ++place)
            for (size_t guess = 0; guess <= size + 1; ++guess) {
                const auto isBefore = [&](size_t i) {
                    EXPECT_LT(i, size);
                    return i < place;
                };
                EXPECT_EQ(FindNear(guess, size, isBefore), place) << "of " << size << " from " << guess;
            }
}
