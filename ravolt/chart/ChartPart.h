// One piece of a chart's work, with its own commands: it binds them in its constructor, and the chart routes to it. Owned by the chart's
// window.
#pragma once
#include "platform/core/include/CmdTarget.h"

class EChartView;

class ChartPart : public CCmdTarget {
public:
    explicit ChartPart(EChartView& view) : m_view(view) {}

protected:
    template <class Action> void Bind(UINT id, Action action) {
        BindCommand(id, id, CN_COMMAND, [action](UINT) {
            action();
            return TRUE;
        });
    }
    template <class State> void BindCheck(UINT id, State state) {
        BindUpdate(id, id, [state](CCmdUI& ui) { ui.SetCheck(state()); });
    }

    EChartView& m_view;
};
