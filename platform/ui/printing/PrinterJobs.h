// Printing for parts of the layer that draw on the toolkit's printer themselves.
#pragma once
#include <functional>
#include <string>

class CWnd;
class QPrinter;

void PrintWithToolkit(CWnd* parent, const std::function<bool(QPrinter&)>& print); // asks for the printer, and tells a failure
// True when the user has left the preview by its print button.
bool PreviewWithToolkit(CWnd* parent, const std::string& title, const std::function<void(QPrinter&)>& draw);
