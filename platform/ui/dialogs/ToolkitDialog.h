// Runs a dialog of the toolkit like the layer's own: only the windows that it belongs to are blocked.
#pragma once

class CWnd;
class QDialog;

int RunToolkitDialog(QDialog& dialog, CWnd* owner = nullptr); // without an owner: the main window's last active pop-up. QDialog's result
