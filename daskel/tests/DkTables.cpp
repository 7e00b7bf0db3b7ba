#include "daskel/tables/DkTables.h"

#include "daskel/base/Exchanges.h"
#include "daskel/base/TypedText.h"
#include "daskel/feed/DkSock.h"
#include "daskel/tests/FeedRig.h"
#include "outside/implode/implode.h"
#include "tests/support/SourcePath.h"

using testing::ElementsAre;

namespace {

class ReferenceTables : public FeedRig {
protected:
    void Write(const std::string& name, std::string_view text) { ASSERT_TRUE(WriteWholeFile(m_folder + name, text)); }
};

constexpr char kOptions[] = "R|IBM|IBM WIB\n"
                            "R|BIG|WIB\n"
                            "U|IBM|Business_Machines|100|0.5|1,2,3\n"
                            "O|IBM AT|IBM|IBM|C|AT|20160115|100|X|1|100|2|01\n"
                            "O|IBM MT|IBM|IBM|P|MT|20160115|100|X|1|100|2|01\n"
                            "O|WIB BA|WIB|IBM|C|BA|20170217|7.5|X|1|100|2|02\n"
                            "O|cut|short\n";

} // namespace

TEST_F(ReferenceTables, ServicesExchangesAndStartupSymbols) {
    std::string services;
    ASSERT_TRUE(
        ImplodeText("|STRING|Title|Kvr SERVICE Table 1|\n|ACODE|Service|NYSE|New York|1|2|\n|ACODE|Service|DJ|News|83|1|\n", services));
    Write("PelText/dksvcice.tab", services);
    Write("exgcode.tab", "|EXGCODE|ARCA|Z|z|B|\n");
    Write("PelText/startup.tab", "|STRING|0|XYZ|\n|STRING|4|IBM|\n");
    Start();

    const std::vector<std::string> names = {"DJ,1", "NYSE"};
    EXPECT_THAT(Shell().Tables().GetServiceCodes(names, CDkTables::kNewsServices), ElementsAre(83));
    std::vector<std::string> entries;
    Shell().Tables().ReadServiceEntries(AllServicesText(), 1, entries);
    EXPECT_THAT(entries, ElementsAre("DJ,83"));
    EXPECT_EQ(GetExchangeName('Z'), "ARCA");
    EXPECT_EQ(GetExchangeName('N'), "NYSE");
    EXPECT_EQ(GetExchangeName('#'), "#");
    EXPECT_EQ(ExchangeNameToCode("ARCA", ExchangeTable::Listing), 'z');
    EXPECT_EQ(Shell().Tables().Specs().LookupByName("TSX"), "ALL_TC");
    m_server.Accept();
    EXPECT_TRUE(m_server.Hears("0 XYZ"));
    EXPECT_THAT(m_server.requests, testing::Not(testing::Contains("0 IBM")));

    Write("PelText/dksvcice.tab", "not imploded");
    Shell().Tables().Load();
    EXPECT_TRUE(Shell().Tables().Services().empty());
}

TEST_F(ReferenceTables, WhoHasTheRealTimeServiceGetsNoDelayedRecords) {
    Write("rtdelcode.tab",
          "|STRING|Title|Zentrik RtDelCode Table|\n|RTDELCODE|A|a|1|101|0|\n|RTDELCODE|B|b|2|4799|0|\n|RTDELCODE|C|c|3|4800|0|\n");
    Start();
    const CAuthRtDel& codes = Shell().Tables().RealTimeCodes();
    EXPECT_THAT((std::array{codes.GetRealTimeCode(101), codes.GetRealTimeCode(4799), codes.GetRealTimeCode(4800)}), ElementsAre(1, 2, 0));
    Shell().Link()->SetAuthorizedCodes(std::array{1, 101, 4799});
    const struct {
        int incoming, stored;
        bool delayed, accepted;
    } rows[] = {{101, 1, true, false}, {1, 101, false, true}, {4799, 1, true, true}, {2, 1, false, false}, {2, 2, false, true},
                {0, 101, true, true},  {0, 1, true, false},   {0, 1, false, true},   {0, 0, false, false}};
    for (const auto& row : rows)
        EXPECT_EQ(AcceptsService(codes, Shell().Feed(), row.incoming, row.stored, row.delayed), row.accepted)
            << row.incoming << ' ' << row.stored;
}

