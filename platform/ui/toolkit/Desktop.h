// What the toolkit leaves to an X11 desktop: who has the keys, where a press goes, which window lies over which. Elsewhere nothing happens.
#pragma once

class QWindow;

namespace desktop {
void DeclineKeys(QWindow& window);         // that it would offer when another window closes
void TakeKeys(QWindow& window);            // some believe that one which declined them has them already, since it was clicked
void TakeKeysBack(QWindow& window);        // from a window that it owns, which has just been given them by a click
void HearPresses(bool hears);              // of the mouse's buttons, anywhere, as native events
bool IsLeftPress(const void* nativeEvent); // one of these
bool IsLeftRelease(const void* nativeEvent);
enum class WindowPart { Frame, Whole }; // the first is what the desktop has put around it
bool IsMouseOn(QWindow& window, WindowPart part);
void StackBelow(QWindow& window, QWindow& other);
void TellModal(QWindow& dialog);    // once it shows
void MarkAsDialog(QWindow& window); // for the suite's other programs
bool IsActive(const QWindow& window);
bool IsOverActiveDialog(const QWindow& window); // over the marked one that has the keys, in whichever program
} // namespace desktop
