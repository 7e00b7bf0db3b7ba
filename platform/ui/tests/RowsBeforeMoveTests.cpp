// Which rows a click means behind a move, by what the hand did meanwhile.
#include "platform/qt.h"
#include "platform/ui/include/RowsBeforeMove.h"

#include <QCoreApplication>
#include <QCursor>
#include <QMouseEvent>
#include <QWidget>

#include <gtest/gtest.h>

namespace {

using Rows = std::vector<char>;

constexpr DWORD kHandRests = 750, kHasReacted = 210, kGoesThere = 200; // ms

void MoveHand(QPoint by = {20, 10}) {
    static QWidget window;
    const QPoint to = QCursor::pos() + by;
    QCursor::setPos(to);
    QMouseEvent event(QEvent::MouseMove, to, to, Qt::NoButton, Qt::NoButton, Qt::NoModifier);
    QCoreApplication::sendEvent(&window, &event);
}

Rows Meant(const RowsBeforeMove<char>& rows) { return rows.MeantByClick() ? *rows.MeantByClick() : Rows{}; }

} // namespace

TEST(RowsBeforeMove, AHandOnItsWayMeansWhatStoodThereAsItSetOut) {
    RowsBeforeMove<char> rows;
    EXPECT_EQ(Meant(rows), Rows{});
    Sleep(kHandRests);
    MoveHand();
    rows.Keep({'a', 'b'});
    MoveHand();
    rows.Keep({'n', 'a'}); // too soon behind the first one for another aim
    MoveHand();
    EXPECT_EQ(Meant(rows), (Rows{'a', 'b'}));
    EXPECT_EQ(*rows.BeforeLastMove(), (Rows{'n', 'a'}));
    rows.Forget();
    EXPECT_EQ(Meant(rows), Rows{});
    EXPECT_TRUE(rows.HaveJustMoved());
}

TEST(RowsBeforeMove, OneThatSetsOutBehindTheMoveHasSeenIt) {
    Sleep(kHandRests);
    RowsBeforeMove<char> rows;
    RowsBeforeMove<char, 5000> longer;
    rows.Keep({'a', 'b'});
    longer.Keep({'a', 'b'});
    EXPECT_EQ(Meant(rows), (Rows{'a', 'b'})); // by a hand that rests on its row
    Sleep(kHasReacted);
    MoveHand({2, -1});
    EXPECT_TRUE(longer.MeantByClick()); // and moves the mouse a little as it presses
    MoveHand();
    EXPECT_EQ(Meant(rows), (Rows{'a', 'b'})) << "no hand is there as soon as it sets out";
    Sleep(kGoesThere);
    EXPECT_EQ(Meant(rows), Rows{});
    EXPECT_TRUE(rows.HaveJustMoved());
}

TEST(RowsBeforeMove, OneThatRestsHasSeenItAfterAWhile) {
    RowsBeforeMove<char> rows;
    RowsBeforeMove<char, 5000> longer;
    rows.Keep({'a'});
    longer.Keep({'a'});
    Sleep(kHandRests);
    EXPECT_EQ(Meant(rows), Rows{});
    EXPECT_TRUE(longer.MeantByClick());
}
