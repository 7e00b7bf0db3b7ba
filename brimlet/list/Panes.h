// The two strips that a list can show above its rows. Members of the list view.
#pragma once
#include "brimlet/dialogs/FilterBar.h"
#include "platform/ui/include/ToolBar.h"

// Has a line along its lower edge.
class CStripPane : public CWnd {
public:
    int Height() { return BarHeight() + 2 * kBorder; }

protected:
    static constexpr int kBorder = 1;

    [[nodiscard]] bool CreateStrip(CWnd& list, UINT id);
    virtual int BarHeight() = 0;
    void OnPaint() override;
};

// The display filters at the left, the alert switch at the right.
class CToolbarPane : public CStripPane {
public:
    static constexpr UINT kId = 59902;
    [[nodiscard]] bool Create(CWnd& list);

private:
    int BarHeight() override { return m_filters.CalcFixedLayout(FALSE, TRUE).cy; }
    void OnSize(UINT kind, int cx, int cy) override;

    CToolBar m_filters, m_alert;
};

// A filter bar whose Go changes the query of this window.
class CFilterPane : public CStripPane {
public:
    static constexpr UINT kId = 59901;
    [[nodiscard]] bool Create(CWnd& list);
    CFilterBar& Bar() { return m_bar; }

private:
    int BarHeight() override { return m_bar.CalcFixedLayout(FALSE, TRUE).cy; }
    void OnSize(UINT kind, int cx, int cy) override;

    CFilterBar m_bar;
};
