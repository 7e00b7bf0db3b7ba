// Drawing on a window's surface beside the toolkit's own painter on a picture of the same kind. Ours may cost at most 1.5 times as much;
// a window of 1920 x 1080 full of lines must be painted and shown in under 16 ms.
#include "platform/ui/drawing/PixelImage.h"
#include "platform/ui/drawing/ToolkitDC.h"
#include "platform/ui/include/Wnd.h"
#include "platform/ui/style/Style.h"

#include <QPainter>

#include <benchmark/benchmark.h>

namespace {

constexpr int kWidth = 1920, kHeight = 1080;

std::shared_ptr<PixelImage> Surface() {
    auto image = std::make_shared<PixelImage>();
    image->Resize(kWidth, kHeight);
    image->onChange = [] {};
    return image;
}

struct Shape {
    int x, y, cx, cy;
};
const std::vector<Shape>& Shapes() {
    static const std::vector<Shape> shapes = [] {
        std::vector<Shape> s;
        unsigned seed = 1;
        const auto next = [&](int range) { return int((seed = seed * 1103515245 + 12345) >> 8) % range; };
        for (int i = 0; i < 2000; ++i) s.push_back({next(kWidth - 200), next(kHeight - 200), 1 + next(120), 1 + next(120)});
        return s;
    }();
    return shapes;
}

void FillOurs(benchmark::State& state) {
    CImageDC dc(Surface());
    CBrush brush(0x806040);
    for (auto _ : state)
        for (const Shape& s : Shapes()) dc.FillRect({s.x, s.y, s.x + s.cx, s.y + s.cy}, &brush);
}
void FillToolkit(benchmark::State& state) {
    QImage image(kWidth, kHeight, QImage::Format_RGB32);
    QPainter painter(&image);
    for (auto _ : state)
        for (const Shape& s : Shapes()) painter.fillRect(s.x, s.y, s.cx, s.cy, QColor(0x406080));
}

void LinesOurs(benchmark::State& state) {
    CImageDC dc(Surface());
    CPen pen(PS_SOLID, 1, 0x806040);
    dc.SelectObject(&pen);
    for (auto _ : state)
        for (const Shape& s : Shapes()) dc.MoveTo(s.x, s.y), dc.LineTo(s.x + s.cx, s.y + s.cy);
}
void LinesToolkit(benchmark::State& state) {
    QImage image(kWidth, kHeight, QImage::Format_RGB32);
    QPainter painter(&image);
    painter.setPen(QPen(QColor(0x406080), 1));
    for (auto _ : state)
        for (const Shape& s : Shapes()) painter.drawLine(s.x, s.y, s.x + s.cx, s.y + s.cy);
}

void TextOurs(benchmark::State& state) {
    CImageDC dc(Surface());
    dc.SetBkMode(TRANSPARENT);
    for (auto _ : state)
        for (const Shape& s : Shapes()) dc.TextOut(s.x, s.y, "1234.50 XYZ");
}
void TextToolkit(benchmark::State& state) {
    QImage image(kWidth, kHeight, QImage::Format_RGB32);
    QPainter painter(&image);
    painter.setFont(InterfaceFont());
    for (auto _ : state)
        for (const Shape& s : Shapes()) painter.drawText(s.x, s.y + 13, QStringLiteral("1234.50 XYZ"));
}

class LinesWindow : public CWnd {
    void OnPaint() override {
        CPaintDC dc(this);
        CPen pens[] = {{PS_SOLID, 1, 0x806040}, {PS_SOLID, 1, 0xFFFFFF}};
        for (int x = 0; x < kWidth; ++x) {
            dc.SelectObject(&pens[x & 1]);
            dc.MoveTo(x, 0);
            dc.LineTo(kWidth - x, kHeight);
        }
    }
};
void WindowFullOfLines(benchmark::State& state) {
    LinesWindow window;
    window.Create("", "", WS_POPUP | WS_VISIBLE, {0, 0, kWidth, kHeight}, nullptr);
    PumpFor(50);
    for (auto _ : state) {
        window.Invalidate(FALSE);
        window.UpdateWindow();
    }
}

} // namespace

BENCHMARK(FillOurs)->Unit(benchmark::kMicrosecond);
BENCHMARK(FillToolkit)->Unit(benchmark::kMicrosecond);
BENCHMARK(LinesOurs)->Unit(benchmark::kMicrosecond);
BENCHMARK(LinesToolkit)->Unit(benchmark::kMicrosecond);
BENCHMARK(TextOurs)->Unit(benchmark::kMicrosecond);
BENCHMARK(TextToolkit)->Unit(benchmark::kMicrosecond);
BENCHMARK(WindowFullOfLines)->Unit(benchmark::kMillisecond);
