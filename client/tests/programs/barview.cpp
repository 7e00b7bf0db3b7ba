// A window with the bars of an expression: the smallest host that shows something.
//     barview <expression> <address of a running Daskel> [picture]
// as in `barview XYZ,5 127.0.0.1`. It has no account, so a data server would refuse it.
// Type another expression and Enter to see that; the arrow keys scroll. With a picture's name it saves the window once the bars are
// there, and ends.
#include "platform/core/include/Text.h"
#include "platform/ui/include/DC.h"
#include "platform/ui/include/TestDriver.h"
#include "platform/ui/include/WinApp.h"
#include "platform/ui/include/Wnd.h"
#include "tests/support/ClientHost.h"

#include <cstdio>

namespace {

constexpr int kBarWidth = 7, kPriceWidth = 70, kTimeHeight = 20;
constexpr COLORREF kUp = 0x30A030, kDown = 0x3030D0, kGrid = 0xE4E4E4;

struct Bar {
    double open = 0, high = 0, low = 0, close = 0;
};

class BarWindow : public CWnd, ITRecSetSink {
public:
    explicit BarWindow(ClientHost& host) : m_host(host) {}
    bool Open(const std::string& request) {
        TRecordSet* set = m_host.CreateRecordSet(request.c_str());
        if (!set) return false;
        Close();
        m_set = set;
        m_set->SetSink(this);
        m_set->Init(BarCount(), 0);
        m_typed.clear();
        Invalidate();
        return true;
    }
    void Close() { pArkwellClient->DeleteTRecordSet(std::exchange(m_set, nullptr)); }
    bool IsFilled() const { // also with the unit of its prices
        int32_t first = 0, last = 0;
        Bar bar;
        return m_set && !m_set->IsRequestPending() && m_set->GetRecRange(&first, &last) && Read(last, bar) && m_set->GetPriceType(0) != 255;
    }

private:
    int BarCount() const { return std::max((GetClientRect().Width() - kPriceWidth) / kBarWidth, 1); }
    bool Read(int32_t record, Bar& bar) const {
        const auto read = [&](const char* field, double& value) { return m_set->GetRecDouble(record, m_set->GetFieldIx(field), &value); };
        return read("Open", bar.open) && read("High", bar.high) && read("Low", bar.low) && read("Close", bar.close);
    }
    std::string Title() const {
        char title[128] = "", interval[64] = "";
        if (m_set) m_set->GetTitle(title, sizeof title);
        if (m_set) m_set->GetIntervalString(interval, sizeof interval, true);
        return std::string(title) + interval;
    }
    std::string PriceText(double price) const {
        char text[32] = "";
        pArkwellClient->PriceDoubleToBuff(price, m_set->GetPriceType(m_set->GetFieldIx("Close")), text, sizeof text);
        return text;
    }
    std::string TimeText(int32_t record) const {
        uint32_t time = 0;
        if (!m_set->GetETime(record, TRecordSet::OpenTime, &time)) return "";
        int year, month, day, hours, minutes;
        pArkwellClient->GetYMD(time, &year, &month, &day);
        pArkwellClient->GetHMS(time, &hours, &minutes, nullptr);
        return m_set->GetIntervalDWord() < ETime::kDay ? Format("%d/%d %02d:%02d", month, day, hours, minutes)
                                                       : Format("%d/%d/%d", month, day, year);
    }

    void OnChange(TRecordSet*, int, int32_t, int32_t) override { Invalidate(); }
    void OnSize(UINT kind, int cx, int cy) override {
        CWnd::OnSize(kind, cx, cy);
        if (m_set) m_set->SetNRecs(BarCount(), true);
    }
    void OnKeyDown(UINT key, UINT repeat, UINT flags) override {
        if (m_set && (key == VK_LEFT || key == VK_RIGHT)) m_set->Scroll(key == VK_LEFT ? -10 : 10, true);
        Invalidate();
        CWnd::OnKeyDown(key, repeat, flags);
    }
    void OnChar(UINT character, UINT, UINT) override {
        if (character == '\r') {
            if (!Open(m_typed)) m_typed += " is unknown";
        } else if (character == '\b') {
            if (!m_typed.empty()) m_typed.pop_back();
        } else if (character >= ' ') {
            m_typed += char(character);
        }
        Invalidate();
    }
    void OnPaint() override {
        CPaintDC dc(this);
        const CRect all = GetClientRect();
        dc.FillSolidRect(all, 0xFFFFFF);
        int32_t first = 0, last = 0;
        if (m_set && m_set->GetRecRange(&first, &last)) {
            m_set->EnterRead();
            DrawBars(dc, all, first, last);
            m_set->LeaveRead();
        }
        dc.TextOut(8, 4, m_typed.empty() ? Title() : m_typed);
    }
    void DrawBars(CDC& dc, const CRect& all, int32_t first, int32_t last) {
        const double high = m_set->GetMaxDoubleInField(m_set->GetFieldIx("High")),
                     low = m_set->GetMinDoubleInField(m_set->GetFieldIx("Low"));
        const int top = 30, bottom = all.bottom - kTimeHeight - 10, right = all.right - kPriceWidth;
        const auto y = [&](double price) { return high > low ? top + int((high - price) / (high - low) * (bottom - top)) : bottom / 2; };
        dc.SetBkMode(TRANSPARENT);
        for (int i = 0; i <= 5; ++i) {
            const double price = low + (high - low) * i / 5;
            dc.FillSolidRect({0, y(price), right, y(price) + 1}, kGrid);
            dc.TextOut(right + 6, y(price) - 7, PriceText(price));
        }
        for (int32_t record = first; record <= last; ++record) {
            const int x = right - (last - record + 1) * kBarWidth;
            if ((last - record) % 20 == 10) {
                dc.FillSolidRect({x + 2, top, x + 3, bottom + 10}, kGrid);
                dc.TextOut(x - 30, bottom + 12, TimeText(record));
            }
            Bar bar;
            if (!Read(record, bar)) continue;
            const COLORREF color = bar.close < bar.open ? kDown : kUp;
            dc.FillSolidRect({x + 2, y(bar.high), x + 3, y(bar.low) + 1}, color);
            dc.FillSolidRect({x, y(std::max(bar.open, bar.close)), x + 5, y(std::min(bar.open, bar.close)) + 1}, color);
        }
    }

    ClientHost& m_host;
    TRecordSet* m_set = nullptr;
    std::string m_typed;
};

} // namespace

int main(int argc, char** argv) {
    if (argc < 3) return std::fprintf(stderr, "barview <expression> <address of a running Daskel> [picture]\n"), 2;
    CWindowApplication application(argc, argv);
    ClientHost host(argv[2]);
    BarWindow window(host);
    window.Create("", "Bars", WS_OVERLAPPEDWINDOW | WS_VISIBLE, {100, 100, 900, 550}, nullptr);
    int result = 0;
    if (!host.Connect() || !window.Open(argv[1])) {
        const bool noAnswer = pArkwellClient->WasRefusedForNow();
        std::fprintf(stderr, noAnswer ? "No bars for %s: no Daskel answers at %s\n" : "No bars for %s\n", argv[1], argv[2]);
        result = 1;
    } else if (argc > 3) {
        result = !PumpFor(20000, [&] { return window.IsFilled(); });
        window.UpdateWindow();
        result |= !drive::Picture(argv[3], &window);
    } else {
        PumpFor(INFINITE, [&] { return !window.m_hWnd; });
    }
    window.Close();
    host.Close();
    return result;
}
