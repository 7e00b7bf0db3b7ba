#include "platform/core/include/Archive.h"

#include <gtest/gtest.h>

using namespace std::string_literals;

TEST(Archive, TextsTakeTheShortestFormOfTheirLength) {
    const std::pair<size_t, std::string> cases[] = {
        {0, "\0"s}, {254, "\xFE"}, {255, "\xFF\xFF\0"s}, {0xFFFD, "\xFF\xFD\xFF"}, {0xFFFE, "\xFF\xFF\xFF\xFE\xFF\0\0"s}};
    for (const auto& [length, head] : cases) {
        const std::string text(length, 'x');
        CMemFile file;
        CArchive(file).WriteText(text);
        file.Seek(0, CFile::begin);
        EXPECT_EQ(CArchive(file).ReadText(), text) << length;
        const auto bytes = file.Detach();
        EXPECT_EQ(std::string(bytes.begin(), bytes.end()), head + text) << length;
    }
}

TEST(Archive, ReadsWideTextsAndThrowsForLengthsBeyondTheEnd) {
    const auto read = [](const std::string& bytes) {
        CMemFile file(bytes.data(), bytes.size());
        return CArchive(file).ReadText();
    };
    EXPECT_EQ(read("\xFF\xFE\xFF\2H\0\xAC\x20"s), "H\x80");
    for (const std::string& bytes : {""s, "\5abc"s, "\xFF\xFF\xFF\xFF\xFF\xFF\xFF"s, "\xFF\xFE\xFF\2H\0"s, "\xFF\xFE\xFF\xFF\xFE\xFF\0"s})
        EXPECT_THROW(read(bytes), CArchiveException);
}
