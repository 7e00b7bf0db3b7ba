#include "client/refdata/EAtomTable.h"
#include "client/refdata/StringDictionary.h"

#include "platform/core/include/Bytes.h"
#include "platform/core/include/File.h"
#include "tests/support/TestHome.h"

#include <gtest/gtest.h>

#include <thread>

namespace {

std::string Path() { return TestHome::Folder() + "atoms.KEY"; }

struct Record {
    uint32_t atom;
    std::string text;
};
std::string FileOf(uint32_t count, const std::vector<Record>& records, bool numbered = true) {
    ByteWriter out;
    if (numbered) {
        out.U32(0);
        out.U8(1);
    }
    out.U32(count);
    for (const auto& [atom, text] : records) {
        if (numbered) out.U32(atom);
        out.U8(uint8_t(text.size()));
        out.Write(text.data(), text.size());
    }
    return {reinterpret_cast<const char*>(out.Data()), out.Size()};
}

} // namespace

TEST(EAtomTable, GivesEachTextOneNumber) {
    EAtomTable atoms;
    EXPECT_EQ(atoms.Find("IBM"), 0u);
    bool added = false;
    EXPECT_EQ(atoms.FindOrAdd("IBM", true, &added), 1u);
    EXPECT_TRUE(added);
    EXPECT_EQ(atoms.FindOrAdd("IBM", true, &added), 1u);
    EXPECT_FALSE(added);
    EXPECT_EQ(atoms.Add("\xC4\xD6"), 2u);
    EXPECT_EQ(atoms.Add(""), 0u);
    EXPECT_STREQ(atoms.GetString(2), "\xC4\xD6");
    EXPECT_STREQ(atoms.GetString(0), "");
    EXPECT_STREQ(atoms.GetString(3), "");
    atoms.Empty();
    EXPECT_STREQ(atoms.GetString(1), "");
    EXPECT_EQ(atoms.Add("XYZ"), 1u);
}

TEST(EAtomTable, TextsStayWhereTheyAreWhileOthersAreAddedByManyThreads) {
    EAtomTable atoms;
    const char* first = atoms.GetString(atoms.Add("the first"));
    std::vector<std::thread> threads;
    std::vector<std::vector<uint32_t>> given(4);
    for (std::vector<uint32_t>& mine : given)
        threads.emplace_back([&] {
            for (int i = 0; i < 5000; ++i) mine.push_back(atoms.Add(std::to_string(i).c_str()));
        });
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(atoms.GetCount(), 5002u);
    for (const std::vector<uint32_t>& mine : given) EXPECT_EQ(mine, given[0]);
    EXPECT_STREQ(first, "the first");
}

TEST(EAtomTable, KeepsItsNumbersInAFile) {
    EAtomTable atoms(EAtomTable::kLongestSaved);
    atoms.SetFile(Path());
    atoms.Add("ABC");
    atoms.Add("DE");
    EXPECT_EQ(atoms.Add(std::string(256, 'x').c_str()), 0u) << "no record could hold it";
    ASSERT_TRUE(atoms.Save());
    std::string bytes;
    ASSERT_TRUE(ReadWholeFile(Path(), bytes));
    EXPECT_EQ(bytes, FileOf(2, {{1, "ABC"}, {2, "DE"}}));

    DeleteFile(Path());
    ASSERT_TRUE(atoms.Save());
    EXPECT_FALSE(FileExists(Path())) << "nothing new, nothing to write";
    atoms.Add("F");
    ASSERT_TRUE(atoms.Save());
    EAtomTable loaded;
    loaded.SetFile(Path());
    ASSERT_TRUE(loaded.Load());
    EXPECT_EQ(loaded.Find("F"), 3u);
    EXPECT_EQ(loaded.Add("G"), 4u);
}

TEST(EAtomTable, ReusesTheNumbersOfEmptyRecords) {
    ASSERT_TRUE(WriteWholeFile(Path(), FileOf(4, {{1, "A"}, {2, ""}, {3, "C"}, {4, ""}})));
    EAtomTable atoms;
    atoms.SetFile(Path());
    ASSERT_TRUE(atoms.Load());
    EXPECT_EQ(atoms.Add("new"), 4u);
    EXPECT_EQ(atoms.Add("newer"), 2u);
    EXPECT_EQ(atoms.Add("newest"), 5u);
    ASSERT_TRUE(atoms.Save());
    std::string bytes;
    ASSERT_TRUE(ReadWholeFile(Path(), bytes));
    EXPECT_EQ(bytes, FileOf(5, {{1, "A"}, {2, "newer"}, {3, "C"}, {4, "new"}, {5, "newest"}}));
}

TEST(EAtomTable, ReadsOlderAndDamagedFilesAsFarAsTheyGo) {
    const struct {
        const char* what;
        std::string bytes;
        bool loads;
        uint32_t count;
    } cases[] = {
        {"older form", FileOf(3, {{0, "A"}, {0, ""}, {0, "B"}}, false), true, 3},
        {"wrong number", FileOf(2, {{1, "A"}, {3, "B"}}), false, 2},
        {"fewer records than told", FileOf(900, {{1, "A"}, {2, "B"}}), false, 3},
        {"cut in a text", FileOf(2, {{1, "A"}, {2, "BCD"}}).substr(0, 22), false, 2},
        {"cut in the head", std::string(3, '\0'), false, 1},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.what);
        ASSERT_TRUE(WriteWholeFile(Path(), test.bytes));
        EAtomTable atoms;
        atoms.SetFile(Path());
        EXPECT_EQ(atoms.Load(), test.loads);
        EXPECT_EQ(atoms.GetCount(), test.count);
        ASSERT_TRUE(atoms.Save()); // the next file is whole again
        EAtomTable again;
        again.SetFile(Path());
        EXPECT_TRUE(again.Load());
        EXPECT_EQ(again.GetCount(), test.count);
    }
    DeleteFile(Path());
    EAtomTable missing;
    missing.SetFile(Path());
    EXPECT_TRUE(missing.Load());
}

TEST(StringDictionary, NeverGivesANumberTwice) {
    StringDictionary dictionary;
    EXPECT_EQ(dictionary.GetId("A", false), 0u);
    EXPECT_EQ(dictionary.GetId("A", true), 1u);
    EXPECT_EQ(dictionary.GetId("B", true), 2u);
    EXPECT_EQ(dictionary.GetId("A", true), 1u);
    dictionary.Clear();
    EXPECT_EQ(dictionary.GetString(1), "");
    EXPECT_EQ(dictionary.GetId("B", true), 3u);
    EXPECT_EQ(dictionary.GetString(3), "B");
    EXPECT_EQ(dictionary.GetString(0), "");
}
