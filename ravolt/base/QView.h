// The base of charts, quote sheets and the other windows of a workspace: what the frame and other windows ask of every kind, guarded
// invalidation, and what the child frame tells of its place.
#pragma once
#include "ravolt/base/ExprLink.h"
#include "ravolt/base/WindowKinds.h"

class CaptionBarControl;
class StreamData;

class CQView : public CView {
public:
    CQView();

    // What every kind of window may be told. False: this kind has no use for it.
    virtual ChildWindowKind GetKind() const { return kNoWindow; }                      // a workspace leaves out those of none
    virtual bool Initialize(bool /*restoring*/) { return true; }                       // false: the window is not wanted after all
    virtual bool FollowExpression(const std::string& /*expression*/) { return false; } // of the expression bar
    virtual ExprLink Link() const { return {kLinkNever, kLinkNever}; }                 // what of it the window takes, and when
    virtual std::string Interval() const { return ""; }                                // which the expression bar shows; empty: it has none
    virtual bool FollowOption(const std::string& /*symbol*/, SymbolLink /*side*/) { return false; } // chosen in an option montage
    virtual void FollowPair(const std::string& /*request*/) {}                                      // such as "# PAIR IBM 1 XYZ 2"
    virtual void SetSymbolLink(SymbolLink /*link*/) {}                                              // as its caption button would
    virtual bool EndTyping() { return SetFocus(), true; } // in a cell, as Enter does, or in a note; false: the user keeps what is there
    virtual bool KeepTyped() { return true; } // so far, for a save, and the user writes on; false: only what is ended can be kept
    virtual bool DeletesUnderMouse(CPoint /*client*/) const { return false; } // if it had the keys
    virtual void ReleaseSelection() {}                             // the user has chosen something elsewhere, which Delete means now
    virtual void OnCaptionButton(CaptionBarControl& /*button*/) {} // which has taken its next state

    virtual void SaveState(StreamData& /*stream*/) const {}
    [[nodiscard]] virtual bool LoadState(StreamData& /*stream*/) { return true; } // false: it is damaged
    virtual bool SkipState(StreamData& /*stream*/) { return false; }              // that of a window which this one stands for
    void RestoreState(StreamData& stream);                                        // loads it, and tells the workspace of damage

    virtual bool RefreshView() { return false; } // display settings have changed
    virtual bool OnTitleFormatChanged() { return false; }
    virtual void OnChartDisplayChanged() {}
    virtual void OnRightMarginChanged() {}
    virtual bool OnOptionSettingsChanged(bool /*interestSymbol*/) { return false; }
    virtual bool SetCaption(const std::string& /*text*/) { return false; }
    virtual void OnFrameSizeChanged(const WINDOWPOS&) {} // moved, sized, minimised, restored

    void OnKeyDown(UINT key, UINT repeat, UINT flags) override;
    void OnDestroy() override;

    void SafeInvalidate(BOOL erase = TRUE) {
        if (!m_bSuppressRedraw) Invalidate(erase);
    }
    void SafeInvalidateRect(const CRect& rect, BOOL erase = TRUE) {
        if (!m_bSuppressRedraw) InvalidateRect(rect, erase);
    }
    bool m_bSuppressRedraw = false; // while printing

private:
    LRESULT OnWindowRequest(WPARAM code, LPARAM argument);
    LRESULT OnViewNotice(WPARAM notice, LPARAM text);
};

// One after the other, for instance Frame().ChildViews(). What is told may close any of them.
void TellViews(const std::vector<CView*>& views, const std::function<void(CQView&)>& tell);
