// The few things that the toolkit does only through its private headers, which may change with each of its releases.
#pragma once
#include <QRect>
#include <QVector>

class QEvent;
class QKeyEvent;
class QMenu;
class QObject;
class QWindow;

namespace toolkit {
void PlaceMenuItems(const QMenu& menu, const QVector<QRect>& places); // until the toolkit places them its own way again
void DeliverPastApplicationFilters(QObject& receiver, QEvent& event); // from within one of them; filters of the receiver still see it
void ScaleWindows(double factor);                                     // unless the user's environment has chosen another
void SetScreen(const QRect& place);                                   // of a program without a display
void SetWindowPlace(QWindow& window, const QRect& place);             // as if the display had put it there
void DeclineKeys(QWindow& window);                                    // that an X11 desktop would offer when another window closes
void TakeKeys(QWindow& window);            // some X11 desktops believe that one which declined them has them already, since it was clicked
void TakeKeysBack(QWindow& window);        // from a window that it owns, which an X11 desktop has just given them by a click
void HearPresses();                        // of the mouse's buttons, anywhere on an X11 desktop, as native events from now on
bool IsLeftPress(const void* nativeEvent); // one of these
enum class WindowPart { Frame, Whole };    // the first is what an X11 desktop has put around it
bool IsMouseOn(QWindow& window, WindowPart part);
void StackBelow(QWindow& window, QWindow& other); // on an X11 desktop
void MarkAsDialog(QWindow& window);               // for the suite's other programs
bool IsActive(const QWindow& window);             // as an X11 desktop sees it
bool IsOverActiveDialog(const QWindow& window);   // over the marked one that has the keys, in whichever program
char LatinLetter(const QKeyEvent& event); // the key's "A" to "Z" on the user's other keyboards, when this one writes another script; or 0
} // namespace toolkit