TEST_F(ReferenceTables, TheOptionDatabaseAnswers) {
    Write("optdb.odb", kOptions);
    Start();
    const COptDb& options = *Shell().Tables().GetOptDb();
    const std::pair<const char*, const char*> descriptions[] = {
        {" IBM jan100c ", "IBM AT"}, {"IBM JAN100P", "IBM MT"}, {"BIG FEB7.5C", "WIB BA"}, {"IBM FEB100C", ""},
        {"IBM JAX100C", ""},         {"IBM JAN0C", ""},         {"IBM JAN100.00000C", ""}, {"IBM", ""}};
    for (const auto& [text, symbol] : descriptions) {
        const COptDb::Option* option = options.FindByDescription(text);
        EXPECT_EQ(option ? option->symbol : "", symbol) << text;
    }
    CLastRecType record;
    EXPECT_TRUE(options.AnswerRootList("IBM", record));
    EXPECT_THAT(FindTypedField(record.FieldArea(), fields::OptionRoots)->Texts(), ElementsAre("IBM Business_Machines 100 0.5 3 1,2,3"));
    EXPECT_TRUE(options.AnswerLongToShort("IBM JAN100C", record));
    EXPECT_EQ(FindTypedField(record.FieldArea(), fields::Key)->Text(), "VESKCOMMAND_OPT(L2S_IBM JAN100C)");
    EXPECT_TRUE(options.FillOptionRecord("WIB BA", record));
    EXPECT_EQ(FindTypedField(record.FieldArea(), fields::Strike)->Double(), 7.5);
    EXPECT_THAT(Log(), testing::HasSubstr("1 bad lines"));
}

TEST(Exchanges, WhatTheNameOfAListAsksFor) {
    const struct {
        const char* name;
        ListType type;
        SymbolKind kind;
        const char* exchanges; // which of N, Q and M pass
    } rows[] = {{"LIST_STOCK", ListType::Stocks, kStock, "NQM"},
                {"ALL_STOCKOPTION{7}", ListType::StockOptions, kStockOption, "NQM"},
                {"LIST_STOCK_N_NASD", ListType::Stocks, kStock, "NQ"},
                {"LIST_NASD", ListType::Exchange, kStock, "Q"},
                {"ALL_CME", ListType::Exchange, kFuture, "M"},
                {"LIST_GC *FO", ListType::FutureOptionChain, kFutureOption, "NQM"},
                {"LIST_IBM *(STRIKE>:100)", ListType::OptionChain, kStockOption, "NQM"},
                {"LIST_IBM *O", ListType::OtherOptionChain, kOtherOption, "NQM"},
                {"LIST_DAX *O-DT", ListType::IndexOptionChain, kIndexOption, "NQM"},
                {"LIST_IBM=*", ListType::RegionalChain, kStock, "NQM"},
                {"LIST_NOTHING", ListType::None, kNoSymbol, "NQM"}};
    for (const auto& row : rows) {
        SCOPED_TRACE(row.name);
        EXPECT_EQ(GetListType(row.name), row.type);
        EXPECT_EQ(GetListTypeSymbolKind(row.name), row.kind);
        std::string passing = "NQM";
        std::erase_if(passing, [&](char letter) { return !GetListExgFromName(row.name).Accepts(letter); });
        EXPECT_EQ(passing, row.exchanges);
    }
}

// A user who was granted a service must get the exchange of that name.
TEST(Exchanges, HaveTheServicesOfTheDeliveredTable) {
    std::string table;
    ASSERT_TRUE(ReadWholeFile(SourcePath("market/tables/PelText/dksvcice.tab"), table));
    int listed = 0;
    for (const ExchangeEntry& exchange : ExchangeEntries()) {
        const size_t row = table.find(Format("Service|%s|", exchange.name));
        if (row == std::string::npos) continue;
        ++listed;
        EXPECT_EQ(ParseInt(Split(table.substr(row), '|').at(3)), exchange.number) << exchange.name;
    }
    EXPECT_EQ(listed, 10);
}

TEST(Exchanges, ServiceTexts) {
    std::string flags = AllServicesText();
    std::ranges::replace(flags, '1', '0');
    flags[1] = flags[9] = '1'; // the services 2 and 9
    EXPECT_TRUE(CheckServiceFlagsText(flags));
    EXPECT_FALSE(CheckServiceFlagsText(flags.substr(1)));
    EXPECT_FALSE(CheckServiceFlagsText(std::string(89, '0')));
    EXPECT_TRUE(HasExchangeEntitlement('T', flags, ""));
    EXPECT_TRUE(HasExchangeEntitlement('X', flags, ""));
    EXPECT_FALSE(HasExchangeEntitlement('N', flags, AllServicesText()));
    flags[59 + 59 / 8] = '1'; // the composite of N
    EXPECT_TRUE(HasExchangeEntitlement('N', flags, ""));
    EXPECT_EQ(GetNewsCategoryMask("ALL_STOCKOPTION"), "@B@@@@@@@@@@@@");
}
