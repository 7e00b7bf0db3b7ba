// The base of the program's views. A command that the active view doesn't know goes on to the other visible views of its window.
#pragma once
#include "brimlet/documents/DocumentSettings.h"
#include "brimlet/documents/GlimberDoc.h"
#include "brimlet/documents/TextFinder.h"

class CViewEx : public CView {
public:
    CViewEx();

    BOOL OnCmdMsg(UINT id, int code, void* extra = nullptr, CCmdInfo* info = nullptr) override;
    void OnDraw(CDC&) override {} // child windows show all there is

protected:
    CGlimberDoc& Document() const { return *static_cast<CGlimberDoc*>(GetDocument()); }
    int Setting(SettingId id) const { return GetDocSettingInt(&Document(), id); }

    virtual bool AcceptsRoutedCommand(UINT) const { return false; }
    virtual void Find(const CFindReplaceDialog&) { TellNotFound(); } // asked of the active view, wherever the dialog was opened
    static void TellNotFound();
    void OnDestroy() override;

    static TextFinder s_finder;

private:
    LRESULT OnFindMessage(WPARAM, LPARAM dialog);
    bool HandleItself(UINT id, int code, void* extra, CCmdInfo* info);
    bool OfferBelow(const CWnd& window, UINT id, int code, void* extra, CCmdInfo* info) const;
};
