// A sheet while the service is away: its rows wait for their quotes, and everything else works.
#include "ECommon/StreamData.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "platform/ui/dialogs/MessageBoxes.h"
#include "platform/ui/include/Clipboard.h"
#include "platform/ui/include/Edit.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/Profile.h"
#include "ravolt/base/StreamBlock.h"
#include "ravolt/base/SymbolListFile.h"
#include "ravolt/sheet/SheetDialogs.h"
#include "ravolt/sheet/tests/SheetSupport.h"
#include "ravolt/tests/ScriptedQuotes.h"
#include "ravolt/tests/TestGrid.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::StartsWith;

namespace {

struct Sheet : testing::Test {
    Sheet() {
        SetMessageBoxHook([this](const std::string& text, UINT kind, int& answer) {
            EXPECT_TRUE(kind & MB_DEFBUTTON2 || !text.starts_with("Delete ")) << "an Enter too many loses it";
            boxes.push_back(text);
            answer = reply;
            return true;
        });
        ShowFields(*sheet, {Snap::Symbol, Field::Comment, Field::Comment3, Field::Shares});
    }
    ~Sheet() override { SetMessageBoxHook({}); }

    void Command(UINT id) { sheet->SendMessage(WM_COMMAND, id); }
    std::string Write(const std::string& name, const std::string& bytes) {
        EXPECT_TRUE(WriteWholeFile(TempFolder() + name, bytes));
        return TempFolder() + name;
    }
    std::string Bytes(const std::function<void(StreamData&)>& write) {
        std::string bytes;
        SaveStream(TempFolder() + "stream", "The stream", write);
        EXPECT_TRUE(ReadWholeFile(TempFolder() + "stream", bytes));
        return bytes;
    }
    std::string Saved(const EQuoteView& view) {
        return Bytes([&](StreamData& stream) { view.SaveState(stream); });
    }
    void Personalize() {
        Load(*sheet, {"#Banks", "C,first,,third", "", "Subtotal", "IBM", "Total"});
        sheet->Rows().At(1)->SetPosition({.shares = -12.5, .basis = 12.34, .stop = 13, .commission = 9.95});
        sheet->Rows().At(4)->m_colors.back = RGB(1, 2, 3);
        SheetLayout layout = sheet->GetLayout();
        layout.font.lfHeight = -17;
        layout.columns[1].width = 211;
        layout.grid = false;
        layout.colors.low = layout.colors.totalEmpty = layout.colors.selectedBack = RGB(4, 5, 6);
        layout.colors.highlightMode = HighlightMode::Text;
        layout.colors.alternateEvery = 3;
        layout.switches = {.leadingZeros = false, .abbreviations = true, .sortLocked = true, .decimals = 3};
        layout.switches.formats[Field::Shares].ranges[1] = {1, -20, 0, RGB(7, 8, 9), kNoColor};
        sheet->SetLayout(layout);
        sheet->SetOrder({true, false, Snap::Symbol});
        sheet->ScrollTo(2);
        sheet->ScrollToColumn(1);
    }

    ShownView<EQuoteView> other{{600, 100}}, sheet{{600, 100}};
    std::vector<std::string> boxes;
    int reply = IDYES;
};

} // namespace

TEST_F(Sheet, TypedTextsBecomeSymbolsDividersAndOneTotal) {
    for (const char* text : {"ibm ", "#Oil", "xom", "SUBtotal", "total", "Total"}) Type(*sheet, text);
    EXPECT_THAT(Labels(*sheet), ElementsAre("IBM", "#Oil", "XOM", "Subtotal", "Total"));

    sheet->SetCurrentRow(1, false);
    Type(*sheet, "#above");
    EXPECT_EQ(sheet->CursorLine(), 1) << "the next Delete means it";
    for (int line = 0; line < 6; ++line) { // for the expression bar
        sheet->SetCurrentRow(line, false);
        Type(*sheet, "ge");
    }
    EXPECT_THAT(Labels(*sheet), ElementsAre("IBM", "#above", "#Oil", "XOM", "Subtotal", "Total"));
}

TEST_F(Sheet, TypingFarBelowLeavesAGapUnlessTheRowsAreSorted) {
    for (const bool sorted : {false, true}) {
        Load(*sheet, {"IBM"});
        sheet->SetOrder({.sorted = sorted, .ascending = true, .field = Snap::Symbol});
        sheet->SetCurrentRow(5, false);
        Type(*sheet, "xom");
        EXPECT_EQ(sheet->LineCount(), sorted ? 2 : 6);
        EXPECT_EQ(sheet->CursorLine(), sheet->LineCount()) << "where the next one is typed";
    }
}

TEST_F(Sheet, TypingIsForTheChartsOnceHeHasScrolledTheFreeLineOutOfSight) {
    Load(*sheet, std::vector<std::string>(20, "IBM"));
    const auto addsRow = [&] {
        sheet->SendMessage(WM_CHAR, 'g');
        const bool adds = sheet->IsEditing();
        if (adds) sheet->SendMessage(WM_KEYDOWN, VK_ESCAPE);
        return adds;
    };
    sheet->SetCurrentRow(20, false);
    EXPECT_TRUE(addsRow());
    sheet->SendMessage(WM_VSCROLL, SB_TOP);
    EXPECT_FALSE(addsRow());
    for (int line = 0; line < 20; ++line) sheet->SendMessage(WM_VSCROLL, SB_LINEDOWN);
    EXPECT_TRUE(addsRow());

    CEdit box;
    ASSERT_TRUE(box.Create(WS_CHILD, {0, 0, 100, 20}, &*sheet, 1));
    box.SetWindowText("abc, ge");
    box.SetSel(0, -1);
    box.Copy();
    sheet->SetOrder({.sorted = true, .ascending = true, .field = Snap::Symbol});
    sheet->SendMessage(WM_CHAR, 'V' & 0x1F);
    EXPECT_LT(sheet->TopLine(), 2) << "the sheet shows him where they have gone";
    EXPECT_TRUE(addsRow()) << "and he goes on adding";
}

TEST_F(Sheet, PastedListFillsALineForEachSymbol) {
    Load(*sheet, {"A", "", "Z"});
    sheet->SetCurrentRow(1, false);
    Type(*sheet, "ibm\r\nmsft\n#Oil\n");
    EXPECT_THAT(Labels(*sheet), ElementsAre("A", "IBM", "MSFT", "#Oil", "Z"));
    EXPECT_EQ(sheet->CursorLine(), 3);

    sheet->SetCurrentRow(1, false);
    sheet->SendMessage(WM_KEYDOWN, VK_INSERT);
    Type(*sheet, "ge");
    EXPECT_EQ(Labels(*sheet)[size_t(sheet->CursorLine())], "GE") << "its position comes next, and not that of the stock below";
    Command(ID_EDIT_SYMBOL);
    sheet->SetDlgItemText(500, "");
    sheet->SendMessage(WM_KEYDOWN, VK_RETURN);
    sheet->SendMessage(WM_KEYDOWN, VK_DELETE); // the emptied line

    std::string longList;
    for (int i = 0; i < 3000; ++i) longList += "WXYZ\n";
    sheet->SetCurrentRow(5, false);
    Type(*sheet, longList);
    EXPECT_EQ(Labels(*sheet).size(), 3005u);
    EXPECT_EQ(Labels(*sheet).back(), "WXYZ");
}

