// The window of an embedded object: its view under a menu of its own. It deletes itself when it is closed; the document stays.
#pragma once
#include "brimlet/documents/GlimberDocManager.h"

class CInPlaceFrame : public CFrameWnd {
public:
    // `viewSize` is the size to begin with, and follows the view from then on; it must outlive the frame.
    static CInPlaceFrame* Open(CGlimberDoc& document, CSize& viewSize, int show);
    void SetViewSize(CSize size);

private:
    CInPlaceFrame(CGlimberDoc& document, CSize& viewSize);

    void OnSize(UINT kind, int cx, int cy) override;
    BOOL OnHelpInfo(HELPINFO& info) override;
    void OnFileOpen();
    void OnSaveCopyAs();
    void OnCancelInPlace() { PostMessage(WM_CLOSE); }
    CSize Border() const; // all around the view

    CGlimberDoc& m_document;
    CSize& m_viewSize;
    CSize m_border; // when the size was last set
};
