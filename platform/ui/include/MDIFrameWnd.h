// A frame whose middle holds child frames that move, overlap, maximise and minimise.
#pragma once
#include "platform/ui/include/FrameWnd.h"

class CMDIChildWnd;
class MdiArea;

class CMDIFrameWnd : public CFrameWnd {
public:
    CMDIFrameWnd();
    ~CMDIFrameWnd() override;
    CMDIChildWnd* MDIGetActive(BOOL* maximized = nullptr) const;
    void MDIActivate(CWnd* child);
    void MDITile(int how = 0); // 0 one beside the other, 1 one below the other
    void MDICascade();
    void MDIFitFilled(); // child frames that filled a larger frame, or one with more toolbars, fill this one
    void MDINext();
    void MDIIconArrange();
    void SetEmptyText(const std::string& text);     // stands in the middle while it has no child frames
    CWnd* MDIClient() const;                        // may be subclassed for its ground; the topmost child is the first one
    virtual CMenu* GetWindowMenuPopup(CMenu& menu); // where the open windows are listed

    CFrameWnd* GetActiveFrame() override;
    CDocument* GetActiveDocument() override;
    BOOL OnCmdMsg(UINT id, int code, void* extra = nullptr, CCmdInfo* info = nullptr) override;
    BOOL PreTranslateMessage(MSG& message) override;
    void OnUpdateFrameTitle(BOOL addToTitle) override;

protected:
    friend class CMDIChildWnd;
    friend class MdiArea;
    BOOL OnCreateClient(CREATESTRUCT& create, CCreateContext* context) override; // scroll bars in the style become the middle's
    void OnInitMenuPopup(CMenu& menu, UINT index, BOOL systemMenu) override;
    void OnSetFocus(CWnd* old) override;
    void OnActivate(UINT state, CWnd* other, BOOL minimized) override;
    virtual void OnWindowCommand(UINT id); // 57649 to 57653
    std::unique_ptr<MdiArea> m_area;

private:
    void UpdateWindowCommand(CCmdUI& ui);
    void ShowChildMenu();
};

// Its first child window is its view; the topmost child is the active one. The surroundings belong to the layer: caption, system
// buttons, border, moving and sizing.
class CMDIChildWnd : public CFrameWnd {
public:
    bool LoadFrame(UINT resource, DWORD style, CWnd* parent, CCreateContext* context = nullptr) override;
    CMDIFrameWnd* GetMDIFrame() const;
    void MDIActivate();
    void ActivateFrame(int show = -1) override;
    void OnUpdateFrameTitle(BOOL addToTitle) override;
    void ReserveCaption(int width); // beside the system buttons, for what the window draws there itself

protected:
    friend class CMDIFrameWnd;
    friend class MdiArea;
    BOOL PreCreateWindow(CREATESTRUCT& create) override; // a frame as parent means its middle
    std::unique_ptr<WindowPeer> MakePeer(const CREATESTRUCT& create) override;
    void OnDestroy() override;
    virtual void OnMDIActivate(BOOL activate, CWnd* activated, CWnd* deactivated);
    int OnMouseActivate(CWnd* desktopWindow, UINT hit, UINT message) override;
    LRESULT DefWindowProc(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    CMenu* m_sharedMenu = nullptr; // stands in the main frame while this one is active
    HWND m_lastFocus = 0;
};
