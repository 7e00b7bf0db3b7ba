#include "quillmod/include/ProxyPassword.h"

#include "platform/core/include/File.h"
#include "quillmod/tables/ExplodeFile.h"
#include "quillmod/tests/TableFolder.h"

#include <gtest/gtest.h>

namespace {

const uint8_t* Bytes(const std::string& text) { return reinterpret_cast<const uint8_t*>(text.data()); }

TEST(ProxyPassword, ComesBackWholeOrNotAtAll) {
    for (const std::string& text : {std::string(), std::string("secret"), std::string(300, 'a')})
        for (const int mode : {0, 1}) {
            uint8_t packed[400], back[400];
            const int32_t size = ProxyPassword::CompressBuffer(Bytes(text), packed, mode, int32_t(text.size()), sizeof packed);
            ASSERT_GE(size, 4);
            EXPECT_EQ(ProxyPassword::CompressBuffer(Bytes(text), packed, mode, int32_t(text.size()), size - 1), -1);
            ProxyPassword::CompressBuffer(Bytes(text), packed, mode, int32_t(text.size()), size);
            EXPECT_EQ(ProxyPassword::UnCompressBuffer(packed, back, size, int32_t(text.size())), int32_t(text.size()));
            EXPECT_EQ(std::string(back, back + text.size()), text);
            if (text.empty()) continue;
            EXPECT_EQ(ProxyPassword::UnCompressBuffer(packed, back, size, int32_t(text.size()) - 1), -1);
        }
    uint8_t byte = 0;
    EXPECT_EQ(ProxyPassword::CompressBuffer(nullptr, &byte, 0, 0, 1), -2);
    EXPECT_EQ(ProxyPassword::UnCompressBuffer(&byte, nullptr, 1, 0), -2);
}

TEST(ExplodeFile, TellsWhatWentWrong) {
    const TableFolder folder;
    const std::string source = folder.WriteImploded("packed", "plain text"), target = TableFolder::Path() + "plain";
    EXPECT_EQ(ExplodeFile(source, target, 0), 0);
    EXPECT_FALSE(FileExists(target));
    EXPECT_EQ(ExplodeFile(source + "x", target, 1), -2);
    EXPECT_EQ(ExplodeFile(source, TableFolder::Path() + "none/plain", 1), -3);
    EXPECT_EQ(ExplodeFile(folder.Write("damaged", "no stream"), target, 1), -4);
    EXPECT_EQ(ExplodeFile(source, target, 1), 1);
    std::string text;
    EXPECT_TRUE(ReadWholeFile(target, text));
    EXPECT_EQ(text, "plain text");
}

} // namespace
