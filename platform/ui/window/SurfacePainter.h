// The toolkit's painter on a window's surface, for frames and bars: rounded shapes and marks, which drawing contexts don't know.
#pragma once
#include "platform/qt.h"
#include "platform/ui/window/SurfacePeer.h"

#include <QPainter>

class SurfacePainter {
public:
    explicit SurfacePainter(SurfacePeer& peer) : SurfacePainter(peer, QPoint(), peer.Widget()->rect()) {}
    // With the client area's origin, and nothing outside of `area` changes: for OnPaint.
    SurfacePainter(SurfacePeer& peer, const CRect& area)
        : SurfacePainter(peer, peer.ClientArea().topLeft(), ToQt(area).translated(peer.ClientArea().topLeft()) & peer.ClientArea()) {}
    ~SurfacePainter() {
        m_painter.end();
        if (!m_area.isEmpty()) m_surface->Touch(m_surface->ToPixels(FromQt(m_area)));
    }
    SurfacePainter(const SurfacePainter&) = delete;
    SurfacePainter& operator=(const SurfacePainter&) = delete;

    QPainter& operator*() { return m_painter; }
    QPainter* operator->() { return &m_painter; }

private:
    SurfacePainter(SurfacePeer& peer, QPoint origin, const QRect& area)
        : m_surface(peer.Surface()), m_area(area), m_image(m_surface->Canvas()), m_painter(&m_image) {
        m_painter.setClipRect(area);
        m_painter.translate(origin);
        m_painter.setFont(peer.Widget()->font());
    }
    std::shared_ptr<PixelImage> m_surface;
    QRect m_area;
    QImage m_image;
    QPainter m_painter;
};
