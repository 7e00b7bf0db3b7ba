#include "platform/core/include/Services.h"
#include "platform/ui/include/Dialog.h"
#include "platform/ui/include/TestDriver.h"

#include <gtest/gtest.h>

namespace {

struct Order {
    std::string symbol = "XYZ";
    int32_t live = 0;
    int32_t kind = 0;
};
constexpr UINT kDialog = 4711, kSymbol = 100, kLive = 101, kKind = 102;
const DlgRow kRows[] = {
    dlg::Text(kSymbol, "Symbol:", &Order::symbol),
    dlg::Check(kLive, "Live", &Order::live),
    dlg::Choice(kKind, "Kind:", &Order::kind, {"Market", "Limit", "Stop"}),
    dlg::Buttons(),
    dlg::Push(IDOK, "OK"),
    dlg::Push(IDCANCEL, "Cancel"),
};

} // namespace

TEST(Drive, ADialogIsFilledInLikeByAUser) {
    Order order;
    CDialog dialog(kDialog, "Order", kRows, &order);
    std::string shown;
    drive::OnNextDialog(kDialog, [&](CDialog& open) {
        shown = drive::Get(open, kSymbol);
        EXPECT_TRUE(drive::Set(open, kSymbol, "IBM"));
        EXPECT_TRUE(drive::Click(open, kLive));
        EXPECT_TRUE(drive::Select(open, kKind, "Stop"));
        EXPECT_FALSE(drive::Select(open, kKind, "Nothing"));
        EXPECT_TRUE(drive::Click(open, IDOK));
    });
    EXPECT_EQ(dialog.DoModal(), IDOK);
    EXPECT_EQ(shown, "XYZ");
    EXPECT_EQ(order.symbol, "IBM");
    EXPECT_EQ(order.live, 1);
    EXPECT_EQ(order.kind, 2);
}

TEST(Drive, MessageBoxesAreAnsweredInOrder) {
    std::string text;
    drive::OnNextMessageBox(IDNO, &text);
    drive::OnNextMessageBox(IDYES);
    EXPECT_EQ(AfxMessageBox("Save?", MB_YESNO), IDNO);
    EXPECT_EQ(text, "Save?");
    EXPECT_EQ(AfxMessageBox("Sure?", MB_YESNO), IDYES);
}

TEST(Drive, AnOpenMessageBoxIsFoundByItsText) {
    const UINT timer = SetThreadTimer(5, [] {
        EXPECT_FALSE(drive::AnswerBox("Sure?", IDNO));
        drive::AnswerBox("Save", IDNO);
    });
    EXPECT_EQ(AfxMessageBox("Save the workspace?", MB_YESNOCANCEL), IDNO);
    KillThreadTimer(timer);
}
