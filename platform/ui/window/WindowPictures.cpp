// The pictures on a window's title, and of the window itself.
#include "platform/ui/include/Pictures.h"

#include "platform/ui/drawing/PixelImage.h"
#include "platform/ui/window/PaintCycle.h"
#include "platform/ui/window/WindowPeer.h"

#include <QIcon>
#include <QWidget>

CIcon* CWnd::SetIcon(CIcon* icon, BOOL big) {
    if (!m_peer) return nullptr;
    CIcon* old = std::exchange(m_peer->icons[big ? 1 : 0], icon);
    if (m_peer->Widget() && !m_peer->parent)
        m_peer->Widget()->setWindowIcon(icon && icon->bitmap.IsValid() ? QIcon(QPixmap::fromImage(icon->bitmap.Image()->Header().copy()))
                                                                       : QIcon());
    return old;
}

CBitmap CaptureWindow(CWnd& window, bool whole) {
    CBitmap picture;
    WindowPeer* peer = window.Peer();
    if (!peer || !peer->Widget()) return picture;
    PaintCycle::RunNow();
    const QRect client = peer->ClientArea();
    picture.SetImage(
        ImageFrom(peer->Widget()->grab(whole ? peer->Widget()->rect() : client).toImage().convertToFormat(QImage::Format_RGB32)));
    return picture;
}
