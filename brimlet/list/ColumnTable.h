// The columns of a headline list, from left to right.
#pragma once
#include "outside/mardrel/HeadlineRecord.h"

class CBitmap;

constexpr int kCellImageSide = 16;

struct ColumnInfo {
    static constexpr int32_t kNoImage = -1;

    HeadlineField field = HeadlineField::Headline;
    int32_t width = 0;
    bool fixed = false;
    std::string title;
    int32_t image = kNoImage; // in the header

    const CBitmap* Picture() const; // null without an image
    bool operator==(const ColumnInfo&) const = default;
};
using ColumnTable = std::vector<ColumnInfo>;

ColumnTable DefaultColumns(int timeWidth);
std::optional<ColumnTable> LoadColumns(); // none before the first have been saved
void SaveColumns(const ColumnTable& columns);
