#include "quillmod/quotes/Qualifiers.h"

#include "quillmod/manager/InternalManager.h"
#include "quillmod/tests/TableFolder.h"

#include <gtest/gtest.h>

namespace {

constexpr char kTable[] = "<q id=17 sname=early>\n<qualifiers>\n"
                          "<q id=201 exch=\"NYSE,AMEX\" sname=X lname=\"First\\nSecond\">\n<q id=17 exch=NYSE sname=A lname=\"Long A\">\n"
                          "<q id=5 sname=Five lname=\"Long five\">\n<q id=257 sname=Big>\n<q id=9>\n"
                          "<q id=254 exch=TSX sname=BS idoffset1=100 idoffset2=200>\n<q id=103 sname=Buyer lname=\"The buyer\">\n"
                          "<q id=204 exch=TSX sname=Seller lname=\"The seller\">\n<securityStatus id=5 exch=NYSE sname=Halt>\n";

class Qualifiers : public testing::Test {
protected:
    std::string Format(std::string_view codes, const char* exchange = "", bool shortNames = true, int kind = 0) {
        return m_manager.FormatQualifiers(shortNames, kind, std::string(codes).c_str(), exchange, ", ");
    }
    const TableFolder m_folder;
    CInternalManager m_manager;
};

TEST_F(Qualifiers, DependOnTheExchangeWhereTheirCodesDo) {
    CQualifiers table("Qualifiers.tab");
    QualifierEntry entry;
    m_folder.Write("Qualifiers.tab", kTable);
    EXPECT_EQ(table.FindQualifier(5, "", entry), 0); // a table without its end
    EXPECT_EQ(entry.sname, "#5");
    m_folder.Write("Qualifiers.tab", std::string(kTable) + "</qualifiers>\n");
    const struct {
        bool status;
        int code;
        const char *exchange, *name;
    } kCases[] = {{false, 201, "AMEX", "X"}, {false, 201, "NYS", "X"}, {false, 201, "", "#201"}, {false, 17, "", "A"}, {false, 9, "", "#9"},
                  {true, 5, "nyse", "Halt"}, {true, 5, "NY", "#5"},    {true, 5, "", "Halt"},    {true, 17, "", "#17"}};
    for (const auto& c : kCases) {
        const int found = c.status ? table.FindSecurityStatus(c.code, c.exchange, entry) : table.FindQualifier(c.code, c.exchange, entry);
        EXPECT_EQ(found, c.name[0] != '#') << c.code;
        EXPECT_EQ(entry.sname, c.name) << c.code;
    }
    table.FindQualifier(201, "AMEX", entry);
    EXPECT_EQ(entry.lname, "First\nSecond");
}

TEST_F(Qualifiers, BecomeTexts) {
    m_folder.Write("Qualifiers.tab", std::string(kTable) + "</qualifiers>\n");
    EXPECT_EQ(Format("\x05\x06"), "Five, #6");
    EXPECT_EQ(Format("\x05", "", false), "Long five");
    EXPECT_EQ(Format("\x05", "", true, 1), "Halt");
    EXPECT_EQ(Format("\x01\x02\x03\x04\x05"), "#1, #2, #3, #4");
    EXPECT_EQ(Format("\xF9\x02"), "Big");
    EXPECT_EQ(Format("\xFF\x01\x02\x03"), "#197121");
    EXPECT_EQ(Format("\xC9", "NYSE"), "X");
    EXPECT_EQ(Format("\xFE\x03\x04\x05", "TSX"), "B:Buyer/S:Seller, Five");
    EXPECT_EQ(Format("\x05\xFE\x03\x04", "TSX", false), "Long five, Buyer ID:The buyer / Seller ID:The seller");
    EXPECT_EQ(Format("\xFE\x03\x04", "NYSE"), "#B/S err");
    EXPECT_EQ(Format("\x05\x05\xFE\x03", "TSX"), "Five, Five, #1533");
    char cut[9];
    m_manager.GetQualifierShortText("\x05\x05", "", ", ", cut, sizeof cut);
    EXPECT_STREQ(cut, "Five, Fi");
    EXPECT_EQ(Format(""), "");
    EXPECT_EQ(Format("\xF9"), "#255"); // cut off

    EXPECT_TRUE(Quillmod::HasQualifier(257, "\xF9\x02"));
    EXPECT_FALSE(Quillmod::HasQualifier(7, "\x01\x02\x03\x04\x07") || Quillmod::HasQualifier(0, "") || Quillmod::HasQualifier(1, nullptr));
}

} // namespace
