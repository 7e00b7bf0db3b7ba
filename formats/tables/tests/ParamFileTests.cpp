#include "formats/tables/ParamFile.h"
#include "platform/core/include/File.h"
#include "tests/support/TestHome.h"

#include <gtest/gtest.h>

static std::string Table(const std::string& text) {
    const std::string path = TestHome::Folder() + "table.tab";
    EXPECT_TRUE(WriteWholeFile(path, text));
    return path;
}

TEST(ParamFile, EachKindKeepsItsValues) {
    const std::string path = Table("# a remark\n\n"
                                   "  |STRING|Title|Text|\r\n"
                                   "|split|IBM X|6/15/99|2|\n|SPLIT|IBM|6/15/5|1/2|\n"
                                   "|BOOLEAN|A|true|\n|BOOLEAN|A|no|\n|BOOLEAN|A|2|\n"
                                   "|BASECODE|H|1/32|\n"
                                   "|ACODE|x|Q|Quotes|1|3|\n"
                                   "|SpecClass|S|a|b|c|d|e|f|0.5|2|g|7|\n"
                                   "|SERVICE|*|\n"
                                   "|ROUTE|ALLOW|10.1.2.0|0.0.0.255|HOST|192.168.0.1|*|\n"
                                   "|EXGCODE|NYSE|N|Y|\x81|\n"
                                   "|ChangeDelimiter|;|\n;LONG;Count;12;\n;ChangeComment;!;\n!\n;DATE;D;12/31/70;");
    ParamFile file;
    ParamRecord r;
    ASSERT_EQ(file.OpenAndRead(path, ParamKind::Any, r), kParamOk);
    EXPECT_EQ(r.kind, ParamKind::String);
    EXPECT_EQ(r.name + "=" + r.Text(), "Title=Text");
    const auto next = [&] { return file.ReadNextAny(r); };
    next();
    EXPECT_EQ(r.name, "IBM");
    EXPECT_EQ(std::tuple(r.month, r.day, r.year, r.reals[0]), std::tuple(6, 15, 1999, 2.0));
    next();
    EXPECT_EQ(r.year, 2005);
    for (int expected : {1, 0, 1}) {
        next();
        EXPECT_EQ(r.numbers[0], expected);
    }
    next();
    EXPECT_EQ(r.reals[0], 0.03125);
    next();
    EXPECT_EQ(std::tuple(r.name, r.Text(0), r.Text(1), r.numbers[0], r.numbers[1]), std::tuple("x", "Q", "Quotes", 1, 3));
    next();
    EXPECT_EQ(std::tuple(r.Text(0), r.Text(6), r.Text(7), r.reals[1], r.numbers[0]), std::tuple("S", "f", "g", 2.0, 7));
    next();
    EXPECT_EQ(r.numbers[0], 65535);
    next();
    EXPECT_EQ(r.numbers[0], 1);
    EXPECT_EQ(r.ranges[0], (ParamRecord::Range{0x0002010A, 0x00FFFFFF}));
    EXPECT_EQ(r.ranges[1], (ParamRecord::Range{0x0100A8C0, 0xFFFFFFFF}));
    EXPECT_EQ(r.numbers[1], -1);
    next();
    EXPECT_EQ(r.numbers[2], char(0x81));
    next();
    EXPECT_EQ(r.numbers[0], 12);
    next();
    EXPECT_EQ(r.year, 70);
    EXPECT_EQ(next(), kParamEnd);

    // Read again from the start, where the first delimiter holds.
    EXPECT_EQ(file.OpenAndRead(path, ParamKind::Long, r), kParamOk);
    EXPECT_EQ(r.name, "Count");
    EXPECT_EQ(file.FindByNameInOpenFile(ParamKind::ACode, "x", r), kParamOk);
    EXPECT_EQ(file.FindByNameInOpenFile(ParamKind::ACode, "X", r), kParamEnd);
    EXPECT_EQ(file.OpenAndRead("other.tab", ParamKind::Any, r), kParamWrongFile);

    ParamFile older(-1, ParamKind::RtDelCode);
    EXPECT_EQ(older.OpenAndRead(path, ParamKind::Service, r), kParamOk);
    EXPECT_EQ(r.numbers[0], -1);
}

TEST(ParamFile, BadLinesAreToldAndPassed) {
    const std::pair<const char*, int> cases[] = {
        {"x|STRING|Title|Text|", kParamBadStart},
        {"|STRING|Title|Text", kParamOpenField},
        {"|STRING|Title", kParamOpenField},
        {"|STRING", kParamOpenField},
        {"|BOGUS|a|b|", kParamBadKind},
        {"|SPLIT|IBM|6-15-99|2|", -1},
        {"|SPLIT|IBM|6/15|2|", -2},
        {"|SPLIT|IBM|6/15/123|2|", -3},
        {"|DATE|IBM|6/15/5|", -3},
    };
    for (const auto& [line, result] : cases) {
        ParamFile file;
        ParamRecord record;
        EXPECT_EQ(file.OpenAndRead(Table(std::string(line) + "\n|LONG|Next|1|\n"), ParamKind::Any, record), result) << line;
        EXPECT_EQ(file.ReadNextAny(record), kParamOk) << line;
        EXPECT_EQ(record.name, "Next");
    }
    ParamFile file;
    ParamRecord record;
    EXPECT_EQ(file.OpenAndRead(TestHome::Folder() + "missing.tab", ParamKind::Any, record), kParamEnd);
    EXPECT_EQ(file.ReadNextAny(record), kParamWrongFile);
}

TEST(ParamFile, ChangesLeaveTheOtherLinesAlone) {
    const std::string start = "# kept\n|RTDELCODE|A|X|1|2|3| and its remark\n|STRING|One|1|\n|ChangeDelimiter|;|\n;STRING;Two;2;";
    const std::string path = Table(start);
    ParamFile file;
    ParamRecord record, found;
    record.kind = ParamKind::SpecTimezone;
    record.name = "EST";
    record.texts = {"EST", "Eastern"};
    record.numbers = {-300, 1};
    EXPECT_EQ(file.AppendRecord(path, record), kParamOk);
    std::string text;
    EXPECT_TRUE(ReadWholeFile(path, text));
    EXPECT_EQ(text, start + "\n;SpecTimezone;EST;Eastern;-300;1;\n");

    ASSERT_EQ(file.FindByNameInOpenFile(ParamKind::String, "One", found), kParamOk);
    EXPECT_EQ(file.DeleteRecord(found), kParamOk);
    EXPECT_TRUE(ReadWholeFile(path, text));
    EXPECT_EQ(text,
              "# kept\n|RTDELCODE|A|X|1|2|3| and its remark\n|ChangeDelimiter|;|\n;STRING;Two;2;\n;SpecTimezone;EST;Eastern;-300;1;\n");

    record.texts[1] = "East;ern";
    EXPECT_EQ(file.AppendRecord(path, record), kParamOpenField);
    record.kind = ParamKind::Service;
    EXPECT_EQ(file.AppendRecord(path, record), kParamBadKind);
    std::string after;
    EXPECT_TRUE(ReadWholeFile(path, after));
    EXPECT_EQ(after, text);
}
