// Shows the pages before they are printed: leaf through them, look closer, print.
#pragma once
#include <QDialog>

#include <functional>

class QPrinter;

class PreviewDialog : public QDialog {
public:
    // `draw` runs all pages onto the printer it gets; `print` is the road to the real one.
    PreviewDialog(QPrinter& printer, QWidget* parent, std::function<void(QPrinter&)> draw, std::function<void()> print);
};
