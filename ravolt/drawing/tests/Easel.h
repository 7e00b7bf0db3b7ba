// A chart window to draw on, with the mouse and keys of its user.
#pragma once
#include "ECommon/StreamData.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/ui/drawing/PixelImage.h"
#include "platform/ui/include/Dialog.h"
#include "platform/ui/include/Pictures.h"
#include "platform/ui/include/TestDriver.h"
#include "ravolt/drawing/SettingGroups.h"
#include "ravolt/drawing/Tools.h"
#include "ravolt/panes/LineGroup.h"
#include "ravolt/tests/ChartWindow.h"

#include <fstream>
#include <gmock/gmock.h>

inline std::string ScratchFile() { return PathJoin(ProgramFolder(), "scratch"); }
inline std::string BytesOf(const std::string& path) {
    return {std::istreambuf_iterator<char>(std::ifstream(path, std::ios::binary).rdbuf()), {}};
}
inline void PutBytes(const std::string& path, const std::string& bytes) { std::ofstream(path, std::ios::binary) << bytes; }
inline std::string Written(const std::function<void(StreamData&)>& write) {
    EXPECT_TRUE(SaveStream(ScratchFile(), "The test's file", write));
    return BytesOf(ScratchFile());
}

class Easel : public ChartWindow {
public:
    static constexpr CPoint kPoints[] = {{260, 300}, {380, 180}, {460, 250}};

    Easel() {
        AllCharts().m_bMagnet = 0;
        Show();
    }
    ~Easel() {
        ChooseTool(ID_TOOL_POINTER);
        for (const ToolRow& row : ToolRows()) row.tool().SetDefaults(row.tool().Factory());
    }

    PaneLines& Lines(int pane = 0) { return view->GetPane(pane)->Lines(); }
    const ChartAxes& Axes(int pane = 0) { return Lines(pane).Axes(); }
    size_t Count(int pane = 0) { return Lines(pane).GetCurrentGroup() ? Lines(pane).GetCurrentGroup()->m_Lines.size() : 0; }
    CLine& Line(size_t index = 0, int pane = 0) { return *Lines(pane).GetCurrentGroup()->m_Lines.at(index); }
    CPoint PointOf(const CLine& line, int point) { return ToPixel(Axes().PlaceOf(line.GetPoint(point))); }

    void Send(UINT message, CPoint at, UINT flags = 0) { view->SendMessage(message, flags, MAKELONG(WORD(at.x), WORD(at.y))); }
    void Press(CPoint at, UINT flags = 0) {
        Send(WM_MOUSEMOVE, at, flags);
        Send(WM_LBUTTONDOWN, at, flags);
    }
    void Release(CPoint at, UINT flags = 0) {
        Send(WM_MOUSEMOVE, at, flags);
        Send(WM_LBUTTONUP, at, flags);
    }
    void Click(CPoint at, UINT flags = 0) {
        Press(at, flags);
        Release(at, flags);
    }
    void Drag(CPoint from, CPoint to, UINT flags = 0) {
        Press(from, flags);
        Release(to, flags);
    }
    void MoveNow(CPoint to) { // moves wait for a timer, or for the next button
        Send(WM_MOUSEMOVE, to);
        Lines().OnMouseMove(0, to);
    }
    CWnd* NoteField() { return view->GetDlgItem(500); }

    // By single clicks; the pointer is chosen again afterwards.
    void Place(UINT command, std::span<const CPoint> points = kPoints) {
        Command(command);
        for (const CPoint point : points.first(size_t(FindToolCommand(command)->points))) Click(point);
        if (NoteField()) NoteField()->SetWindowText("Support\r\nheld twice");
        Command(ID_TOOL_POINTER);
    }
    void Select(const CLine& line) {
        Click(PointOf(line, 0));
        for (const CPoint point : line.Layout(Axes()).Points())
            if (Lines().GetSelectedLine() != &line && Axes().Rect().PtInRect(point)) Click(point);
        ASSERT_EQ(Lines().GetSelectedLine(), &line);
    }
    void RunDialog(UINT command, UINT number, std::function<void(CDialog&)> use) {
        bool opened = false;
        drive::OnNextDialog(number, [&](CDialog& dialog) {
            opened = true;
            use(dialog);
        });
        Command(command);
        EXPECT_TRUE(opened) << number;
    }

    void ShowSeries(ScriptedRecords& series, const std::string& symbol = "NYSE:XYZ") {
        view->GetCurve()->SetRecordSet(series.MakeSet().release(), series.GetIntervalDWord() == ETime::kTicks);
        view->GetCurve()->Bind();
        Lines().SelectLineGroup(symbol + ",5");
        view->RefreshPanes(true);
        view->UpdateWindow();
    }
    template <class Records = ScriptedRecords> Records& AddSeries(uint32_t interval, double price = 50) {
        auto series = std::make_unique<Records>(session, interval);
        series->Add(ScriptedRecords::Bars(300, price));
        return static_cast<Records&>(*otherSeries.emplace_back(std::move(series)));
    }

    std::string Stored() {
        return Written([this](StreamData& stream) { Lines().SaveLineGroups(stream, true); });
    }
    void Restore(const std::string& bytes) {
        PutBytes(ScratchFile(), bytes);
        Lines().ClearLineGroups();
        StreamData stream;
        if (stream.Open(ScratchFile(), false)) Lines().LoadLineGroups(stream);
    }

    std::vector<uint32_t> Picture() { return CaptureWindow(*view).Image()->pixels; } // after a whole repaint
    bool ShowsNoTraces() {
        view->UpdateWindow();
        const auto read = [this] {
            CBitmap copy;
            copy.CreateCompatibleBitmap(view->GetClientRect().Width(), view->GetClientRect().Height());
            CDC memory;
            memory.CreateCompatibleDC();
            memory.SelectObject(&copy);
            const CClientDC window(view);
            memory.BitBlt(0, 0, copy.Size().cx, copy.Size().cy, &window, 0, 0, SRCCOPY);
            return copy.Image()->pixels;
        };
        const auto partly = read();
        view->Invalidate();
        view->UpdateWindow();
        return partly == read();
    }
};
