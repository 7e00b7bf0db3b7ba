// Buttons for commands. A separator with an id holds the place of a control that moves with it.
#pragma once
#include "platform/ui/include/ControlBar.h"
#include "platform/ui/include/Pictures.h"

enum ToolButtonState : BYTE {
    TBSTATE_CHECKED = 1,
    TBSTATE_PRESSED = 2,
    TBSTATE_ENABLED = 4,
    TBSTATE_HIDDEN = 8,
    TBSTATE_INDETERMINATE = 16,
    TBSTATE_WRAP = 32
};
enum ToolButtonStyle : BYTE { TBSTYLE_BUTTON = 0, TBSTYLE_SEP = 1, TBSTYLE_CHECK = 2, TBSTYLE_GROUP = 4 };
constexpr DWORD TBSTYLE_FLAT = 0x800;
struct TBBUTTON {        // 20 bytes
    int32_t iBitmap = 0; // a separator's width
    UINT idCommand = 0;
    BYTE fsState = TBSTATE_ENABLED, fsStyle = TBSTYLE_BUTTON, bReserved[2] = {};
    uint32_t dwData = 0;
    int32_t iString = -1;
};
static_assert(sizeof(TBBUTTON) == 20);

struct ToolButton {
    UINT command = 0; // 0: a separator
    const char* picture = nullptr;
};

class CToolBar : public CControlBar {
public:
    using CWnd::Create;
    bool Create(CWnd* parent, DWORD style = WS_CHILD | WS_VISIBLE | CBRS_TOP | CBRS_TOOLTIPS | CBRS_SIZE_DYNAMIC, UINT id = 59392);
    bool SetButtons(std::span<const UINT> ids);            // 0: a separator
    bool LoadStrip(const CBitmap& strip, CSize size);      // the buttons' pictures, one beside the other
    bool LoadToolBar(std::span<const ToolButton> buttons); // false when a picture is missing
    void SetSizes(CSize button, CSize image);

    int GetButtonCount() const { return int(m_buttons.size()); }
    bool GetButton(int index, TBBUTTON& button) const;
    bool SetButton(int index, const TBBUTTON& button);
    bool InsertButton(int index, const TBBUTTON& button);
    bool DeleteButton(int index);
    int CommandToIndex(UINT id) const;
    UINT GetItemID(int index) const;
    void SetButtonText(int index, const std::string& text); // "": picture only
    bool EnableButton(UINT id, BOOL enable = TRUE);
    bool CheckButton(UINT id, BOOL check = TRUE);

    int WrapToWidth(int width); // sets the wrap states; answers the number of rows
    bool GetItemRect(int index, CRect& rect) const;
    int HitTest(CPoint point) const; // -1: no button there
    bool HostControl(int index, CWnd& control, int width);

    CSize CalcFixedLayout(BOOL stretch, BOOL horizontal) override;
    CSize CalcDynamicLayout(int length, DWORD mode) override;
    void OnUpdateCmdUI(CFrameWnd* target, BOOL disableIfNoHandler) override;

protected:
    void OnPaint() override;
    void OnSize(UINT kind, int cx, int cy) override;
    void OnMouseMove(UINT flags, CPoint point) override;
    void OnMouseLeave() override;
    void OnLButtonDown(UINT flags, CPoint point) override;
    void OnLButtonUp(UINT flags, CPoint point) override;
    void OnCaptureChanged(CWnd* next) override;
    void OnSysColorChange() override;
    virtual std::string GetTipText(int index) const; // the command's tip

private:
    struct Extras { // of one button
        std::string text;
        CBitmap bitmap;
        CWnd* control = nullptr;
        CRect rect;
    };
    bool Has(int index) const { return index >= 0 && index < GetButtonCount(); }
    int WidthOf(int index) const;
    void Changed(int index, bool layout);
    void Arrange(); // rectangles from widths and wrap states; hosted controls follow
    bool LoadPictures();
    void SetHot(int index);
    CSize Size() const;
    std::vector<TBBUTTON> m_buttons;
    std::vector<Extras> m_extras;
    CImageList m_images;
    std::vector<std::string> m_pictures; // their names, to draw them anew in other colours or sizes
    CSize m_buttonSize{28, 28}, m_imageSize{20, 20};
    int m_hot = -1, m_pressed = -1;
};