TEST_F(Sheet, APastedListLeavesTheFrameOnItsRow) {
    CEdit box;
    ASSERT_TRUE(box.Create(WS_CHILD, {0, 0, 100, 20}, &*sheet, 1));
    box.SetWindowText("ibm, msft, xom");
    box.SetSel(0, -1);
    box.Copy();
    for (const bool sorted : {false, true}) {
        Load(*sheet, {"ABC", "GE", "ORCL", "PEP", "WMT"});
        sheet->SetOrder({.sorted = sorted, .ascending = true, .field = Snap::Symbol});
        sheet->SetCurrentRow(1, false);
        sheet->SendMessage(WM_CHAR, 'V' & 0x1F);
        ASSERT_EQ(Labels(*sheet).size(), 8u);
        EXPECT_EQ(Labels(*sheet)[size_t(sheet->CursorLine())], "GE");
        const std::vector<std::string> labels = Labels(*sheet);
        const auto last = std::ranges::find(labels, "XOM") - labels.begin() - sheet->TopLine();
        EXPECT_TRUE(last >= 0 && last < sheet->VisibleLines()) << "out of sight: " << last;
        sheet->SetCurrentRow(8, false);
        sheet->SendMessage(WM_CHAR, 'V' & 0x1F);
        EXPECT_EQ(sheet->CursorLine(), 11) << "an empty line again, where the next Delete takes nothing";
    }
    sheet->SetOrder({});
    Load(*sheet, {"ABC", "", "GE"});
    sheet->SetCurrentRow(1, false);
    sheet->SendMessage(WM_CHAR, 'V' & 0x1F);
    EXPECT_THAT(Labels(*sheet), ElementsAre("ABC", "IBM", "MSFT", "XOM", "", "GE"));
    EXPECT_EQ(sheet->CursorLine(), 4);
}

TEST_F(Sheet, ATextIsPastedIntoTheClickedCommentAndAListBetweenTheRows) {
    const struct {
        FieldId clicked;
        const char* copied;
        std::vector<std::string> labels;
        const char* comment;
        size_t questions;
    } kCases[] = {
        {Field::Comment3, "above 110, half", {"ABC", "GE"}, "above 110, half", 0},
        {Field::Comment3, "wait", {"ABC", "GE"}, "above 110, half", 1},
        {Field::Comment3, "sell half at 26\nask Tom", {"ABC", "GE"}, "above 110, half", 1},
        {Snap::Symbol, "wait", {"ABC", "WAIT", "GE"}, "above 110, half", 0},
        {Field::Comment3, "ibm\nmsft\n", {"ABC", "WAIT", "IBM", "MSFT", "GE"}, "above 110, half", 0},
        {Field::Comment, "SN\tGE is raised to buy\t9:05 AM\tGE\n", {"ABC", "WAIT", "IBM", "MSFT", "GE"}, "above 110, half", 0},
        {Field::Comment,
         "SN\tGE is raised to buy\t9:05 AM\tGE\nMW\tOil falls in quiet trading\t9:06 AM\tXYZ\n",
         {"ABC", "WAIT", "IBM", "MSFT", "GE"},
         "above 110, half",
         1},
    };
    Load(*sheet, {"ABC", "GE"});
    CEdit box;
    ASSERT_TRUE(box.Create(WS_CHILD | ES_MULTILINE, {0, 0, 100, 20}, &*sheet, 1));
    reply = IDNO;
    for (const auto& [clicked, copied, labels, comment, questions] : kCases) {
        box.SetWindowText(copied);
        box.SetSel(0, -1);
        box.Copy();
        boxes.clear();
        const int last = sheet->LineCount() - 1;
        drive::Mouse(*sheet, "click", sheet->CellRect(last, sheet->Columns().Find(clicked)).CenterPoint());
        sheet->SendMessage(WM_CHAR, 'V' & 0x1F);
        EXPECT_EQ(Labels(*sheet), labels) << copied;
        EXPECT_EQ(Shown(*sheet, sheet->LineCount() - 1, Field::Comment3), comment) << copied;
        EXPECT_EQ(boxes.size(), questions) << copied;
    }
    EXPECT_EQ(Shown(*sheet, sheet->LineCount() - 1, Field::Comment), "SN GE is raised to buy 9:05 AM GE");
}

TEST(PastedSymbols, ComeOutOfListsAndTables) {
    const struct {
        std::vector<std::string> lines, symbols, leftOut;
    } kCases[] = {
        {{"AAPL, ORCL, INTC"}, {"AAPL", "ORCL", "INTC"}, {}},
        {{"aapl;orcl,", "NYSE:F"}, {"aapl", "orcl", "NYSE:F"}, {}},
        {{"IBM", "", "#Oil, gas", "XYZ AH"}, {"IBM", "", "#Oil, gas", "XYZ AH"}, {}},
        {{"IBM\tINTERNATIONAL\t100", "F\tFORD\t200"}, {"IBM", "F"}, {"INTERNATIONAL", "100", "FORD", "200"}},
        {{"XYZ       40.11  965.20K  ", "IBM Corp  106.66  1.1M"}, {"XYZ"}, {"40.11", "965.20K", "IBM Corp", "106.66", "1.1M"}},
        {{"1,\"Ford, Inc.\",F,NYSE", "2,Apple Inc.,AAPL,NYSE"}, {"F", "AAPL"}, {"1", "Ford, Inc.", "NYSE", "2", "Apple Inc.", "NYSE"}},
        {{"Name\tSymbol", "IBM\tBIGBLU"}, {"BIGBLU"}, {"Name", "Symbol", "IBM"}},
        {{"(IBM,XYZ), %ES;5e"}, {"(IBM,XYZ)", "%ES;5e"}, {}},
        {{"100, 200"}, {}, {"100", "200"}},
        {{"msft,d"}, {"msft"}, {"d"}},
        {{"ES 1!,Weekly"}, {"ES 1!"}, {"Weekly"}},
        {{"F, T"}, {"F", "T"}, {}},
        {{"F,T,D"}, {"F", "T", "D"}, {}},
        {{"KO,MO"}, {"KO", "MO"}, {}},
        {{"37.85"}, {}, {"37.85"}},
        {{"XYZ - IBM", "6758", "ibm * 2", "RSI(IBM,14)", "ES H2:M2"}, {"6758", "ES H2:M2"}, {"XYZ - IBM", "ibm * 2", "RSI(IBM,14)"}},
        {{"IBM MSFT XYZ", "EUR A0-FX", "#old ones too"}, {"IBM", "MSFT", "XYZ", "EUR A0-FX", "#old ones too"}, {}},
        {{"AAPL MSFT", "ibm f", "IBM KO", "ES H7"}, {"AAPL", "MSFT", "ibm", "f", "IBM KO", "ES H7"}, {}},
        {{"AAPL 100", "MSFT 200 44.06"}, {"AAPL", "MSFT"}, {"100", "200", "44.06"}},
        {{"SAP-FSE\tSAP\t57,73", "VOD-LSE\tVODAFONE\t51,75"}, {"SAP-FSE", "VOD-LSE"}, {"SAP", "57", "73", "VODAFONE", "51", "75"}},
        {{"SN\tOil, gas rise in quiet trading\t9:05 AM\tXYZ GE", "MW\tGE is raised to buy\t03 Mar 2005 9:05 AM\tGE"}, {"XYZ", "GE"}, {}},
        {{"SN\tBonds rise before a holiday\t16:05"}, {}, {"SN\tBonds rise before a holiday\t16:05"}},
        {{"IBM\tsell half at 110"}, {"IBM"}, {"sell half at 110"}},
        {{"BNY\tThe Bank of the City of York\t16:05\t40.11"}, {"BNY"}, {"The Bank of the City of York", "16:05", "40.11"}},
        {{"BUY\tIBM\t200\t106.50", "SELL\tS\t100\t45.20"}, {"IBM", "S"}, {"BUY", "200", "106.50", "SELL", "100", "45.20"}},
        {{"B 200 IBM 106.50", "S 100 MSFT 45.20"}, {"IBM", "MSFT"}, {"B", "200", "106.50", "S", "100", "45.20"}},
        {{"Buy,IBM", "Sell,MSFT"}, {"IBM", "MSFT"}, {"Buy", "Sell"}},
        {{"B", "S"}, {"B", "S"}, {}},
        {{"S, T"}, {"S", "T"}, {}},
        {{"S\tSPRINT\t20.10"}, {"S"}, {"SPRINT", "20.10"}},
        {{"Tech: AAPL, MSFT", "Oil: XOM, CVX, SLB"}, {"AAPL", "MSFT", "XOM", "CVX", "SLB"}, {"Tech:", "Oil:"}},
        {{"Tech:AAPL,MSFT; Oil: XOM, CVX"}, {"AAPL", "MSFT", "XOM", "CVX"}, {"Tech:", "Oil:"}},
        {{"TECH: AAPL MSFT", "IBM: computers", "ES H2:M2"}, {"AAPL", "MSFT", "IBM", "ES H2:M2"}, {"TECH:", "computers"}},
        {{"My list 11/18", "AAPL, MSFT, GE", "#Banks", "JPM, C", "updated today"},
         {"AAPL", "MSFT", "GE", "#Banks", "JPM", "C"},
         {"My list 11/18", "updated today"}},
        {{"AAPL\t200", "MSFT\t1,300", "INTC 50", "GE 1,500.50 @ 20.10"},
         {"AAPL", "MSFT", "INTC", "GE"},
         {"50", "1,500.50", "@ 20.10", "200", "1,300"}},
        {{"AAPL,200", "MSFT,300", "INTC 50"}, {"AAPL", "MSFT", "INTC"}, {"50", "200", "300"}},
        {{"Apple\tAAPL\t200", "INTC 50"}, {"AAPL", "INTC"}, {"50", "Apple", "200"}},
        {{"AAPL 200", "MSFT 1,000", "GE 20 shares", "INTC -50"}, {"AAPL", "MSFT", "GE", "INTC"}, {"200", "1,000", "20", "shares", "-50"}},
        {{"AAPL 1,000, MSFT 300,", "1,500 GE"}, {"AAPL", "MSFT", "GE"}, {"1,000", "300", "1,500"}},
        {{"AAPL, MSFT", "INTC 50", "KO, PEP"}, {"AAPL", "MSFT", "INTC", "KO", "PEP"}, {"50"}},
        {{"AAPL: 1,000", "MSFT: 300"}, {"AAPL", "MSFT"}, {"1,000", "300"}},
        {{"F 500\tFord", "GM 1,000\tGeneral Motors"}, {"F", "GM"}, {"500", "1,000", "Ford", "General Motors"}},
        {{"S&P 500\tUnited States\tSPX", "DAX 30\tGermany\tDAX"}, {"SPX", "DAX"}, {"S&P 500", "United States", "DAX 30", "Germany"}},
        {{"1,700,XYZ", "2,388,IBM"}, {"XYZ", "IBM"}, {"1", "700", "2", "388"}},
        {{"700,388"}, {}, {"700,388"}},
        {{"Symbol", "AAPL", "MSFT"}, {"AAPL", "MSFT"}, {}},
        {{"AAPL - earnings Thursday", "MSFT (hold)", "GE \x97 out", "XYZ - IBM"},
         {"AAPL", "MSFT", "GE"},
         {"- earnings Thursday", "(hold)", "\x97 out", "XYZ - IBM"}},
        {{"1. AAPL", "2) MSFT 300", "- GE, F", "* KO"}, {"AAPL", "MSFT", "GE", "F", "KO"}, {"300"}},
        {{"My positions:", "AAPL 1,000", "", "OIL:", "XOM"}, {"#My positions:", "AAPL", "", "#OIL:", "XOM"}, {"1,000"}},
    };
    for (const auto& [lines, symbols, leftOut] : kCases) {
        const PastedSymbols pasted = ReadPastedSymbols(lines);
        EXPECT_EQ(pasted.lines, symbols) << lines[0];
        EXPECT_EQ(pasted.leftOut, leftOut) << lines[0];
    }
}

