// Keys of fingers in a hurry: they bounce, overlap, or stay on Ctrl and Alt.
#pragma once
#include <QString>

class QKeyEvent;
class QWidget;

bool IsRepeated(const QKeyEvent& event); // a held key's, or a bouncing one's that would remove something
bool IsBounce(const QWidget& widget, const QKeyEvent& event);
// What the key writes although Ctrl or Alt is still down, or nothing.
QString NumberIn(const QWidget& widget, const QKeyEvent& event);
QString LetterBehindCommand(const QKeyEvent& event);
