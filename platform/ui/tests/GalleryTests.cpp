#include "platform/core/include/Services.h"
#include "platform/ui/include/CommandTable.h"
#include "platform/ui/include/FrameWnd.h"
#include "platform/ui/include/Menu.h"
#include "platform/ui/include/PropertySheet.h"
#include "platform/ui/include/TestDriver.h"
#include "platform/ui/include/WinApp.h"
#include "platform/ui/window/Gallery.h"
#include "tests/support/TestHome.h"

#include <gmock/gmock.h>

#include <filesystem>

using testing::Contains;
using testing::UnorderedElementsAre;

namespace {

class Gallery : public testing::Test {
protected:
    Gallery() { setenv("RAVOLT_PICTURES", m_folder.c_str(), 1); }
    ~Gallery() override {
        unsetenv("RAVOLT_PICTURES");
        std::filesystem::remove_all(m_folder);
    }
    std::vector<std::string> Kept() const {
        std::vector<std::string> names;
        for (const auto& file : std::filesystem::directory_iterator(m_folder)) names.push_back(file.path().filename());
        return names;
    }
    const std::string m_folder = TestHome::Folder() + "pictures";
};

const DlgRow kRows[] = {dlg::Label(100, "Some text")};

constexpr UINT kMenu = 4712, kHandled = 701, kUnhandled = 702;
constexpr MenuRow kMenuRows[] = {
    menu::Popup("&Chart"), menu::Item(kHandled, "Grid"), menu::Popup("More"), menu::Item(kUnhandled, "Lines"), menu::End(), menu::End()};
const MenuTable s_menu(kMenu, kMenuRows);

} // namespace

TEST_F(Gallery, KeepsDialogsPagesAndBoxesAsTheyClose) {
    CDialog modal(11, "Order / Entry...", kRows), modeless(12, "Watch", kRows);
    drive::OnNextDialog(11, [](CDialog&) { EXPECT_TRUE(drive::CloseDialog()); });
    modal.DoModal();
    modeless.Create();
    modeless.DestroyWindow();

    CPropertySheet sheet("Settings");
    CPropertyPage first(21, "Fonts", kRows), second(22, "Colors", kRows);
    sheet.AddPage(first);
    sheet.AddPage(second);
    drive::OnNextDialog(21, [](CDialog&) { EXPECT_TRUE(drive::CloseDialog()); });
    sheet.DoModal();

    drive::OnNextMessageBox(IDNO);
    EXPECT_EQ(AfxMessageBox("Save it?", MB_YESNO), IDNO);
    EXPECT_THAT(Kept(), UnorderedElementsAre("11-Order-Entry.png", "12-Watch.png", "21-Settings-Fonts.png", "22-Settings-Colors.png",
                                             "box-Save-it.png"));
}

TEST(CommandTable, RefusesANumberThatIsTaken) {
    constexpr CommandRow kFirst[] = {{990001, "First", ""}}, kSecond[] = {{990001, "Second", ""}};
    const CommandTable first(kFirst);
    EXPECT_THROW(CommandTable{kSecond}, std::logic_error);
}

TEST_F(Gallery, MenusAreListedAndKeptAsTheUserWouldFindThem) {
    class Frame : public CFrameWnd {
    public:
        Frame() {
            BindCommand(kHandled, kHandled, CN_COMMAND, [](UINT) { return TRUE; });
        }
    };
    CWinApp app("Gallery");
    auto* frame = new Frame; // belongs to its window
    ASSERT_TRUE(frame->LoadFrame(kMenu));
    app.m_pMainWnd = frame;
    EXPECT_EQ(drive::Menu(kMenu), (std::vector<std::string>{"&Chart", "  701\tGrid\tenabled", "  More", "    702\tLines\tdisabled"}));
    drive::KeepMenus();
    EXPECT_THAT(Kept(), Contains("menu-4712-Chart-More.png"));
    app.m_pMainWnd = nullptr;
    frame->DestroyWindow();
}
