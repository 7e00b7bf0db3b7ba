// The window that is one single-quote pane. It takes its symbol from the expression bar, from linked windows and from what is dropped on
// it.
#pragma once
#include "platform/ui/include/DragDrop.h"
#include "ravolt/base/ExprLink.h"
#include "ravolt/base/QView.h"
#include "ravolt/quotes/SingleQuotePane.h"

class CaptionBarControl;

class CSingleQuoteView : public CQView, private PaneHost {
public:
    CSingleQuoteView();

    void ChangeSymbol(const std::string& text, int32_t storedLastDay = 0); // an interval behind it is dropped
    CSingleQuotePane& Pane() { return m_pane; }

    ChildWindowKind GetKind() const override { return kSingleQuoteWindow; }
    bool Initialize(bool restoring) override;
    bool FollowExpression(const std::string& expression) override { return FollowSymbol(expression, false), true; }
    ExprLink Link() const override { return {m_link.m_nSymbolLink, kLinkNever}; } // an interval is meant for the charts
    bool FollowOption(const std::string& symbol, SymbolLink side) override;
    void OnCaptionButton(CaptionBarControl& button) override;
    bool OnTitleFormatChanged() override { return UpdateCaption(), true; }
    void SaveState(StreamData& stream) const override;
    bool LoadState(StreamData& stream) override;

    void OnDraw(CDC& dc) override { m_pane.Draw(dc); }
    void OnPrint(CDC& dc, CPrintInfo& info) override;
    BOOL OnPreparePrinting(CPrintInfo& info) override;
    void OnActivateView(BOOL activate, CView* active, CView* inactive) override;
    DROPEFFECT OnDragEnter(CDataObject& data, DWORD keys, CPoint point) override { return OnDragOver(data, keys, point); }
    DROPEFFECT OnDragOver(CDataObject& data, DWORD keys, CPoint point) override;
    BOOL OnDrop(CDataObject& data, DROPEFFECT effect, CPoint point) override;

private:
    BOOL PreCreateWindow(CREATESTRUCT& create) override;
    int OnCreate(CREATESTRUCT& create) override;
    void OnSize(UINT kind, int cx, int cy) override;
    BOOL OnEraseBkgnd(CDC&) override { return TRUE; }
    void OnChar(UINT character, UINT repeat, UINT flags) override;
    void OnContextMenu(CWnd* window, CPoint screen) override;
    void OnLButtonDown(UINT flags, CPoint point) override { m_pane.HandleLButtonDown(flags, point); }
    void OnMouseMove(UINT flags, CPoint point) override;
    void OnLButtonUp(UINT flags, CPoint point) override { m_pane.HandleLButtonUp(flags, point); }
    BOOL OnHelpInfo(HELPINFO& info) override;
    CWnd* GetWnd() override { return m_hWnd ? this : nullptr; }
    void InvalidateArea(const CRect& client) override;

    void BindCommands();
    void FillDefaultGrid();
    void FollowSymbol(const std::string& text, bool linked);
    void UpdateCaption();

    CSingleQuotePane m_pane{*this};
    COleDropTarget m_dropTarget;
    CaptionBarControl* m_linkButton = nullptr; // the frame's
    ExprLink m_link;                           // only that of the symbol
    std::string m_symbolBefore;                // the one to stay with when another window's next one is unknown
};
