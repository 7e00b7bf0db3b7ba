// The window of one chart over scripted records, without a frame.
#pragma once
#include "ravolt/base/SessionState.h"
#include "ravolt/base/messages.h"
#include "ravolt/chart/ChartView.h"
#include "ravolt/panes/DataPane.h"
#include "tests/support/ScriptedRecords.h"

class ChartWindow {
public:
    ScriptedSession session;
    ScriptedRecords records;
    std::vector<std::unique_ptr<ScriptedRecords>> otherSeries;
    CWnd host;
    EChartView* view = new EChartView;

    explicit ChartWindow(CSize size = {800, 500}, uint32_t interval = 5 * ETime::kMinute) : records(session, interval) {
        Session().programReady = true;
        host.Create("", "", WS_POPUP | WS_VISIBLE, {{0, 0}, size}, nullptr);
        view->Create("", "", WS_CHILD | WS_VISIBLE, {{0, 0}, size}, &host);
        view->SendMessage(WM_INITIALIZE_VIEW, 1, 1);
        view->m_commands.SetChartStyle(kStyleBar); // a new chart has the style of the last one
    }
    ~ChartWindow() {
        host.DestroyWindow(); // its records last longer
        Session() = {};
    }
    EChartView* operator->() { return view; }

    void Show(int bars = 1000) {
        records.Add(ScriptedRecords::Bars(bars));
        view->GetCurve()->SetRecordSet(records.MakeSet().release(), false);
        view->GetCurve()->Bind();
        view->RefreshPanes(true);
        view->UpdateWindow();
    }
    bool Command(UINT id) { return view->OnCmdMsg(id, CN_COMMAND) != 0; }
    std::vector<int> Shares() const {
        std::vector<int> shares;
        for (const auto& pane : view->m_arrPanes) shares.push_back(pane->GetHeightPercent());
        return shares;
    }
    int32_t LastRecord() const {
        int32_t first = 0, last = 0;
        view->GetMainRecordSet()->GetRecRange(&first, &last);
        return last;
    }
};
