#include "platform/ui/include/Tip.h"

#include "platform/qt.h"
#include "platform/ui/include/Wnd.h"
#include "platform/ui/window/WindowPeer.h"

void SetTip(CWnd& window, const std::string& text) { window.Peer()->Widget()->setToolTip(ToQt(text)); }
