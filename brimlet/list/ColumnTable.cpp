#include "brimlet/list/ColumnTable.h"

#include "brimlet/base/Settings.h"
#include "brimlet/documents/ListOptions.h"
#include "platform/ui/include/Pictures.h"
#include "platform/ui/include/WinApp.h"

constexpr char kEntry[] = "Columns";
constexpr size_t kRecordSize = 56, kTitleSize = 32, kMostColumns = 32;
constexpr int32_t kNarrowest = 16, kWidest = 4000, kFlagImage = 2;
constexpr const char* kHeaderPictures[] = {"priority", "page", "flag"};

const CBitmap* ColumnInfo::Picture() const { return image == kNoImage ? nullptr : LoadBitmap(kHeaderPictures[image], kCellImageSide); }

ColumnTable DefaultColumns(int timeWidth) {
    return {
        {HeadlineField::Flagged, 25, true, "", kFlagImage}, {HeadlineField::Source, 50, false, "Service"},
        {HeadlineField::Headline, 300, false, "Headline"},  {HeadlineField::Time, timeWidth, false, "Time/Date"},
        {HeadlineField::Symbols, 170, false, "Symbol"},
    };
}

std::optional<ColumnTable> LoadColumns() {
    std::vector<uint8_t> stored;
    if (!Profile().GetBinary(kListSection, kEntry, stored)) return {};
    ColumnTable columns;
    for (ByteReader in(stored); in.Left() >= kRecordSize && columns.size() < kMostColumns;) {
        ColumnInfo& column = columns.emplace_back();
        column.field = HeadlineField(in.I32());
        column.width = std::clamp(in.I32(), kNarrowest, kWidest);
        column.fixed = in.I32() != 0;
        column.title = in.Text(kTitleSize).substr(0, kTitleSize - 1);
        in.Skip(2 * sizeof(int32_t));
        if (const int32_t image = in.I32(); image >= 0 && image < std::ssize(kHeaderPictures)) column.image = image;
    }
    return columns;
}

void SaveColumns(const ColumnTable& columns) {
    ByteWriter out;
    for (const ColumnInfo& column : columns) {
        out.I32(int32_t(column.field));
        out.I32(column.width);
        out.I32(column.fixed);
        out.Text(column.title, kTitleSize);
        out.I32(true); // may be shown
        out.I32(true); // is shown
        out.I32(column.image);
    }
    AfxGetApp()->WriteProfileBinary(kListSection, kEntry, out.Data(), out.Size());
}
