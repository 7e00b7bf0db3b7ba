// What the web services send, and the table that defines their fields.
#include "client/web/FieldDefinitions.h"
#include "client/web/HotlistXmlParser.h"
#include "client/web/HttpsErrors.h"
#include "client/web/SectorIndustryListRequester.h"
#include "client/web/XmlNode.h"
#include "platform/core/include/Text.h"

#include <gmock/gmock.h>

using namespace leaders;
using testing::ElementsAre;

TEST(HotlistXmlParser, ReadsAListAndNamesTheFirstFault) {
    const auto reply = [](const char* attributes, const char* items) { return Format("<hotlist %s>%s</hotlist>", attributes, items); };
    constexpr char kHead[] = R"(name="US: A: B" id="1" datasetid="2" time="2012-03-07 08:01:30.0")";
    constexpr char kItem[] = "<item><symbol>A&amp;B</symbol><value>-1.5</value></item>";
    SymbolsVec list;
    ASSERT_EQ(parseXmlResponse(reply(kHead, kItem), list), "");
    EXPECT_EQ(list.shortName, " A: B");
    EXPECT_EQ(list.time, 1331107290);
    ASSERT_EQ(list.items.size(), 1u);
    EXPECT_EQ(list.items[0].symbol, "A&B");
    EXPECT_EQ(list.items[0].value, -1.5);
    EXPECT_EQ(parseXmlResponse(reply(R"(name="x" id="1" datasetid="2" time="2012-02-31 08:01:30.0")", ""), list), "");
    EXPECT_FALSE(list.time);

    const std::pair<std::string, const char*> damaged[] = {
        {"", "document start not found"},
        {"<datasets/>", "start element not found"},
        {reply(R"(name="x" id="1" time="")", ""), "attribute not found"},
        {reply(R"(name="x" id="1x" datasetid="2" time="")", ""), "invalid attribute value"},
        {reply(kHead, "<item><symbol></symbol><value>1</value></item>"), "empty element characters"},
        {reply(kHead, "<item><symbol>A</symbol><value>much</value></item>"), "invalid symbol value"},
        {reply(kHead, (std::string(kItem) + "\n" + kItem).c_str()), "end element not found"},
        {Format("<hotlist %s>%s", kHead, kItem), "end element not found"},
        {reply(kHead, "") + "<more/>", "document end not found"}};
    for (const auto& [text, fault] : damaged) EXPECT_EQ(parseXmlResponse(text, list), fault) << text;

    HotlistsMap lists;
    EXPECT_EQ(parseXmlResponse(R"(<hotlists datasetid="some"/>)", lists), "invalid datasetid attribute value");
    EXPECT_THAT(*parseErrorReply("<a><errors><error>one</error><x/><error>two</error></errors></a>"), ElementsAre("one", "two"));
}

TEST(XmlNode, ForgivesMuchAndNamesTheRest) {
    XmlNode root;
    XmlParseOptions options;
    ASSERT_TRUE(root.load("<?xml v?><!-- c --><a x=1 y >5 \\< 6<b><n%>A &amp; B</n%></b><![CDATA[<raw>]]></a>", options));
    EXPECT_EQ(*root.attributeValue("x"), "1");
    EXPECT_EQ(*root.attributeValue("y"), "");
    EXPECT_EQ(root.value, "5 < 6");
    EXPECT_EQ(root.find("n%")->value, "A & B");
    EXPECT_EQ(root.text(), "A &amp; B<raw>5 &lt; 6");
    EXPECT_FALSE(root.find("B"));

    std::string deep;
    for (int i = 0; i < 100000; ++i) deep += "<a>";
    const std::pair<std::string, XmlParseOptions::Error> damaged[] = {{"<a/x>", XmlParseOptions::NotClosed},
                                                                      {"<a>text", XmlParseOptions::NoEndTag},
                                                                      {"<a><b/></a", XmlParseOptions::NoEndTag},
                                                                      {"<a><b></b></c>", XmlParseOptions::WrongEndTag},
                                                                      {"<a x></a>", XmlParseOptions::BadAttribute},
                                                                      {"<a x=\"1\\", XmlParseOptions::NotClosed},
                                                                      {deep, XmlParseOptions::TooDeep}};
    for (const auto& [text, error] : damaged) {
        XmlParseOptions fresh;
        EXPECT_FALSE(root.load(text, fresh));
        EXPECT_EQ(fresh.error, error) << text.substr(0, 20);
    }
}

TEST(FieldDefinitions, OnlyClosedDatasetsOfTheFirstBlockCount) {
    using namespace ServerDefinedFields;
    const auto fields = ReadDefinitions("<dataset>\n<datafields>\r\n  <DataSet> \n<name>Mixed</name>\n<datafield>\n<fieldname>P &amp; L\r\n"
                                        "<ccscode>SECTOR</ccscode>\n<datatype>Date</datatype>\n</datafield>\n</dataset>\n</datafields>\n"
                                        "<datafields>\n<dataset>\n<datafield>\n</datafield>\n</dataset>\n");
    ASSERT_EQ(fields.size(), 1u);
    EXPECT_EQ(fields[0].Key(), (FieldKey{"Mixed", "SECTOR"}));
    EXPECT_EQ(fields[0].m_fieldName, "P &amp; L");
    EXPECT_EQ(fields[0].m_dataType, DataType::Date);
    EXPECT_EQ(ServerDefinedValueKind("SECTOR"), ValueKind::Text);
    EXPECT_EQ(ServerDefinedValueKind("sector"), ValueKind::Unknown);
}

TEST(SectorIndustryListRequester, SectorsGoByTheirNumbersAndACutReplyGivesNone) {
    const auto row = [](int sector, int industry, const char* name) {
        return Format("<CMPST_SectorList> <GSector>%d</GSector><GInd>%d</GInd><GsectorDesc>S</GsectorDesc><GIndDesc>%s</GIndDesc>"
                      "</CMPST_SectorList>\n",
                      sector, industry, name);
    };
    const std::string rows = "<content>" + row(10, 2, "Oil &amp; \"Gas\"|") + row(9, 5, "Banks") + row(10, 1, "Coal");
    const SectorMap sectors = ReadSectorList(rows + "</content>");
    ASSERT_EQ(sectors.size(), 2u);
    EXPECT_EQ(sectors.begin()->second.code, "9");
    EXPECT_EQ(sectors.at(10).industries.at(0).description, "Oil & \"Gas\"|");
    EXPECT_EQ(sectors.at(10).industries.at(1).code, "1");
    EXPECT_TRUE(ReadSectorList(rows).empty());
}

TEST(HttpsErrors, CodesWithoutANumberShareTheLast) {
    using namespace HttpsLib;
    EXPECT_EQ(errorText(fromCurlCode(6)), "Couldn't resolve host name");
    EXPECT_EQ(errorText(fromCurlCode(20)), "Unknown code: 92");
    EXPECT_EQ(fromMultiCode(7), 91);
    EXPECT_EQ(fromMultiCode(8), kUnknownCode);
}
