// The middle of the data manager's window: the feed's state, three figures, two cards of facts and the last notice. Part of the frame.
#pragma once
#include "daskel/app/StatusReport.h"
#include "platform/ui/include/GdiObjects.h"
#include "platform/ui/include/Wnd.h"

class StatusArea : public CWnd {
public:
    using CWnd::Create;
    bool Create(CWnd& frame);
    void Show(StatusReport report); // paints only when it differs
    const StatusReport& Report() const { return m_report; }

private:
    void OnPaint() override;
    BOOL OnEraseBkgnd(CDC&) override { return TRUE; }
    void OnSize(UINT, int, int) override { Invalidate(); }
    void OnSysColorChange() override { Invalidate(); }

    // Each draws at the top of `room`, and answers its height.
    int DrawState(CDC& dc, const CRect& room);
    int DrawFigures(CDC& dc, const CRect& room);
    int DrawFacts(CDC& dc, const CRect& room, std::string_view heading, const std::vector<StatusLine>& lines, size_t rows);
    void DrawNotice(CDC& dc, const CRect& room);

    StatusReport m_report;
    CFont m_plain, m_heading, m_large;
};