TEST_F(Sheet, AFormulaOrARemarkKeepsTheRow) {
    Load(*sheet, {"IBM"});
    for (const char* text : {"XYZ - IBM", "buy more", "new idea", "hold 100", "Sell half", "good company", "Q4 beat", "buy it",
                             "buy more, soon", "good idea, perhaps"}) {
        sheet->SetCurrentRow(0, false);
        Command(ID_EDIT_SYMBOL);
        ASSERT_TRUE(sheet->IsEditing());
        Type(*sheet, text);
        EXPECT_THAT(Labels(*sheet), ElementsAre("IBM")) << text;
    }
    for (const char* symbol : {"ES H7", "EUR A0-FX", "IBM AT"}) {
        sheet->SetCurrentRow(0, false);
        Command(ID_EDIT_SYMBOL);
        Type(*sheet, symbol);
        EXPECT_THAT(Labels(*sheet), ElementsAre(symbol));
    }
    sheet->SetCurrentRow(0, false);
    Command(ID_EDIT_SYMBOL);
    Type(*sheet, "\nIBM BT\n\n"); // as copied from a mail
    EXPECT_THAT(Labels(*sheet), ElementsAre("IBM BT"));
}

TEST_F(Sheet, ConfirmingAnUnchangedSymbolKeepsItsRow) {
    Load(*sheet, {"IBM,mine"});
    Command(ID_EDIT_SYMBOL);
    ASSERT_TRUE(sheet->IsEditing());
    sheet->SendMessage(WM_KEYDOWN, VK_RETURN);
    EXPECT_EQ(Shown(*sheet, 0, Field::Comment), "mine");
}

TEST_F(Sheet, RowCommandsKeepOneTotal) {
    Load(*sheet, {"A", "B", "C"});
    sheet->SetCurrentRow(1, false);
    for (const UINT id : {ID_INSERT_TOTAL, ID_INSERT_TOTAL, ID_INSERT_DIVIDER}) Command(id);
    EXPECT_THAT(Labels(*sheet), ElementsAre("A", "#", "Total", "B", "C"));
    for (const auto& again : {std::function([&] { Command(ID_INSERT_TOTAL); }), std::function([&] { Type(*sheet, "total"); })}) {
        sheet->SetCurrentRow(5, false);
        again();
        EXPECT_EQ(sheet->CursorLine(), 2) << "it leads to the one that stands there";
    }
    sheet->SetCurrentRow(1, false);
    for (const UINT id : {ID_DELETE_ROW, ID_CLEAR_ROW}) Command(id);
    EXPECT_THAT(Labels(*sheet), ElementsAre("A", "", "B", "C"));
    for (const UINT id : {UINT(ID_INSERT_TOTAL), UINT(ID_CLEAR_SHEET), UINT(ID_INSERT_TOTAL)}) Command(id);
    EXPECT_THAT(Labels(*sheet), ElementsAre("Total"));
}

TEST_F(Sheet, TitleClicksSortWithinGroupsUnlessLocked) {
    Load(*sheet, {"NYSE:B", "", "C", "A", "Subtotal", "Z", "Y", "Total"});
    ClickTitle(*sheet, Snap::Symbol);
    EXPECT_THAT(Labels(*sheet), ElementsAre("A", "B", "C", "", "Subtotal", "Y", "Z", "Total"));
    ClickTitle(*sheet, Snap::Symbol);
    EXPECT_THAT(Labels(*sheet), ElementsAre("C", "B", "A", "", "Subtotal", "Z", "Y", "Total"));
    ClickTitle(*sheet, Snap::Symbol);
    EXPECT_FALSE(sheet->GetState().order.sorted);
    EXPECT_THAT(Labels(*sheet), ElementsAre("B", "", "C", "A", "Subtotal", "Z", "Y", "Total"));
    const int left = sheet->Columns().Left(sheet->Columns().Find(Snap::Symbol)) + 10;
    for (const auto& [step, x] : {std::pair("press", left), {"move", left + 20}, {"release", left + 20}})
        drive::Mouse(*sheet, step, {x, 5});
    EXPECT_FALSE(sheet->GetState().order.sorted) << "he has missed the edge";
    Command(ID_SORT_LOCKED);
    ClickTitle(*sheet, Snap::Symbol);
    EXPECT_FALSE(sheet->GetState().order.sorted);
}

