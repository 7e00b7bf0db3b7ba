// A window that draws itself: a surface of pixels that lasts, what of it has to be painted anew, and the layer's own frame and scroll
// bars around the client area. The widget only shows the surface.
#pragma once
#include "platform/ui/drawing/PixelImage.h"
#include "platform/ui/window/WindowPeer.h"

#include <QMargins>
#include <QRegion>

class ScrollBarWidget;

class SurfacePeer : public WindowPeer {
public:
    using WindowPeer::WindowPeer;

    QWidget* MakeWidget(const CREATESTRUCT& create, QWidget* parent) override;
    void Created() override;
    void Retire() override;
    QRect ClientArea() const override;
    void MoveTo(const CRect& rect) override;
    LRESULT Default(UINT message, WPARAM wParam, LPARAM lParam) override;
    void ColorsChanged() override;
    void StyleChanged(DWORD old) override;

    // Room for caption, border and scroll bars. Derived peers add what they put there (a menu bar).
    virtual QMargins FrameMargins() const;
    void UpdateFrame(); // the margins may have changed: asks WM_NCCALCSIZE, resizes the client area, draws the frame anew
    void InvalidateFrame();

    const std::shared_ptr<PixelImage>& Surface() const { return m_surface; } // covers the whole window, frame included
    bool frameActive = false;
    int captionRoom = 0; // between title and system buttons
    void Invalidate(const QRegion& client, bool erase);
    const QRegion& Invalid() const { return m_invalid; }
    QRegion TakeInvalid(bool& erase); // by the paint context
    void PaintNow();                  // WM_NCPAINT and WM_PAINT when there is something to paint
    void ShowNow();                   // hands the changed pixels to the toolkit
    bool NeedsPaint() const { return m_frameInvalid || !m_invalid.isEmpty(); }
    void Scroll(int dx, int dy, const CRect& area, const CRect& clip);

    // The window's own scroll bars; bar is SB_HORZ or SB_VERT.
    struct Bar {
        SCROLLINFO info;
        ScrollBarWidget* widget = nullptr;
        bool shown = false;
    };
    Bar bars[2];
    void UpdateBar(int bar);
    void PlaceBars();

protected:
    friend class SurfaceWidget;
    void Resized(); // the surface follows; new strips are invalid
    void Scrolled(int bar, int code, int position);
    COLORREF Ground() const;

    std::shared_ptr<PixelImage> m_surface;
    QMargins m_margins;
    QRegion m_invalid; // in client coordinates
    bool m_erase = false, m_frameInvalid = true, m_painting = false, m_taken = false;
};

class SurfaceWidget : public QWidget {
public:
    SurfaceWidget(SurfacePeer& peer, QWidget* parent, Qt::WindowFlags flags);
    void Release() { m_peer = nullptr; } // the window is gone, the widget goes later
    bool event(QEvent* event) override;

protected:
    void paintEvent(QPaintEvent* event) override;
    void closeEvent(QCloseEvent* event) override;
    bool focusNextPrevChild(bool) override { return false; } // keys belong to the window

private:
    SurfacePeer* m_peer;
    bool m_frameNews = false;
};
