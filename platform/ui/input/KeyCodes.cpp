#include "platform/ui/input/KeyCodes.h"

#include "platform/core/include/Characters.h"
#include "platform/core/include/Text.h"
#include "platform/qt.h"
#include "platform/ui/toolkit/PrivateCalls.h"

#include <QKeyEvent>

namespace {
struct KeyRow {
    int qt;
    UINT key;
};
constexpr KeyRow kKeys[] = {{Qt::Key_Backspace, VK_BACK},
                            {Qt::Key_Tab, VK_TAB},
                            {Qt::Key_Backtab, VK_TAB},
                            {Qt::Key_Return, VK_RETURN},
                            {Qt::Key_Enter, VK_RETURN},
                            {Qt::Key_Shift, VK_SHIFT},
                            {Qt::Key_Control, VK_CONTROL},
                            {Qt::Key_Alt, VK_MENU},
                            {Qt::Key_AltGr, VK_MENU},
                            {Qt::Key_Pause, VK_PAUSE},
                            {Qt::Key_CapsLock, VK_CAPITAL},
                            {Qt::Key_Escape, VK_ESCAPE},
                            {Qt::Key_Space, VK_SPACE},
                            {Qt::Key_PageUp, VK_PRIOR},
                            {Qt::Key_PageDown, VK_NEXT},
                            {Qt::Key_End, VK_END},
                            {Qt::Key_Home, VK_HOME},
                            {Qt::Key_Left, VK_LEFT},
                            {Qt::Key_Up, VK_UP},
                            {Qt::Key_Right, VK_RIGHT},
                            {Qt::Key_Down, VK_DOWN},
                            {Qt::Key_Print, VK_SNAPSHOT},
                            {Qt::Key_Insert, VK_INSERT},
                            {Qt::Key_Delete, VK_DELETE},
                            {Qt::Key_Meta, VK_LWIN},
                            {Qt::Key_Menu, VK_APPS},
                            {Qt::Key_NumLock, VK_NUMLOCK},
                            {Qt::Key_ScrollLock, VK_SCROLL},
                            {Qt::Key_Semicolon, VK_OEM_1},
                            {Qt::Key_Colon, VK_OEM_1},
                            {Qt::Key_Equal, VK_OEM_PLUS},
                            {Qt::Key_Plus, VK_OEM_PLUS},
                            {Qt::Key_Comma, VK_OEM_COMMA},
                            {Qt::Key_Less, VK_OEM_COMMA},
                            {Qt::Key_Minus, VK_OEM_MINUS},
                            {Qt::Key_Underscore, VK_OEM_MINUS},
                            {Qt::Key_Period, VK_OEM_PERIOD},
                            {Qt::Key_Greater, VK_OEM_PERIOD},
                            {Qt::Key_Slash, VK_OEM_2},
                            {Qt::Key_Question, VK_OEM_2},
                            {Qt::Key_QuoteLeft, VK_OEM_3},
                            {Qt::Key_AsciiTilde, VK_OEM_3},
                            {Qt::Key_BracketLeft, VK_OEM_4},
                            {Qt::Key_BraceLeft, VK_OEM_4},
                            {Qt::Key_Backslash, VK_OEM_5},
                            {Qt::Key_Bar, VK_OEM_5},
                            {Qt::Key_BracketRight, VK_OEM_6},
                            {Qt::Key_BraceRight, VK_OEM_6},
                            {Qt::Key_Apostrophe, VK_OEM_7},
                            {Qt::Key_QuoteDbl, VK_OEM_7},
                            {Qt::Key_Exclam, '1'},
                            {Qt::Key_At, '2'},
                            {Qt::Key_NumberSign, '3'},
                            {Qt::Key_Dollar, '4'},
                            {Qt::Key_Percent, '5'},
                            {Qt::Key_AsciiCircum, '6'},
                            {Qt::Key_Ampersand, '7'},
                            {Qt::Key_Asterisk, '8'},
                            {Qt::Key_ParenLeft, '9'},
                            {Qt::Key_ParenRight, '0'}};
constexpr KeyRow kPad[] = {{Qt::Key_Asterisk, VK_MULTIPLY}, {Qt::Key_Plus, VK_ADD},      {Qt::Key_Minus, VK_SUBTRACT},
                           {Qt::Key_Period, VK_DECIMAL},    {Qt::Key_Comma, VK_DECIMAL}, {Qt::Key_Slash, VK_DIVIDE}};
} // namespace

// Digits go by their place, since the row writes other signs in many countries, and those lie elsewhere on other keyboards.
UINT KeyFromQt(int key, Qt::KeyboardModifiers modifiers, quint32 place) {
    constexpr quint32 kFirstDigit = 10; // the server's number of the key "1"; "0" comes behind "9"
    constexpr std::string_view kDigitRow = "1234567890";
    if (modifiers & Qt::KeypadModifier) {
        if (key >= Qt::Key_0 && key <= Qt::Key_9) return VK_NUMPAD0 + UINT(key - Qt::Key_0);
        for (const KeyRow& row : kPad)
            if (row.qt == key) return row.key;
    }
    if (place >= kFirstDigit && place - kFirstDigit < kDigitRow.size()) return UINT(kDigitRow[place - kFirstDigit]);
    if ((key >= Qt::Key_0 && key <= Qt::Key_9) || (key >= Qt::Key_A && key <= Qt::Key_Z)) return UINT(key);
    if (key >= Qt::Key_F1 && key <= Qt::Key_F24) return VK_F1 + UINT(key - Qt::Key_F1);
    for (const KeyRow& row : kKeys)
        if (row.qt == key) return place && IsDigit(row.key) ? 0 : row.key;
    return 0;
}

int KeyToQt(UINT key) {
    if (IsDigit(key) || IsUpper(key)) return int(key);
    if (key >= VK_F1 && key < VK_F1 + 24) return Qt::Key_F1 + int(key - VK_F1);
    if (key >= VK_NUMPAD0 && key <= VK_NUMPAD0 + 9) return Qt::Key_0 + int(key - VK_NUMPAD0);
    for (const KeyRow& row : kKeys)
        if (row.key == key) return row.qt;
    return Qt::Key_unknown;
}

std::vector<uint32_t> CharactersOf(const QString& text) {
    std::vector<uint32_t> characters;
    for (const QChar unit : text) {
        const std::string letter = FromQt(QString(unit));
        characters.push_back(letter.size() == 1 ? BYTE(letter[0]) : unit.unicode());
    }
    return characters;
}

char LatinLetterOf(const QKeyEvent& event) {
    const bool writesOther = event.key() > 0xFF && event.key() < Qt::Key_Escape;
    return writesOther ? toolkit::LatinLetter(event) : char(0);
}

QString TextOfLatin(char letter, const QKeyEvent& event) {
    const QChar text = QLatin1Char(letter);
    return event.modifiers() & Qt::ShiftModifier ? text : text.toLower();
}
