// Between the toolkit's keys and those of messages.
#pragma once
#include "platform/ui/include/Wnd.h"

#include <QString>
#include <Qt>

class QKeyEvent;

constexpr Qt::KeyboardModifiers kCommandKeys = Qt::ControlModifier | Qt::AltModifier;

UINT KeyFromQt(int key, Qt::KeyboardModifiers modifiers, quint32 place); // a place of 0 is unknown
int KeyToQt(UINT key);

std::vector<uint32_t> CharactersOf(const QString& text); // as WM_CHAR brings them (LetterOf)
// Commands have Latin letters, also while the keyboard writes Greek, Hebrew or Cyrillic ones. The toolkit sees to it only with Ctrl.
char LatinLetterOf(const QKeyEvent& event); // 0 if the key writes one itself
QString TextOfLatin(char letter, const QKeyEvent& event);
