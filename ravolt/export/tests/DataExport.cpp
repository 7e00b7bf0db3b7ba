// Exports through their dialogs, on a running market.
#include "ravolt/export/DataExport.h"

#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/WinApp.h"
#include "platform/ui/tests/FileDialogAnswer.h"
#include "ravolt/export/ImageExport.h"
#include "ravolt/export/LoadingDialog.h"
#include "ravolt/export/RecordTable.h"
#include "ravolt/tests/LiveFrame.h"

#include <QLineEdit>
#include <gmock/gmock.h>

using namespace testing;

TEST(Export, ProposesNamesThatFilesMayHave) {
    EXPECT_EQ(ProposedExportName("NYSE:XYZ,5:255", false), "NYSE-XYZ-5");
    EXPECT_EQ(ProposedExportName("NYSE:XYZ,0,&FilterTrade=1", true), "NYSE-XYZ-TS");
    EXPECT_EQ(ProposedImageName("Ravolt - [NYSE:XYZ,5 <a/b>]"), "NYSE_XYZ_5 _a_b_");
    EXPECT_EQ(ProposedImageName("a]b[c"), "a]b[c");
}

TEST(Export, LoadsInChunksAndWritesWhatWasAskedFor) {
    CWinApp app{"test"};
    LiveFrame live;
    ASSERT_TRUE(live.WaitUntilReady());
    const auto lines = [&](const char* expression, bool ticks, ExportOptions options, ETime until = {}) {
        options.closeWhenDone = 1;
        options.checkMs = 20;
        CDlgExportDataTRecContinuation loading(expression, ticks, options, live.frame, until);
        loading.m_write = [&] {
            constexpr UINT kLog = 1000;
            EXPECT_THAT(loading.GetDlgItemText(kLog), Not(HasSubstr("Done"))) << "no file is there yet";
            return true;
        };
        if (loading.DoModal() != IDOK) return std::vector<std::string>();
        std::string text = WriteRecordTable(loading.Loaded(), ticks, options).Text();
        std::erase(text, '\r');
        return Split(text, '\n', false);
    };

    const auto minutes = lines("ORCL,5", false, {.format = 1, .totalBars = 1200, .chunkBars = 500});
    ASSERT_THAT(minutes, SizeIs(1200));
    EXPECT_THAT(minutes.back(), MatchesRegex("03/07/2012,1[01]:[05][05](,[0-9]+(\\.[0-9]{1,2})?){4},[0-9]+"));
    EXPECT_THAT(minutes, Contains(StartsWith("03/06/2012,09:30,")));

    // Hardly anybody trades at night, and a minute without a trade is no bar.
    const auto nights = lines("ORCL,1:255", false, {.format = 1, .totalBars = 1500, .chunkBars = 500});
    EXPECT_THAT(nights, SizeIs(1500));
    const auto all = lines("ORCL,M", false, {.format = 1, .totalBars = 3000, .chunkBars = 3000}); // more than there are
    EXPECT_THAT(all.size(), AllOf(Gt(12u), Lt(3000u)));

    const auto days = lines("ORCL,D", false, {.format = 2, .totalBars = 4, .fourDigitYears = 0, .newestFirst = 1});
    EXPECT_THAT(days, ElementsAre(StartsWith("03/07/12\t"), StartsWith("03/06/12\t"), StartsWith("03/05/12\t"), StartsWith("03/02/12\t")));
    EXPECT_EQ(Split(days.at(1), '\t').at(1), Split(*std::ranges::find_if(minutes, Matches(StartsWith("03/06/2012,09:30,"))), ',').at(2))
        << "a day opens with its first bar";

    const auto evenings = lines("EUR A0-FX,D", false, {.format = 1, .totalBars = 4}); // each opens on the day before
    EXPECT_THAT(evenings, ElementsAre(StartsWith("03/02/"), StartsWith("03/05/"), StartsWith("03/06/"), StartsWith("03/07/")));

    const auto ticks = lines("ORCL,0", true, {.format = 1, .totalBars = 50});
    EXPECT_THAT(ticks, AllOf(SizeIs(50), Each(MatchesRegex("03/07/2012,1[01]:[0-9]{2}:[0-9]{2},[0-9.]+,[0-9]+,[^,]+,[^,]*"))));

    const auto at = [](int day, int hours, int minutes) {
        ETime time;
        time.SetYMD(2012, 3, day);
        time.SetHMS(hours, minutes, 0);
        return time;
    };
    EXPECT_THAT(lines("ORCL,5", false, {.format = 1, .totalBars = 5}, at(6, 10, 0)),
                AllOf(SizeIs(5), Contains(StartsWith("03/06/2012,09:40,")), Contains(StartsWith("03/06/2012,10:00,"))))
        << "of a window that is scrolled back";
    EXPECT_THAT(lines("ORCL,0,&FilterTrade=1", true, {.format = 1, .totalBars = 10}, at(7, 10, 30)),
                AllOf(SizeIs(10), Each(AllOf(MatchesRegex("03/07/2012,10:(29:..|30:00),.*"), HasSubstr(",Trade,")))));

    CDlgExportDataTRecContinuation unknown("ZZNONE,5", false, {}, live.frame);
    EXPECT_EQ(unknown.DoModal(), CDlgExportDataTRecContinuation::kUnknownSymbol);
    EXPECT_TRUE(live.Close());
}

