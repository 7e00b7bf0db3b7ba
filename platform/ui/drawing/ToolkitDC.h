// Contexts for the layer's own use: over a piece of a toolkit control, and over a printer.
#pragma once
#include "platform/ui/include/DC.h"

#include <QFont>
#include <QRect>

#include <functional>

class QPainter;
class QPrinter;
struct PixelImage;

// `draw` gets a context whose origin is the area's corner and whose pixels hold `ground`; the result is put through the painter.
void DrawThroughDC(QPainter& painter, const QRect& area, COLORREF ground, const std::function<void(CDC&)>& draw);

// Draws on any image: tests, pictures of windows.
class CImageDC : public CDC {
public:
    explicit CImageDC(std::shared_ptr<PixelImage> image);
};

// A context over a printer or a page of preview. The owner begins and ends its pages through StartPage and EndPage.
class CPrinterDC : public CDC {
public:
    explicit CPrinterDC(std::shared_ptr<QPrinter> printer);
    ~CPrinterDC() override;
    QPrinter& Printer() const { return *m_printer; }
    int StartDoc(const std::string& title) override;
    int StartPage() override;
    int EndPage() override;
    int EndDoc() override;
    int AbortDoc() override;

private:
    struct Pages;
    std::shared_ptr<QPrinter> m_printer;
    std::unique_ptr<Pages> m_pages;
};

QFont ToolkitFont(const CFont& font); // the same face and size as the glyphs of the layer
