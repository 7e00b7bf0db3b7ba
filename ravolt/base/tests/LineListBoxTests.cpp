#include "platform/core/include/Services.h"
#include "platform/ui/include/Dialog.h"
#include "platform/ui/include/TestDriver.h"
#include "ravolt/base/LineListBox.h"

#include <gtest/gtest.h>

namespace {
constexpr UINT kList = 1104;
const DlgRow kRows[] = {dlg::Custom(kList, [] { return std::make_unique<CLineListBox>(); }).Size(200, 120)};

struct ListDialog : CDialog {
    ListDialog() : CDialog(1, "List", kRows) { OnCommandRange(CLineListBox::kAdd, CLineListBox::kRemoveAll, &ListDialog::Note); }
    void Note(UINT id) { commands.push_back(id); }
    std::vector<UINT> commands;
};
} // namespace

TEST(LineListBox, ShowsColoursAndTurnsKeysIntoCommands) {
    ListDialog dialog;
    ASSERT_TRUE(dialog.Create());
    auto& list = dynamic_cast<CLineListBox&>(*dialog.GetDlgItem(kList));
    list.SetItemData(list.AddString("Red"), RGB(255, 0, 0));
    CRect row;
    list.GetItemRect(0, row);
    EXPECT_EQ(drive::Pixel(list, {row.left + row.Height() / 2, row.CenterPoint().y}), RGB(255, 0, 0));

    list.SetFocus();
    for (const char* key : {"Insert", "Delete", "e", "x", "v"}) drive::Key(key);
    const std::vector<UINT> expected{CLineListBox::kAdd, CLineListBox::kRemove, CLineListBox::kEdit, CLineListBox::kRemoveAll};
    PumpFor(5000, [&] { return dialog.commands.size() >= expected.size(); });
    EXPECT_EQ(dialog.commands, expected);
}
