// Keys that were typed on behind a menu's letter while the program was busy. They come before the menu's command has run, but are meant for
// what that opens.
#pragma once

class QEvent;
class QObject;

bool IsHeldBehindMenu(const QObject& object, const QEvent& event); // true: the key comes again

// While a menu is open in a loop of its own, whose command comes only behind that.
class KeysAwaitCommand {
public:
    KeysAwaitCommand();
    ~KeysAwaitCommand(); // the command has been posted
    KeysAwaitCommand(const KeysAwaitCommand&) = delete;
    KeysAwaitCommand& operator=(const KeysAwaitCommand&) = delete;
};
