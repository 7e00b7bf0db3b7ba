#include "formats/compound/CompoundFile.h"

#include "tests/support/Shell.h"
#include "tests/support/TestHome.h"

#include <gtest/gtest.h>

namespace {

using Bytes = CCompoundFile::Bytes;

Bytes Sample() {
    CCompoundFile file;
    file.SetStream("Contents", {'s', 'm', 'a', 'l', 'l'});
    file.SetStream("Large", Bytes(10000, 7)); // from 4,096 bytes on a stream lies in sectors of its own
    return file.ToBytes().value();
}

TEST(CompoundFile, IsReadByItselfAndByTheStandardTool) {
    const Bytes bytes = Sample();
    EXPECT_EQ(CCompoundFile::ReadStream(bytes, "Large"), Bytes(10000, 7));
    EXPECT_EQ(CCompoundFile::ReadStream(bytes, "Other"), std::nullopt);
    const std::string path = TestHome::Folder() + "sample.bin";
    ASSERT_TRUE(WriteWholeFile(path, std::string(bytes.begin(), bytes.end())));
    EXPECT_EQ(Shell("gsf cat " + Quoted(path) + " Contents"), "small");
}

TEST(CompoundFile, BearsCutAndDamagedFilesInSilence) {
    const Bytes whole = Sample();
    testing::internal::CaptureStderr();
    for (size_t size = 0; size < whole.size() / 2; size += 97)
        EXPECT_EQ(CCompoundFile::ReadStream(std::span(whole).first(size), "Large"), std::nullopt) << size;
    for (size_t place = 0; place < whole.size(); ++place) {
        if (whole[place] == 7) continue;
        Bytes damaged = whole;
        damaged[place] ^= 0x7F;
        for (const char* name : {"Contents", "Large"})
            EXPECT_LE(CCompoundFile::ReadStream(damaged, name).value_or(Bytes()).size(), whole.size()) << place;
    }
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
}

} // namespace
