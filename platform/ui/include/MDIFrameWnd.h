// A frame whose middle holds child frames that move, overlap, maximise and minimise.
#pragma once
#include "platform/ui/include/FrameWnd.h"

class CMDIChildWnd;
class MdiArea;

class CMDIFrameWnd : public CFrameWnd {
public:
    CMDIChildWnd* MDIGetActive(BOOL* maximized = nullptr) const;
    void MDIActivate(CWnd* child);
    void MDIMaximize(CWnd* child);
    void MDIRestore(CWnd* child);
    void MDITile(int how = 0); // 0 one beside the other, 1 one below the other
    void MDICascade();
    void MDINext();
    void MDIPrev();
    void MDIIconArrange();
    CWnd* MDIClient() const { return m_client.get(); } // may be subclassed for its ground
    virtual CMenu* GetWindowMenuPopup(CMenu& menu);    // where the open windows are listed

    CFrameWnd* GetActiveFrame() override;
    CDocument* GetActiveDocument() override;
    BOOL OnCmdMsg(UINT id, int code, void* extra = nullptr, CCmdInfo* info = nullptr) override;
    BOOL PreTranslateMessage(MSG& message) override;
    void OnUpdateFrameTitle(BOOL addToTitle) override;

protected:
    friend class CMDIChildWnd;
    friend class MdiArea;
    BOOL OnCreateClient(CREATESTRUCT& create, CCreateContext* context) override;
    virtual void OnWindowCommand(UINT id); // 57649 to 57653, and the listed windows
    std::unique_ptr<CWnd> m_client;
};

// Its first child window is its view; the topmost child is the active one. The surroundings belong to the layer: caption, system
// buttons, border, moving and sizing.
class CMDIChildWnd : public CFrameWnd {
public:
    using CWnd::Create;
    bool LoadFrame(UINT resource, DWORD style, CWnd* parent, CCreateContext* context = nullptr) override;
    CMDIFrameWnd* GetMDIFrame() const;
    void MDIActivate();
    void MDIMaximize();
    void MDIRestore();
    void MDIDestroy();
    void ActivateFrame(int show = -1) override;
    void OnUpdateFrameTitle(BOOL addToTitle) override;
    BOOL DestroyWindow() override;
    BOOL PreTranslateMessage(MSG& message) override;

protected:
    friend class MdiArea;
    BOOL PreCreateWindow(CREATESTRUCT& create) override;
    std::unique_ptr<WindowPeer> MakePeer(const CREATESTRUCT& create) override;
    virtual void OnMDIActivate(BOOL activate, CWnd* activated, CWnd* deactivated);
    void OnChildActivate() override;
    void OnSize(UINT kind, int cx, int cy) override;
    int OnMouseActivate(CWnd* desktopWindow, UINT hit, UINT message) override;
    LRESULT DefWindowProc(UINT message, WPARAM wParam, LPARAM lParam) override;
};
