// The few things that the toolkit does only through its private headers, which may change with each of its releases.
#pragma once
#include <QRect>
#include <QVector>

class QEvent;
class QKeyEvent;
class QMenu;
class QObject;
class QWindow;
struct xcb_connection_t;

namespace toolkit {
void PlaceMenuItems(const QMenu& menu, const QVector<QRect>& places); // until the toolkit places them its own way again
void DeliverPastApplicationFilters(QObject& receiver, QEvent& event); // from within one of them; filters of the receiver still see it
void ScaleWindows(double factor);                                     // unless the user's environment has chosen another
void SetScreen(const QRect& place);                                   // of a program without a display
void SetWindowPlace(QWindow& window, const QRect& place);             // as if the display had put it there
xcb_connection_t* Display();                                          // if it is one of X11
QRect PixelsOnDisplay(const QWindow& window);                         // with its frame
char LatinLetter(const QKeyEvent& event); // the key's "A" to "Z" on the user's other keyboards, when this one writes another script; or 0
} // namespace toolkit
