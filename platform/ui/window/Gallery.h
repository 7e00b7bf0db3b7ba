// With RAVOLT_PICTURES=<folder> every dialog, page, message box and menu leaves its picture there as it closes, named by number and title.
// Without the variable these calls do nothing, except that a program driven without a display gets the pictures' screen too.
#pragma once
#include <string>

class CWnd;
class QDialog;
class QWidget;

namespace gallery {
bool IsOpen();
void SetUpScreen();                     // at the start
void FillScreen(QWidget& maximized);    // the toolkit goes on by its own screen's size
void KeepDialog(CWnd& window);          // when it is a dialog on the screen; a sheet is named after its open page
void KeepWhenFinished(QDialog& dialog); // one of the toolkit's own
void Keep(QWidget& widget, const std::string& name);
} // namespace gallery
