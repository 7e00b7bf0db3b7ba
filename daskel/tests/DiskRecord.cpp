#include "daskel/tests/DeliveryRig.h"

#include "daskel/records/Headline.h"
#include "daskel/records/QuoteRecord.h"
#include "daskel/tasks/DiskRecord.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Text.h"

#include <gmock/gmock.h>

#include <csignal>
#include <sys/resource.h>

namespace {

struct DiskTasks : testing::Test, DeliveryRig {
    DiskTasks() { options.keepSymbols = 1; }

    void Finish() {
        while (!tasks.IsEmpty()) tasks.RunSlice();
    }
    void Run(std::initializer_list<DiskTask> list) {
        for (const DiskTask task : list) tasks.QueueTask(task);
        Finish();
    }
    void Save() { Run({DiskTask::SaveSymbols, DiskTask::SaveDatabase}); }
    void Restart() {
        Run({DiskTask::EraseDatabase, DiskTask::RemoveSymbols});
        ASSERT_EQ(db.TotalCount() + vesk.CountUserSymbols(false), 0);
        tasks.QueueStartTasks();
        Finish();
    }

    void Hold(const std::string& symbol, const FeedRecord& record) {
        vesk.SubscribeSymbol(symbol, 0);
        record.Load();
    }
    void HoldStocks(int from, int to) {
        for (int i = from; i < to; ++i) Hold(Format("S%dA", 1000 + i), StockTrade(Format("S%dA", 1000 + i), 1));
    }
    std::string Content(const char* name) const {
        std::string content;
        EXPECT_TRUE(ReadWholeFile(options.DataFolder() + name, content));
        return content;
    }

