// When Delete asks. It removes the row in the frame at once while the user clearly means that one. Each of these makes it doubtful, and
// then he is asked by name, as he is when a position or comments would go with the row.
#pragma once

enum class Doubt {
    None,

    // Since he chose the row he has done something else that the key may be meant for.
    OtherSymbol, // typed one, or clicked it in another window: the expression bar names that now
    Typed,       // in the expression bar, for a chart, or from another list; he may mean that, or the interval marked in the bar
    NotFound,    // typed a symbol that was refused, so the row still has its old one
    TextClosed,  // opened its symbol's text, which has just closed by itself; he may want to empty that
    NewRows,     // added some, and may want to take them back
    NewColumn,   // likewise
    KeptColumn,  // answered No to its deletion, perhaps by mistake
    OtherCell,   // pressed a title, or a key that chooses another cell or a whole row in tables

    // He has never chosen the row that is in the frame now.
    RowGone,   // the chosen one has left, and another stands in its place
    OtherKind, // a stock has come up for a deleted divider, say: he has only taken that back, or come to the end of a group
    Sorted,    // he has pressed a title since it came up for a deleted one, and a sort takes it elsewhere

    // His hands were elsewhere. That is a doubt about keys only; a menu's command means the row.
    NothingChosen, // since the workspace was opened
    OtherProgram,  // he has come back from one, or from a dialog that is still open
    Notice,        // an alert has fired, and he may mean its dialog, which has come up without the keys
    OtherWindow,   // he has clicked or scrolled there, or in a menu, which may have lain over the rows, or points at a dialog
    ChartLine,     // his mouse points at a chart's line or study, and there Delete would remove it
    AlertList,     // he has closed it, and gone on with the keys without a rest

    // He may not see what would go.
    OutOfSight, // the row was scrolled away until now, and he may mean what he saw instead
    Nameless,   // no column in sight says whose row it is
    JustCome,   // it came under the mouse just before his click
};
