#include "outside/symbolsearch/symbolsearch.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/Services.h"
#include "platform/ui/include/Dialog.h"
#include "platform/ui/include/ListCtrl.h"
#include "platform/ui/include/TestDriver.h"
#include "tests/support/MarketProcess.h"

#include <gtest/gtest.h>

namespace {

constexpr UINT kDialog = 190, kSearch = 1000, kList = 1001, kStatus = 1002;

// Runs the dialog; `act` comes once the market has answered or failed.
CVariant Search(std::function<void(CDialog&, CListCtrl&)> act) {
    drive::OnNextDialog(kDialog, [&](CDialog& dialog) {
        EXPECT_TRUE(PumpFor(30000, [&] { return !dialog.GetDlgItemText(kStatus).starts_with("Asking"); }));
        act(dialog, *static_cast<CListCtrl*>(dialog.GetDlgItem(kList)));
    });
    CVariant picked;
    const auto search = reinterpret_cast<decltype(&SearchSymbols)>(FindSymbol(LoadModule("symbolsearch.dll"), "SearchSymbols"));
    const int result = search(0, &picked);
    EXPECT_EQ(result == kSymbolsPicked, picked != CVariant());
    return picked;
}

TEST(SymbolSearch, PicksWhatIsTypedOrSeveralRows) {
    const MarketProcess market;
    const CVariant typed = Search([](CDialog& dialog, CListCtrl& list) {
        EXPECT_FALSE(dialog.GetDlgItem(IDOK)->IsWindowEnabled());
        drive::Set(dialog, kSearch, "ibm");
        EXPECT_EQ(list.GetItemCount(), 1);
        drive::Click(dialog, IDOK);
    });
    EXPECT_EQ(typed, CVariant(CVariant::Texts{"IBM"}));

    std::string second;
    const CVariant next = Search([&](CDialog& dialog, CListCtrl& list) {
        drive::Set(dialog, kSearch, "a");
        dialog.GetDlgItem(kSearch)->SetFocus();
        for (const char* key : {"Down", "Down", "Up"}) drive::Key(key);
        second = list.GetItemText(1);
        drive::Key("Return");
    });
    EXPECT_EQ(next, CVariant(CVariant::Texts{second}));

    CVariant::Texts rows;
    const CVariant several = Search([&](CDialog& dialog, CListCtrl& list) {
        for (const int row : {1, 4}) {
            list.SetItemState(row, LVIS_SELECTED, LVIS_SELECTED);
            rows.push_back(list.GetItemText(row));
        }
        drive::Click(dialog, IDOK);
    });
    EXPECT_EQ(several, CVariant(rows));
}

TEST(SymbolSearch, TellsWhenThereIsNoMarket) {
    ASSERT_TRUE(WritePrivateProfileString("market", "start", "0", "tolbrin.ini"));
    const CVariant picked = Search([](CDialog& dialog, CListCtrl&) {
        EXPECT_EQ(dialog.GetDlgItemText(kStatus), "The market cannot be reached.");
        drive::Click(dialog, IDCANCEL);
    });
    EXPECT_EQ(picked, CVariant());
}

} // namespace