    TaskHost taskHost;
    const TaskGround ground{db, vesk, taskHost};
    DiskTaskQueue tasks{ground};
};

// No file of this process can grow beyond a size while it lives.
class FullDisk {
public:
    explicit FullDisk(rlim_t size) {
        getrlimit(RLIMIT_FSIZE, &m_before);
        const rlimit limit{size, m_before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
    }
    ~FullDisk() {
        setrlimit(RLIMIT_FSIZE, &m_before);
        signal(SIGXFSZ, m_handler);
    }

private:
    rlimit m_before{};
    const sighandler_t m_handler = signal(SIGXFSZ, SIG_IGN);
};

} // namespace

TEST_F(DiskTasks, SymbolsAndRecordsOfAllSavedKindsComeBack) {
    const struct {
        char letter;
        const char* symbol;
        fields::Id price;
    } kinds[] = {{'B', "IBM", fields::Last},    {'H', "GC Z8", fields::Last},          {'I', "GC Z8C1200", fields::Last},
                 {'A', "$INDU", fields::Last},  {'K', "SAMPX", fields::NetAssetValue}, {'L', "CASXX", fields::SevenDayYield},
                 {'G', "IBM AT", fields::Last}, {'G', "IBM AS", fields::Last},         {'U', "$NG1", fields::Last}};
    for (const auto& kind : kinds) Hold(kind.symbol, FeedRecord(kind.letter, kind.symbol).Price(kind.price, 1225));
    vesk.SubscribeSymbol("ALL_SPREAD", 0);
    Hold("GC Z8:GC G9", FeedRecord('Y', "GC Z8:GC G9").Price(fields::Last, 1)); // has no saved form, and must not end the save
    vesk.Subscribe("IBM *(STRIKE>:100,VOL>5)", {.firstOption = -1}, true);
    vesk.SetGear(3);
    Save();
    vesk.SetGear(1);
    Restart();

    for (const auto& kind : kinds) {
        ASSERT_TRUE(db.FindQuote(kind.symbol)) << kind.symbol;
        EXPECT_EQ(db.FindQuote(kind.symbol)->Number(kind.price), 12.25) << kind.symbol;
    }
    EXPECT_EQ(vesk.FindEntry("IBM *(STRIKE>:100,VOL>5)")->firstOption, -1);
    EXPECT_EQ(vesk.GetGear(), 3);
    Tick();
    EXPECT_THAT(toFeed, testing::Contains("+IBM"));
}

TEST_F(DiskTasks, ASaveMissesNothingWhileRecordsComeAndGo) {
    HoldStocks(100, 600);
    tasks.QueueTask(DiskTask::SaveDatabase);
    tasks.RunSlice();
    for (int i = 100; i < 150; ++i) db.RemoveRecord(Format("S%dA", 1000 + i), kStock);
    HoldStocks(0, 20);
    Run({DiskTask::SaveSymbols});
    Restart();
    EXPECT_EQ(db.Count(kStock), 500);
}

TEST_F(DiskTasks, AStoppedSaveIsKeptOnlyWhenThereIsNoOlderFile) {
    HoldStocks(0, 500);
    Run({DiskTask::SaveSymbols});
    for (const int slices : {1, 2}) {
        tasks.QueueTask(DiskTask::SaveDatabase);
        for (int i = 0; i < slices; ++i) tasks.RunSlice();
        tasks.StopAll();
        Finish();
        Restart();
        EXPECT_EQ(db.Count(kStock), 200);
        HoldStocks(0, 500);
    }
}

TEST_F(DiskTasks, AFullDiskLeavesTheOldFilesAndIsTold) {
    HoldStocks(0, 3);
    Save();
    const std::string symbols = Content("DASKEL.SYM"), records = Content("DASKEL.FDB");
    HoldStocks(3, 500);
    {
        const FullDisk full(2000);
        Save();
    }
    EXPECT_EQ(Content("DASKEL.SYM"), symbols);
    EXPECT_EQ(Content("DASKEL.FDB"), records);
    EXPECT_TRUE(HasLogged("DASKEL.SYM could not be saved"));
    EXPECT_TRUE(HasLogged("DASKEL.FDB could not be saved"));
    EXPECT_THAT(FindFiles(options.DataFolder() + ".*"), testing::IsEmpty());
}

TEST_F(DiskTasks, WhatAKilledSaveLeftGoesAtTheNextStart) {
    const std::string leftover = options.DataFolder() + ".DASKEL.FDB~7ffffff0-1";
    CFile file;
    ASSERT_TRUE(file.Open(leftover, CFile::modeCreate | CFile::modeWrite));
    file.Close();
    tasks.QueueStartTasks();
    EXPECT_FALSE(FileExists(leftover));
    EXPECT_FALSE(FileExists(options.DataFolder() + "DASKEL.FDB"));
}

TEST_F(DiskTasks, DamagedFilesLoadAsFarAsTheyAreGoodAndSaySo) {
    HoldStocks(0, 10);
    Save();
    std::string symbols = Content("DASKEL.SYM");
    const std::string records = Content("DASKEL.FDB");
    symbols.insert(symbols.find("S1001A"), "no numbers\r\n");
    ASSERT_TRUE(WriteWholeFile(options.DataFolder() + "DASKEL.SYM", symbols + "CUT,0,0,0"));
    ASSERT_TRUE(WriteWholeFile(options.DataFolder() + "DASKEL.FDB", records.substr(0, records.size() - 5)));
    Restart();
    EXPECT_EQ(vesk.CountUserSymbols(false), 10);
    EXPECT_EQ(db.Count(kStock), 9);
    EXPECT_TRUE(HasLogged("DASKEL.SYM is damaged. Lines passed over: 2."));
    EXPECT_TRUE(HasLogged("DASKEL.FDB is damaged. Records loaded: 9."));

    ASSERT_TRUE(WriteWholeFile(options.DataFolder() + "DASKEL.SYM", "Kvr Symbol List: \r\nIBM,0,0,0\r\n"));
    EXPECT_EQ(CDiskRecord(ground, DiskTask::LoadSymbols, 200, 0, "").DoFunction(), CDiskRecord::BadHead);
}

TEST_F(DiskTasks, ANewDayDropsWhatIsStaleOrUnwanted) {
    const auto updated = [](const char* symbol, int daysAgo) {
        return FeedRecord('B', symbol, FeedRecord::kImage, Now() - daysAgo * kSecondsPerDay).Price(fields::Last, 1);
    };
    Hold("OLD", updated("OLD", 11));
    Hold("KEPT", updated("KEPT", 10));
    Hold("GONE", updated("GONE", 0));
    Hold("REG=N", updated("REG=N", 0));
    vesk.Unsubscribe("GONE");
    db.FindRecord("OLD", kStock)->issue.SetUpdateTime(Now() - 11 * kSecondsPerDay);
    db.FindRecord("KEPT", kStock)->issue.SetUpdateTime(Now() - 10 * kSecondsPerDay);
    Run({DiskTask::NewDay});
    EXPECT_FALSE(db.FindQuote("OLD"));
    EXPECT_FALSE(db.FindQuote("GONE"));
    EXPECT_TRUE(db.FindQuote("KEPT"));
    EXPECT_TRUE(db.FindQuote("REG=N"));
}

TEST_F(DiskTasks, APurgeGoesStrikeByStrike) {
    Hold("IBM *", OptionImage("IBM AS", 95));
    OptionImage("IBM AT", 100).Load();
    OptionImage("IBM BS", 95).Load();
    vesk.SubscribeSymbol("IBM *(STRIKE>:100)", 0);
    vesk.Unsubscribe("IBM *");
    Run({DiskTask::PurgeStockOptions});
    EXPECT_TRUE(db.FindQuote("IBM AT"));
    EXPECT_EQ(db.Count(kStockOption), 1);
    EXPECT_EQ(db.Index(kStockOption).GetCount(), 1u);
}