TEST_F(Sheet, TheEndOfASortBringsTheRowsOwnOrderBack) {
    Load(*sheet, {"D", "", "B", "Total", "C", "A", "E"});
    ClickTitle(*sheet, Snap::Symbol);
    EXPECT_THAT(Labels(*sheet), ElementsAre("A", "B", "C", "D", "E", "Total", ""));
    sheet->SetCurrentRow(4, false);
    Command(ID_EDIT_SYMBOL);
    sheet->SetDlgItemText(500, "F");
    sheet->SendMessage(WM_KEYDOWN, VK_RETURN);
    sheet->SetCurrentRow(2, false);
    Command(ID_DELETE_ROW);
    sheet->SetCurrentRow(6, false);
    Type(*sheet, "BB");
    sheet->SetCurrentRow(0, false);
    ClickTitle(*sheet, Snap::Symbol);
    EXPECT_THAT(Labels(*sheet), ElementsAre("F", "D", "BB", "B", "A", "Total", ""));
    other->ImportQuoteFile(Write("sorted.quo", Saved(*sheet)));
    for (EQuoteView* view : {&*sheet, &*other}) {
        ClickTitle(*view, Snap::Symbol);
        EXPECT_THAT(Labels(*view), ElementsAre("D", "", "B", "Total", "A", "F", "BB")) << "a new one stands at the end";
    }
    EXPECT_EQ(sheet->CursorLine(), 4) << "the next Delete means A";

    ClickTitle(*sheet, Snap::Symbol);
    sheet->SetCurrentRow(1, false);
    Command(ID_INSERT_DIVIDER);
    const auto asTheyStood = ElementsAre("A", "#", "B", "BB", "D", "F", "Total", "");
    EXPECT_THAT(Labels(*sheet), asTheyStood) << "who inserts something arranges what he sees";
    for (int click = 0; click < 3; ++click) ClickTitle(*sheet, Snap::Symbol);
    EXPECT_THAT(Labels(*sheet), asTheyStood);
}

TEST_F(Sheet, NobodyHasChosenTheFreeLineBehindADeletion) {
    Load(*sheet, {"A", "B"});
    drive::Mouse(*sheet, "click", sheet->CellRect(1, 0).CenterPoint());
    sheet->SendMessage(WM_KEYDOWN, VK_DELETE);
    Type(*sheet, "C"); // for the charts
    EXPECT_THAT(Labels(*sheet), ElementsAre("A"));
    sheet->SendMessage(WM_KEYDOWN, VK_DOWN);
    sheet->SendMessage(WM_KEYDOWN, VK_UP);
    Type(*sheet, "C");
    EXPECT_THAT(Labels(*sheet), ElementsAre("A", "C"));
}

TEST_F(Sheet, ANumberPastedOnAPositionIsNoStock) {
    Load(*sheet, {"A"});
    ShowFields(*sheet, {Snap::Symbol, Field::Shares});
    CEdit box;
    ASSERT_TRUE(box.Create(WS_CHILD, {0, 0, 100, 20}, &*sheet, 1));
    box.SetWindowText("750");
    box.SetSel(0, -1);
    box.Copy();
    for (const int column : {1, 0}) {
        drive::Mouse(*sheet, "click", sheet->CellRect(0, column).CenterPoint());
        sheet->SendMessage(WM_CHAR, 'V' & 0x1F);
        EXPECT_EQ(sheet->LineCount(), column ? 1 : 2);
    }
}

TEST_F(Sheet, CopiesWhatHeHasClicked) {
    Load(*sheet, {"A,x", "B"});
    const int comments = sheet->Columns().Find(Field::Comment);
    for (const auto& [line, column, copied] : {std::tuple(0, comments, "A\nx"), {0, 0, "A"}, {1, comments, "B\n"}}) {
        drive::Mouse(*sheet, "click", sheet->CellRect(line, column).CenterPoint());
        EXPECT_EQ(sheet->TextToCopy(), copied);
    }
    CBitmap picture;
    picture.CreateCompatibleBitmap(1, 1);
    for (const auto& [line, column, copied] :
         {std::tuple(1, comments, "A\nx"), {2, comments, "C\nx"}, {3, 0, "D\n"}, {4, comments, "E\n"}}) {
        CopyPicture(picture, copied);
        drive::Mouse(*sheet, "click", sheet->CellRect(line, column).CenterPoint());
        sheet->SendMessage(WM_CHAR, 'V' & 0x1F);
    }
    EXPECT_EQ(Shown(*sheet, 1, Field::Comment), "x");
    EXPECT_THAT(Labels(*sheet), ElementsAre("A", "B", "C", "D", "E")) << "on a free line the copied row's stock";
}

TEST_F(Sheet, TheMenuEditsTheCommentThatHeHasClicked) {
    Load(*sheet, {"A,x"});
    ShowFields(*sheet, {Snap::Symbol, Field::Comment, Field::Comment2});
    for (const int column : {2, 0}) {
        drive::Mouse(*sheet, "click", sheet->CellRect(0, column).CenterPoint());
        Command(ID_EDIT_COMMENT);
        sheet->SetDlgItemText(500, column ? "second" : "first");
        sheet->SendMessage(WM_KEYDOWN, VK_RETURN);
    }
    EXPECT_EQ(Shown(*sheet, 0, Field::Comment), "first");
    EXPECT_EQ(Shown(*sheet, 0, Field::Comment2), "second");
}

TEST_F(Sheet, NoSortTakesTheRowFromUnderTheEditor) {
    Load(*sheet, {"A,x", "B,y"});
    sheet->SetOrder({true, true, Field::Comment});
    Command(ID_EDIT_COMMENT);
    sheet->Rows().At(1)->SetComment(Field::Comment, "a");
    sheet->SortRows();
    sheet->SetDlgItemText(500, "z");
    sheet->SendMessage(WM_KEYDOWN, VK_RETURN);
    EXPECT_THAT(Labels(*sheet), ElementsAre("A", "B")) << "Down leads to the next one of his list";
    sheet->SortRows();
    EXPECT_THAT(Labels(*sheet), ElementsAre("B", "A"));
    EXPECT_EQ(Shown(*sheet, 1, Field::Comment), "z");
    EXPECT_EQ(sheet->CursorLine(), 1) << "the next Delete means it";
}

TEST_F(Sheet, TheChosenSymbolStaysChosenWhereverItIsSortedTo) {
    Load(*sheet, {"A,1", "B,2", "C,3", "D,4"});
    sheet->SetOrder({true, true, Field::Comment});
    const auto change = [&](int line, const char* comment) {
        sheet->Rows().At(line)->SetComment(Field::Comment, comment);
        sheet->SortRows();
    };
    change(0, "5"); // nothing is chosen yet, so the first line stays so
    EXPECT_EQ(sheet->CursorLine(), 0);
    sheet->SetCurrentRow(1, false);
    change(1, "9");
    sheet->SendMessage(WM_KEYDOWN, VK_DELETE);
    EXPECT_THAT(Labels(*sheet), ElementsAre("B", "D", "A"));
}

TEST_F(Sheet, DeleteOnATitleAsksWhoHasChosenARowSince) {
    Load(*sheet, {"IBM", "GM"});
    sheet->SetFocus();
    const auto deletesOn = [&](int column) {
        const int before = sheet->Columns().LastUsed();
        drive::Mouse(*sheet, "move", {sheet->Columns().Left(column) + 20, 5});
        sheet->SendMessage(WM_KEYDOWN, VK_DELETE);
        return sheet->Columns().LastUsed() < before;
    };
    EXPECT_TRUE(deletesOn(3));
    sheet->SetCurrentRow(1, false);
    reply = IDNO;
    EXPECT_FALSE(deletesOn(2));
    EXPECT_THAT(boxes, ElementsAre("Delete the column Comment #3, and not GM?"));
    EXPECT_FALSE(deletesOn(2)) << "the next key means the row";
    EXPECT_EQ(boxes.back(), "Delete GM?") << "but he may have said No by mistake";
    sheet->SetCurrentRow(0, false);
    reply = IDYES;
    EXPECT_TRUE(deletesOn(1));
    EXPECT_TRUE(deletesOn(1));
    EXPECT_EQ(boxes.size(), 3u) << "one question for several columns";
}

