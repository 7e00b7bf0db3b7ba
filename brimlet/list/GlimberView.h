// What fills a headline window: the list above the story. It deletes itself with its window.
#pragma once
#include "brimlet/documents/ViewEx.h"
#include "brimlet/list/SplitterWndEx.h"

class CGlimberView : public CViewEx {
public:
    void OnInitialUpdate() override;
    void OnUpdate(CView* sender, LPARAM hint, void* object) override;
    BOOL PreTranslateMessage(MSG& message) override;

private:
    enum Row { kListRow, kPreviewRow, kRowCount };

    int OnCreate(CREATESTRUCT& create) override;
    void OnSize(UINT kind, int cx, int cy) override;
    int OnMouseActivate(CWnd* desktopWindow, UINT hit, UINT message) override;
    void OnSetFocus(CWnd* old) override;
    CView* Pane(Row row) const { return static_cast<CView*>(m_splitter.GetPane(row)); }

    CSplitterWndEx m_splitter;
};
