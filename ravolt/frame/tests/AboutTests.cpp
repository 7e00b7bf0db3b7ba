// The about box with its credits, and the tips.
#include "platform/core/include/File.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/TestDriver.h"
#include "ravolt/base/NamedUrls.h"
#include "ravolt/base/Profile.h"
#include "ravolt/base/commands.h"
#include "ravolt/frame/about/AboutDialog.h"
#include "ravolt/frame/about/CreditsCtrl.h"
#include "ravolt/frame/about/TipOfTheDay.h"
#include "ravolt/tests/QuietFrame.h"

#include <gmock/gmock.h>
#include <set>

using namespace testing;

static LOGFONT FontOf(const CreditsLook& look) {
    LOGFONT font;
    look.font.GetLogFont(font);
    return font;
}

TEST(Credits, MarkupNestsAndIgnoresWhatItCannotUse) {
    const auto pieces =
        LayOutCredits("<FONT Size='1999' style=\"b\" color='1,2,259' align='right'>a<font size='2000' style='-Bi' color='1,2'>b"
                      "</font><br></font></font><x y>c<a href='a=b' color='none'>d</a><hr><hr size='3'><font size='",
                      5000)
            .pieces;
    ASSERT_THAT(pieces, SizeIs(6));
    EXPECT_EQ(FontOf(pieces[1].look).lfHeight, -1999);
    EXPECT_GT(FontOf(pieces[0].look).lfWeight, FontOf(pieces[1].look).lfWeight);
    EXPECT_TRUE(FontOf(pieces[1].look).lfItalic);
    EXPECT_EQ(pieces[1].look.color, RGB(1, 2, 3));
    EXPECT_EQ(pieces[1].rect.right, 5000);
    EXPECT_EQ(FontOf(pieces[2].look).lfHeight, -12);
    EXPECT_EQ(pieces[3].link, "a=b");
    EXPECT_EQ(pieces[3].hoverLook.color, kNoColor);
    EXPECT_EQ(pieces[4].rect.Width(), 4900);
    EXPECT_EQ(pieces[5].rect.Size(), (CSize{4990, 3}));
    EXPECT_EQ(LayOutCredits("a\n\nb", 100).height, 3 * LayOutCredits("a", 100).height);
}

TEST(Credits, APathIsOnlyText) {
    QuietFrame quiet;
    Globals().m_bDaskelVersionKnown = 1;
    Globals().m_sDaskelPath = "/a&lt;<a href='http://evil.example'>b";
    std::vector<std::string> texts, links;
    for (const CreditsPiece& piece : LayOutCredits(CDlgAbout::Credits(), 400).pieces)
        (piece.link.empty() ? texts : links).push_back(piece.text);
    EXPECT_THAT(texts, Contains("Path: " + Globals().m_sDaskelPath));
    EXPECT_THAT(links, SizeIs(2));
}

TEST(Credits, LinksAreHitWhereverTheyWereDragged) {
    QuietFrame quiet;
    drive::OnNextDialog(100, [](CDialog& about) {
        EXPECT_FALSE(about.GetDlgItem(1334)->IsWindowEnabled());
        auto& credits = static_cast<CCreditsCtrl&>(*about.GetDlgItem(2466));
        const int middle = credits.GetClientRect().Width() / 2;
        credits.SetDataString("short"); // which brings it back to the top
        credits.SetDataString("<a href='top'>link</a><vspace size='2000'>");
        EXPECT_EQ(credits.LinkAt({middle, 5}), "top");
        credits.SendMessage(WM_LBUTTONDOWN, 0, MAKELONG(5, 100));
        credits.SendMessage(WM_MOUSEMOVE, 0, MAKELONG(5, 150)); // downward: the end comes in above the beginning
        EXPECT_EQ(credits.LinkAt({middle, 5}), "");
        EXPECT_EQ(credits.LinkAt({middle, 55}), "top");
        about.EndDialog(IDOK);
    });
    quiet.Command(ID_APP_ABOUT);
}

TEST(Tips, AreParagraphsUpToTwoEmptyLines) {
    const auto tips = [](const char* text) {
        EXPECT_TRUE(WriteWholeFile(GetProgramFolder() + "tips.unf", text));
        return CTipOfTheDay::LoadTips();
    };
    EXPECT_THAT(tips(" one\r\nmore \n\ntwo"), ElementsAre("one \r\nmore \r\n", "two \r\n"));
    EXPECT_THAT(tips("one\n\n\ntwo\n"), SizeIs(1));
    EXPECT_THAT(tips("\none\n"), ElementsAre(StartsWith("Your mission"), _, _));
    DeleteFile(GetProgramFolder() + "tips.unf");
}

TEST(Tips, NextGoesThroughAllAndCloseKeepsTheSwitch) {
    QuietFrame quiet;
    ASSERT_TRUE(WriteWholeFile(GetProgramFolder() + "tips.unf", "one\n\ntwo\n\nthree\n\nfour\n\nfive"));
    drive::OnNextDialog(592, [](CDialog& dialog) {
        for (int round = 0; round < 3; ++round) {
            std::set<std::string> seen;
            for (int i = 0; i < 5; ++i) {
                seen.insert(drive::Get(dialog, 1014));
                drive::Click(dialog, 1718);
            }
            EXPECT_THAT(seen, SizeIs(5));
        }
        drive::Click(dialog, 1714);
        drive::Click(dialog, IDOK);
    });
    quiet.Command(ID_TIP_OF_THE_DAY);
    DeleteFile(GetProgramFolder() + "tips.unf");
    EXPECT_EQ(GetProfileIntById("TipOfTheDay", "Enabled", 0), 1);
    WriteProfileIntById("TipOfTheDay", "Enabled", 0);
}