TEST_F(Sheet, DeleteAsksUnlessTheRowIsWhatHeTouchedLast) {
    CWnd other;
    const auto open = [&] { other.Create("", "", WS_POPUP | WS_VISIBLE, {{0, 700}, CSize{90, 90}}, nullptr); };
    const auto press = [&] { drive::Mouse(other, "click", {9, 9}); };
    CDialog notice(1, "Notice", {});
    notice.m_takesKeys = false;
    const struct {
        const char* what;
        std::function<void()> happens;
        bool asks;
    } kCases[] = {
        {"nothing", [] {}, false},
        {"the mouse moves",
         [&] {
             drive::Mouse(other, "move", {9, 9});
         },
         false},
        {"a press elsewhere", press, true},
        {"a press on what closes by it", [&] { press(), other.DestroyWindow(), open(); }, true},
        {"a dialog comes up by itself, and Enter",
         [&] {
             PumpFor(5, [] { return false; }), notice.Create(&*sheet), sheet->SendMessage(WM_KEYDOWN, VK_RETURN), notice.DestroyWindow();
         },
         true},
        {"a dialog comes up by itself", [&] { PumpFor(5, [] { return false; }), notice.Create(&*sheet); }, true},
        {"a press elsewhere, and an arrow", [&] { press(), sheet->SendMessage(WM_KEYDOWN, VK_UP); }, false},
        {"a title", [&] { ClickTitle(*sheet, Field::Comment); }, true},
        {"a press elsewhere, and a title", [&] { press(), ClickTitle(*sheet, Field::Comment); }, true},
        {"the one above it deleted", [&] { sheet->SetCurrentRow(0, false), sheet->SendMessage(WM_KEYDOWN, VK_DELETE); }, false},
        {"the one above it deleted, and a title",
         [&] { sheet->SetCurrentRow(0, false), sheet->SendMessage(WM_KEYDOWN, VK_DELETE), ClickTitle(*sheet, Field::Comment); }, true},
        {"the command, from a menu", [&] { press(), Command(ID_DELETE_ROW), sheet->SetCurrentRow(0, false); }, false},
        {"an empty row above it, taken back", [&] { Command(ID_INSERT_ROW); }, true},
        {"a divider, taken back", [&] { Command(ID_INSERT_DIVIDER); }, true},
        {"a subtotal, taken back", [&] { Command(ID_INSERT_SUBTOTAL); }, true},
        {"the total, taken back", [&] { Command(ID_INSERT_TOTAL); }, true},
        {"a new column", [&] { Command(ID_INSERT_COLUMN); }, true},
        {"a pasted stock above it", [&] { sheet->SendMessage(WM_CHAR, 'V' & 0x1F); }, true},
    };
    open();
    CEdit box;
    ASSERT_TRUE(box.Create(WS_CHILD, {0, 0, 100, 20}, &*sheet, 1));
    box.SetWindowText("orcl");
    box.SetSel(0, -1);
    box.Copy();
    for (const auto& [what, happens, asks] : kCases) {
        Load(*sheet, {"F", "GM", "IBM"});
        boxes.clear();
        drive::Mouse(*sheet, "click", sheet->CellRect(1, 0).CenterPoint());
        happens();
        reply = IDYES;
        for (int i = 0; i < 2; ++i) sheet->SendMessage(WM_KEYDOWN, VK_DELETE);
        EXPECT_EQ(boxes, asks ? std::vector<std::string>{"Delete GM?"} : std::vector<std::string>{}) << what;
    }
    Load(*sheet, {"#Oil", "GM", "F"});
    boxes.clear();
    sheet->SetCurrentRow(0, false);
    press();
    for (int i = 0; i < 3; ++i) sheet->SendMessage(WM_KEYDOWN, VK_DELETE);
    EXPECT_THAT(boxes, ElementsAre("Delete #Oil?", "Delete GM?"));
    Load(*sheet, {"F", "#Oil", "GM"});
    boxes.clear();
    sheet->SetCurrentRow(0, false);
    for (int i = 0; i < 2; ++i) sheet->SendMessage(WM_KEYDOWN, VK_DELETE);
    EXPECT_THAT(boxes, ElementsAre("Delete #Oil?")) << "one too many parts no group";

    Load(*sheet, {"F", "GM"});
    ShowFields(*sheet, {Field::Comment, Field::Shares}); // which name no row
    boxes.clear();
    sheet->SetCurrentRow(1, false);
    sheet->SendMessage(WM_KEYDOWN, VK_DELETE);
    EXPECT_THAT(boxes, ElementsAre("Delete GM?"));
    notice.DestroyWindow();
    other.DestroyWindow();
}

TEST_F(Sheet, ADoubleClickOpensTheSymbolWhereThatStandsAndNotUnderAFigure) {
    SheetLayout layout = sheet->GetLayout();
    layout.columns[0].field = Snap::Last;
    layout.columns[1].field = Snap::Symbol;
    sheet->SetLayout(layout);
    Load(*sheet, {"IBM"});
    for (const int column : {0, 1}) {
        const CPoint at = sheet->CellRect(0, column).CenterPoint();
        for (const UINT message : {WM_LBUTTONDOWN, WM_LBUTTONUP, WM_LBUTTONDBLCLK, WM_LBUTTONUP})
            sheet->SendMessage(message, 0, MAKELONG(at.x, at.y));
        EXPECT_EQ(sheet->IsEditing(), column == 1) << column;
    }
}

TEST_F(Sheet, ARowOutOfSightIsShownAndAskedForBeforeItGoes) {
    std::vector<std::string> symbols(30, "A");
    symbols[1] = "B";
    const struct {
        UINT message;
        WPARAM key;
        const char* question;
    } kWays[] = {{WM_KEYDOWN, VK_DELETE, "Delete B?"}, {WM_COMMAND, ID_CLEAR_ROW, "Clear B?"}};
    for (const auto& [message, key, question] : kWays) {
        Load(*sheet, symbols);
        sheet->SetCurrentRow(1, false);
        sheet->ScrollTo(20);
        boxes.clear();
        reply = IDNO;
        sheet->SendMessage(message, key);
        EXPECT_EQ(Labels(*sheet), symbols);
        EXPECT_EQ(sheet->TopLine(), 1);
        reply = IDYES;
        sheet->SendMessage(message, key);
        EXPECT_THAT(Labels(*sheet), testing::Not(testing::Contains("B")));
        EXPECT_THAT(boxes, ElementsAre(question, question)) << "he may have said No by mistake";
    }
}

TEST_F(Sheet, WhoSortsSeesTheFirstAndALaterSortByItselfLeavesHisPlace) {
    Load(*sheet, std::vector<std::string>(30, "A"));
    sheet->ScrollTo(7);
    sheet->SetOrder({true, false, Snap::Symbol});
    EXPECT_EQ(sheet->TopLine(), 0);
    sheet->ScrollTo(7);
    sheet->SortRows();
    EXPECT_EQ(sheet->TopLine(), 7);
}