TEST(Export, WritesNoFileWithoutPrices) {
    CWinApp app{"test"};
    LiveFrame live;
    ASSERT_TRUE(live.WaitUntilReady());
    const char* const expression = "CL F32,5"; // a contract that isn't traded for many years
    const std::string path = TempFolder() + "empty.prn";
    TRecordSet* set = nullptr;
    ASSERT_TRUE(PumpFor(20000, [&] { return (set = pArkwellClient->CreateTRecordSet(expression)) != nullptr; })); // once it is looked up
    set->Init(100, 0);
    ASSERT_TRUE(set->IsRequestPending());
    WhenFileDialogOpens([&](QFileDialog& dialog) {
        dialog.findChild<QLineEdit*>(QStringLiteral("fileNameEdit"))->setText(QString::fromStdString(NativePath(path)));
        static_cast<QDialog&>(dialog).accept();
    });
    ExportRecordSet(expression, false, {.set = set});
    EXPECT_THAT(live.boxes, ElementsAre("There is nothing to export."));
    EXPECT_FALSE(FileExists(path));

    ASSERT_TRUE(PumpFor(20000, [&] { return !set->IsRequestPending(); }));
    for (const TRecordSet* shown : {static_cast<const TRecordSet*>(set), static_cast<const TRecordSet*>(nullptr)})
        ExportRecordSet(expression, false, {.set = shown}); // without a file dialog, which would stay open
    EXPECT_THAT(live.boxes, AllOf(SizeIs(3), Each("There is nothing to export.")));
    ArkwellClient::DeleteTRecordSet(set);
    EXPECT_TRUE(live.Close());
}

TEST(Export, ImportAsksForAFileThatExistsAndSharesWhatIsRemembered) {
    CWinApp app{"test"};
    const auto ask = [](ExportKind kind, const std::string& typed, ExportOptions& options) {
        std::string path = "quotes";
        WhenFileDialogOpens([=](QFileDialog& dialog) {
            if (!typed.empty()) {
                dialog.selectNameFilter(dialog.nameFilters()[1]);
                Q_EMIT dialog.filterSelected(dialog.selectedNameFilter());
                dialog.findChild<QLineEdit*>(QStringLiteral("fileNameEdit"))->setText(QString::fromStdString(NativePath(typed)));
            }
            EXPECT_EQ(dialog.fileMode() == QFileDialog::ExistingFile, kind == ExportKind::Import);
            static_cast<QDialog&>(dialog).accept();
        });
        return AskExportFile(nullptr, kind, path, options) ? path : "";
    };
    ExportOptions options;
    ASSERT_TRUE(WriteWholeFile(TempFolder() + "bars.csv", ""));
    EXPECT_EQ(ask(ExportKind::Import, TempFolder() + "bars.csv", options), TempFolder() + "bars.csv");
    EXPECT_EQ(ask(ExportKind::Quotes, "", options), TempFolder() + "quotes.csv");
    EXPECT_EQ(options.Separator(), ',');
    EXPECT_EQ(ask(ExportKind::Quotes, TempFolder() + "typed.txt", options), TempFolder() + "typed.txt");
    EXPECT_EQ(options.Separator(), '\t') << "as the typed extension says, whatever type is chosen";
}