TEST_F(Sheet, WhatTheUserHasEnteredOutlivesItsSymbolAndItsList) {
    const auto shares = [&](int line) { return Shown(*sheet, line, Field::Shares); };
    const auto retype = [&](const char* text) {
        sheet->SetCurrentRow(0, false);
        Command(ID_EDIT_SYMBOL);
        sheet->SetDlgItemText(500, text);
        sheet->SendMessage(WM_KEYDOWN, VK_RETURN);
    };
    Load(*sheet, {"NYSE:F,mine", "GM"});
    for (const int line : {0, 1}) sheet->Rows().At(line)->SetPosition({.shares = 100.0 + line, .basis = 1});
    retype("f");
    EXPECT_THAT(boxes, ElementsAre());
    reply = IDCANCEL;
    retype("FROD");
    EXPECT_EQ(sheet->CursorLine(), 0) << "the next try would replace another row";
    reply = IDYES;
    boxes.clear();
    retype("FORD");
    EXPECT_THAT(boxes, ElementsAre(testing::StartsWith("Take the position in NYSE:F over to FORD?")));
    EXPECT_EQ(Labels(*sheet)[0] + shares(0) + Shown(*sheet, 0, Field::Comment), "FORD100mine");
    struct Taken {
        const char* to;
        int multiplierBefore, multiplier;
        bool isOfOther; // only an option's price is one before a split
    };
    for (const auto& [to, before, multiplier, isOfOther] :
         {Taken{"O:FORD 12C10", 1, 100, false}, {"ES H13", 100, 1, true}, {"FORD", 50, 1, false}, {"META", 10, 10, false}}) {
        Position held = sheet->Rows().QuoteAt(0)->GetPosition();
        held.multiplier = before;
        held.isOfOther = true; // as behind a roll
        sheet->Rows().QuoteAt(0)->SetPosition(held);
        retype(to);
        held = sheet->Rows().QuoteAt(0)->GetPosition();
        EXPECT_EQ(std::pair(held.multiplier, held.isOfOther), std::pair(multiplier, isOfOther)) << to;
    }
    retype("");
    EXPECT_EQ(boxes.back(), "Delete the position and comments of META (100 shares at 1.00)?");

    const std::string exported = WriteSymbolList(sheet->Rows(), SymbolList::WithTotals);
    sheet->ImportSymbolFile(Write("own.sym", "Total\n" + exported), SymbolList::WithTotals);
    EXPECT_EQ(shares(2), "101");

    Load(*sheet, {"#Oil", "IBM", "Total"});
    sheet->Rows().At(2)->SetComment(Field::Comment, "all of it");
    boxes.clear();
    retype("#Gas");
    for (const int line : {0, 1}) {
        sheet->SetCurrentRow(line, false);
        sheet->SendMessage(WM_KEYDOWN, VK_DELETE);
    }
    EXPECT_THAT(boxes, ElementsAre("Delete this row, with the comments on Total?")) << "a divider has only its text";

    Load(*sheet, {"TOLR,mine"});
    retype("HVAC");
    EXPECT_THAT(boxes.back(), testing::StartsWith("Take the comments on TOLR over to HVAC?"));
    EXPECT_EQ(Labels(*sheet)[0] + Shown(*sheet, 0, Field::Comment), "HVACmine");
}

TEST_F(Sheet, RowsMoveAndDroppedTextsComeBetween) {
    const struct {
        int from, to;
        std::vector<std::string> after;
    } kMoves[] = {{0, 1, {"B", "A", "", "C"}}, {3, 0, {"C", "A", "B", ""}}, {3, 2, {"A", "B", "C"}}, {0, 5, {"B", "", "C", "", "", "A"}}};
    for (const auto& [from, to, after] : kMoves) {
        Load(*sheet, {"A", "B", "", "C"});
        sheet->Rows().Move(from, to);
        EXPECT_EQ(Labels(*sheet), after);
    }
    Load(*sheet, {"A", "B"});
    CDataObject data;
    data.SetData(CF_TEXT, " IBM\r\nand more");
    EXPECT_EQ(sheet->OnDragOver(data, 0, {5, 5}), DROPEFFECT_NONE);
    EXPECT_TRUE(sheet->OnDrop(data, DROPEFFECT_COPY, sheet->CellRect(1, 0).CenterPoint()));
    data.SetData(CF_TEXT, "IBM gains after a weak spring");
    EXPECT_FALSE(sheet->OnDrop(data, DROPEFFECT_COPY, sheet->CellRect(1, 0).CenterPoint()));
    EXPECT_THAT(Labels(*sheet), ElementsAre("A", "IBM", "B"));
}

TEST_F(Sheet, ComesBackAsItWas) {
    Personalize();
    const std::string saved = Saved(*sheet);
    Load(*other, std::vector<std::string>(20, "OLD"));
    other->ImportQuoteFile(Write("sheet.quo", saved));
    EXPECT_TRUE(other->GetState() == sheet->GetState());
    EXPECT_THAT(Labels(*other), ElementsAre("#Banks", "C", "", "Subtotal", "IBM", "Total"));
    EXPECT_EQ(Shown(*other, 1, Field::Comment3), "third");
    EXPECT_EQ(Shown(*other, 1, Field::Shares), "-12.5");
    EXPECT_EQ(Saved(*other), saved);
}

TEST_F(Sheet, LayoutChangesTheLookAndKeepsRowsAndOrder) {
    Personalize();
    Load(*other, {"GE"});
    ASSERT_TRUE(other->LoadLayoutFile(Write("look.qsl", Bytes([&](StreamData& out) { WriteSheetLayout(out, sheet->GetLayout()); }))));
    EXPECT_TRUE(other->GetLayout() == sheet->GetLayout());
    EXPECT_THAT(Labels(*other), ElementsAre("GE"));
    EXPECT_FALSE(other->GetState().order.sorted);
}

TEST_F(Sheet, TheDefaultLayoutAsksBeforeItTakesArrangedColumns) {
    CreateUserFolders();
    Command(ID_LAYOUT_SET_DEFAULT);
    Command(ID_LAYOUT_LOAD_DEFAULT);
    EXPECT_THAT(boxes, testing::IsEmpty()) << "nothing would go";
    ClickTitle(*sheet, Field::Comment);
    Command(ID_HEADER_DELETE);
    const SheetLayout arranged = sheet->GetLayout();
    for (const int answer : {IDNO, IDYES}) {
        reply = answer;
        Command(ID_LAYOUT_LOAD_DEFAULT);
        EXPECT_EQ(sheet->GetLayout() == arranged, answer == IDNO);
    }
    EXPECT_THAT(boxes, testing::SizeIs(2));
    DeleteFile(DefaultLayoutPath({"", "qsl"})); // new sheets would begin with it
}

TEST_F(Sheet, ColumnCommandsForgetAClickFromBeforeAnotherWindow) {
    const size_t columns = sheet->GetLayout().columns.size();
    ClickTitle(*sheet, Field::Comment);
    sheet->OnActivateView(FALSE, &*sheet, &*sheet);
    sheet->OnActivateView(TRUE, &*sheet, &*sheet);
    for (const UINT id : {ID_DELETE_COLUMN, ID_CLEAR_COLUMN}) Command(id);
    EXPECT_EQ(sheet->GetLayout().columns.size(), columns);
    EXPECT_GE(sheet->Columns().Find(Field::Comment), 0);
}

TEST_F(Sheet, CutOrForeignFilesChangeNothing) {
    Personalize();
    const std::string state = Saved(*sheet), layout = Bytes([&](StreamData&out) { WriteSheetLayout(out, sheet->GetLayout()); });
    Load(*other, {"GE"});
    const std::string before = Saved(*other);
    size_t tried = 0;
    for (size_t size = 0; size < state.size(); size += size < 40 ? 1 : 37, ++tried)
        other->ImportQuoteFile(Write("cut.quo", state.substr(0, size)));
    for (size_t size = 0; size < layout.size(); size += 23) EXPECT_FALSE(other->LoadLayoutFile(Write("cut.qsl", layout.substr(0, size))));
    for (const std::string& foreign : {layout, std::string("IBM\r\nGE\r\n")})
        other->ImportQuoteFile(Write("foreign.quo", foreign)), ++tried;
    EXPECT_FALSE(other->LoadLayoutFile(Write("foreign.qsl", state)));
    EXPECT_THAT(boxes, testing::AllOf(testing::SizeIs(tried), testing::Each(StartsWith("This quote sheet is missing or damaged"))));

    boxes.clear();
    other->ImportSymbolFile(Write("foreign.sym", state), SymbolList::Symbols);
    other->ImportSymbolFile(TempFolder() + "missing.sym", SymbolList::Symbols);
    EXPECT_FALSE(other->ExportData("/no/such/folder/data.csv", ',', false));
    EXPECT_THAT(boxes,
                ElementsAre(StartsWith("This file is not"), StartsWith("This symbol list could not"), StartsWith("Error opening file.")));
    EXPECT_EQ(Saved(*other), before);
}

TEST_F(Sheet, DamagedBytesNeverDoHarm) {
    Personalize();
    const std::string state = Saved(*sheet);
    for (size_t at = 0; at < state.size(); at += 7) {
        std::string damaged = state;
        damaged[at] = char(at % 2 ? 0xFF : 0x7F);
        other->ImportQuoteFile(Write("damaged.quo", damaged));
        EXPECT_GT(other->LineHeight(), 0);
        EXPECT_LE(other->TopLine(), other->LineCount());
        if (at % 10 == 0) other->UpdateWindow();
    }
}

TEST_F(Sheet, ReadsTheOldestState) {
    const std::string bytes = Bytes([](StreamData& out) {
        {
            const StreamBlock head(out);
            out.PutShort(int16_t(1));
        }
        const StreamBlock body(out);
        const LOGFONT font = FactoryGridFont();
        out.PutChar(reinterpret_cast<const char*>(&font), sizeof font);
        for (const int16_t word : {2, 70, 33, 70, 5, 2, 0, 4}) out.PutShort(word); // two columns; an empty line and a symbol
        out.PutChar("IBM", 4);
    });
    sheet->ImportQuoteFile(Write("old.quo", bytes));
    EXPECT_THAT(Labels(*sheet), ElementsAre("", "IBM"));
    EXPECT_THAT(sheet->Columns().Fields(), ElementsAre(Snap::Symbol, Snap::Net));
}

TEST_F(Sheet, SymbolListsGoOutAndIn) {
    sheet->ImportSymbolFile(
        Write("My List.sym",
              "\xEF\xBB\xBF#Banks\n C , first,,third\r\n\nsubtotal\n(A,B)|spread\nTotal\ntotal\n\"D\";\"last\"\n%ES;5e;roll\n"),
        SymbolList::WithTotals);
    EXPECT_EQ(sheet->GetState().title, "My List");
    EXPECT_EQ(WriteSymbolList(sheet->Rows(), SymbolList::WithTotals),
              "#Banks\r\nC,first,,third\r\n\r\nSubtotal\r\n(A,B),spread\r\nTotal\r\n\r\nD,last\r\n%ES;5e,roll\r\n");
    EXPECT_EQ(WriteSymbolList(sheet->Rows(), SymbolList::Symbols),
              "\r\nC,first,,third\r\n\r\n\r\n(A,B),spread\r\n\r\n\r\nD,last\r\n%ES;5e,roll\r\n");
    EXPECT_THAT(WriteSheetData(sheet->Rows(), sheet->Columns().Fields(), ',', {}).Text(),
                StartsWith("Symbol,Comment,Comment #3,#Shares\r\n#Banks,,,\r\nC,first,third,\r\nSubtotal,"));

    const std::string written = "#\u00D6l & Gas, \u30AA\u30A4\u30EB\r\n"; // by hand, in UTF-8 without a mark
    sheet->ImportSymbolFile(Write("own.sym", written), SymbolList::WithTotals);
    EXPECT_THAT(Labels(*sheet), ElementsAre(TrimRight(FromUtf8(written))));
    const std::string path = TempFolder() + "again.sym";
    ASSERT_TRUE(SaveSymbolListFile(path, WriteSymbolList(sheet->Rows(), SymbolList::WithTotals)));
    std::string saved;
    ASSERT_TRUE(ReadWholeFile(path, saved));
    EXPECT_EQ(saved, written);
}

TEST_F(Sheet, CommentsKeepTheirCommasInSymbolLists) {
    const std::vector<std::string> comments = {"buy at 100, sell at 110", "", "\"good\", they say", "5\""};
    const std::vector<FieldId> fields = {Field::Comment, Field::Comment2, Field::Comment3, Field::Comment4};
    Load(*sheet, {"XYZ"});
    for (size_t i = 0; i < fields.size(); ++i) sheet->Rows().QuoteAt(0)->SetComment(fields[i], comments[i]);
    for (const SymbolList kind : {SymbolList::WithTotals, SymbolList::Symbols}) {
        sheet->ImportSymbolFile(Write("own.sym", WriteSymbolList(sheet->Rows(), kind)), kind);
        for (size_t i = 0; i < fields.size(); ++i) EXPECT_EQ(sheet->Rows().QuoteAt(0)->GetComment(fields[i]), comments[i]);
    }
    sheet->ImportSymbolFile(Write("old.sym", "XYZ,\"good\" one,second\n"), SymbolList::WithTotals);
    EXPECT_EQ(Shown(*sheet, 0, Field::Comment), "\"good\" one");
}

TEST_F(Sheet, TablesOfSpreadsheetsAreSymbolListsToo) {
    const std::pair<const char*, const char*> tables[] = {
        {"Symbol;Text;Kurs\nSAP-FSE;Kauf bei 64,50;7\n", "Kauf bei 64,50"},
        {"\"Symbol\";\"Text\";\"Kurs\"\n\"SAP-FSE\";\"250\";\"64,10\"\n", "250"},
        {"Ticker\tShares\tPrice\nSAP-FSE\t250\t64.10\n", "250"},
        {"Symbol;Rendite in %\nSAP-FSE;3,5 % Dividende\n", "3,5 % Dividende"},
        {"Symbol\nSAP-FSE\n", ""},
        {"Name\tSymbol\tAmount\r\nSAP\tSAP-FSE\t500\r\n", "SAP"},
        {"Stock,Ticker\n\"Software, Inc.\",SAP-FSE\n", "Software, Inc."},
        {"\"Name\",\"Symbol\"\r\n\"Software, Inc.\",\"SAP-FSE\"\r\n", "Software, Inc."},
        {"Name,Symbol,Comment\r\nSAP,SAP-FSE,\"buy, hold\"\r\n", "buy, hold"},
        {"Name;Kurs um 16:00;Symbol\nSAP;64,10;SAP-FSE\n", "SAP"},
        {"Name;Symbol\n#1 in software;SAP-FSE\n", "#1 in software"},
        {"#,Symbol\n1,SAP-FSE\n", "1"},
    };
    for (const auto& [text, comment] : tables) {
        sheet->ImportSymbolFile(Write("table.csv", text), SymbolList::Symbols);
        EXPECT_THAT(Labels(*sheet), ElementsAre("SAP-FSE")) << text;
        EXPECT_EQ(Shown(*sheet, 0, Field::Comment), comment) << text;
        EXPECT_EQ(sheet->Rows().NameEntries(), *comment ? "comments" : "") << text;
    }

    sheet->ImportSymbolFile(Write("names.csv", "Name;Symbol;Amount\n#Phones;;\n;VOD-LSE;500\nCash;;80\n"), SymbolList::Symbols);
    EXPECT_THAT(Labels(*sheet), ElementsAre("#Phones", "VOD-LSE", ""));
    sheet->ImportSymbolFile(Write("own.sym", "NYSE:F,symbol\nNYSE:GM,held\n"), SymbolList::Symbols);
    EXPECT_THAT(Labels(*sheet), ElementsAre("F", "GM"));

    // A sheet's own keeps its comments, not its old prices.
    sheet->ImportSymbolFile(
        Write("own.csv", "Symbol,Last,Comment #2,Volume,Note\n\"#Banks, etc.\",,,,\nIBM,90.05,\"buy, hold\",100,mine\nTotal,,,100,\n"),
        SymbolList::Symbols);
    EXPECT_THAT(Labels(*sheet), ElementsAre("#Banks, etc.", "IBM", "Total"));
    EXPECT_EQ(sheet->Rows().QuoteAt(1)->JoinComments('|', false), "mine|buy, hold");
}

TEST_F(Sheet, OneLineOfSymbolsIsAListToo) {
    const std::pair<const char*, std::vector<std::string>> kFiles[] = {
        {"XYZ,IBM,MSFT,NAV", {"XYZ", "IBM", "MSFT", "NAV"}},
        {"KULX, NAV; SUL\n", {"KULX", "NAV", "SUL"}},
        {"NYSE:F,XYZ,NYSE:F,NYSE:GM\r\n\r\n", {"F", "XYZ", "F", "GM"}},
        {"NYSE:F,SOLD\r\n", {"F"}}, // these are comments
        {"F,sold,again\r\n", {"F"}},
        {"F,SOLD\r\nGM,HELD\r\n", {"F", "GM"}},
        {"F,sold,\r\nGM,held\r\n", {"F", "GM"}},
        {"F, XYZ, IBM,\r\nGM, KO,\r\nNAV\r\n", {"F", "XYZ", "IBM", "GM", "KO", "NAV"}}, // one line that was wrapped
        {"KO, GE, F\nMSFT, IBM\n", {"KO", "GE", "F", "MSFT", "IBM"}},
        {"My picks for Monday:\nKO, GE,\nMSFT\n", {"#My picks for Monday:", "KO", "GE", "MSFT"}},
        {"KO GE F\nMSFT IBM NAV\n", {"KO", "GE", "F", "MSFT", "IBM", "NAV"}},
        {"KO GE F\nMSFT IBM\n", {"KO", "GE", "F", "MSFT", "IBM"}},
        {"KO NAV\nIBM XYZ\nIBM AT\n", {"KO", "NAV", "IBM", "XYZ", "IBM AT"}},
        {"Symbol\nKO GE F\nMSFT IBM NAV\n", {"KO", "GE", "F", "MSFT", "IBM", "NAV"}},
        {"tech picks\nMSFT IBM NAV\n", {"#tech picks", "MSFT", "IBM", "NAV"}},
        {"NYSE:F,SOLD,AGAIN\nNYSE:GM,HELD\n", {"F", "GM"}},
        {"F,SOLD,AGAIN\nGM,SOLD\n", {"F", "GM"}}, // no list has a symbol twice
        {"F 1,500\nGM 200  44.06\n", {"F", "GM"}},
    };
    for (const auto& [text, symbols] : kFiles) {
        sheet->ImportSymbolFile(Write("plain.sym", text), SymbolList::Symbols);
        EXPECT_EQ(Labels(*sheet), symbols) << text;
        EXPECT_EQ(sheet->Rows().NameEntries(), symbols.size() < 3 ? "comments" : "") << text;
    }
}

TEST_F(Sheet, SharesBehindABlankAreCommentsOfAnImport) {
    const std::tuple<const char*, const char*, const char*> kLines[] = {
        {"F 1,500", "F", "1,500"},       {"F 500\tFord", "F", "500|Ford"},      {"F 500,Ford", "F", "500,Ford"},
        {"F,HELD 500", "F", "HELD 500"}, {"(IBM,XYZ) 500", "(IBM,XYZ)", "500"}, {"ES H7,rolled", "ES H7", "rolled"},
    };
    for (const auto& [text, symbol, comments] : kLines) {
        sheet->ImportSymbolFile(Write("shares.sym", Format("%s\nGM\n", text)), SymbolList::Symbols);
        EXPECT_THAT(Labels(*sheet), ElementsAre(symbol, "GM"));
        EXPECT_EQ(sheet->Rows().QuoteAt(0)->JoinComments('|', false), comments) << text;
    }
}

struct StatusLine : FrameCalls {
    StatusLine() { SetFrame(this); }
    ~StatusLine() override { SetFrame(nullptr); }
    void SetNote(const std::string& text, const void*) override { note = text; }
    bool HasNote(const void*) const override { return !note.empty(); }
    std::string note;
};

TEST_F(Sheet, EachImportTellsItsOwnComments) {
    StatusLine line;
    for (const auto& [text, note] :
         {std::pair("F,sold\n", "Read as comments: sold."), {"GM,held\n", "Read as comments: held."}, {"F\nGM\n", ""}}) {
        sheet->ImportSymbolFile(Write("list.sym", text), SymbolList::Symbols);
        EXPECT_EQ(line.note, note);
    }
}

TEST_F(Sheet, APastedListNamesTextsBeforeNumbersThatItLeavesOut) {
    CEdit box;
    ASSERT_TRUE(box.Create(WS_CHILD | ES_MULTILINE, {0, 0, 100, 20}, &*sheet, 1));
    box.SetWindowText("AAPL\t200\t26.10\nMSFT\t300\t25.50\nINTC\t50\t22.10\nask Tom about GE\n");
    box.SetSel(0, -1);
    box.Copy();
    StatusLine line;
    sheet->SendMessage(WM_CHAR, 'V' & 0x1F);
    EXPECT_THAT(line.note, StartsWith("Symbols taken: 3. Left out: ask Tom about GE, 200, 26.10,"));
}

TEST_F(Sheet, DialogsHandTheirValuesBack) {
    const auto answer = [&](UINT command, UINT number, std::function<void(CDialog&)> fill) {
        drive::OnNextDialog(number, [fill](CDialog& dialog) {
            fill(dialog);
            drive::Click(dialog, IDOK);
        });
        Command(command);
    };
    Load(*sheet, {"B", "A"});
    answer(ID_COLORS, 1549, [](CDialog& dialog) { drive::Set(dialog, 1262, "2"), drive::Click(dialog, 1699); });
    answer(ID_ROW_COLORS, 1575, [](CDialog&) {});
    answer(ID_EDIT_TITLE, 239, [](CDialog& dialog) { drive::Set(dialog, 1152, "Mine"); });
    ClickTitle(*sheet, Snap::Symbol);
    answer(ID_SORT_ORDER, 174, [](CDialog& dialog) { drive::Select(dialog, 1029, "Symbol"); });
    answer(ID_HEADER_FORMAT, 682, [](CDialog& dialog) {
        drive::Click(dialog, 2206), drive::Set(dialog, 2207, "-1"), drive::Set(dialog, 2209, "-2.5");
        drive::Click(dialog, 2198), drive::Set(dialog, 2199, "100");
    });
    const SheetState state = sheet->GetState();
    GridColors colors = GridColors::Factory();
    colors.alternateEvery = 2;
    colors.highlightMode = HighlightMode::Text;
    EXPECT_TRUE(state.layout.colors == colors);
    EXPECT_TRUE(sheet->Rows().At(1)->m_colors == RowColors());
    EXPECT_EQ(state.title, "Mine");
    EXPECT_THAT(Labels(*sheet), ElementsAre("A", "B"));
    EXPECT_TRUE(state.layout.switches.formats.at(Snap::Symbol).ranges[1] == (ValueRange<double>{1, -2.5, -1})) << "in their order";
    EXPECT_TRUE(FindRange(state.layout.switches.formats.at(Snap::Symbol).ranges, 106.5)) << "no end was entered";
    EXPECT_FALSE(FindRange(state.layout.switches.formats.at(Snap::Symbol).ranges, 45.0));
}

// As when the data manager changes to a server with fewer symbols.
TEST(SheetSums, CountAsOldWhileAPriceInThemIs) {
    ScriptedQuotes quotes;
    const ShownView<EQuoteView> sheet({600, 300});
    Load(*sheet, {"A", "B", "Subtotal", "C", "Subtotal", "Total"});
    SheetRows& rows = sheet->Rows();
    rows.OpenWaitingRows(0, std::chrono::minutes(1));
    for (const char* symbol : {"A", "B", "C"}) quotes.Send(symbol, {{IQuote::FIELD_LAST, 10}});
    rows.At(0)->SetPosition({.shares = 100, .basis = 9});
    const auto unfollowed = [&](FieldId field) {
        std::string lines;
        for (int line = 0; line < rows.Count(); ++line) {
            const QuoteRecord* row = rows.FindUnfollowed(*rows.At(line), field);
            lines += row ? row->GetExpr() : "-";
            EXPECT_EQ(rows.At(line)->IsFollowed(field), !row) << "the cell's colour, line " << line;
        }
        return lines;
    };
    const auto refuse = [&](const std::string& symbol) {
        for (IQuoteListener* listener : quotes.manager.quotes.at(symbol).listeners) listener->OnQuoteError(nullptr, kErrorUnknownSymbol);
        quotes.Tell();
        sheet->PumpChanges();
    };
    EXPECT_EQ(unfollowed(Snap::Volume), "------");
    refuse("B");
    EXPECT_EQ(unfollowed(Field::Value), "-B----") << "which no position holds";
    EXPECT_EQ(unfollowed(Snap::Volume), "-BB--B");
    refuse("A");
    EXPECT_EQ(unfollowed(Field::Value), "ABA--A");
    rows.Move(0, 3);
    EXPECT_EQ(unfollowed(Field::Value), "B--AAA");
    quotes.Send("A", {{IQuote::FIELD_LAST, 10}});
    sheet->PumpChanges();
    EXPECT_EQ(unfollowed(Field::Value), "B-----") << "a server that knows it again";
}
