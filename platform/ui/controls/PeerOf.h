// The peer of a control's own class; null while it has no window, or one of another class.
#pragma once
#include "platform/ui/window/ControlPeer.h"

template <class P> P* PeerOf(const CWnd& control) { return dynamic_cast<P*>(control.Peer()); }

// The program changes a control: no notice of it.
class QuietChange {
public:
    explicit QuietChange(ControlPeer& peer) : m_peer(peer) { m_peer.HoldNotices(true); }
    ~QuietChange() { m_peer.HoldNotices(false); }
    QuietChange(const QuietChange&) = delete;
    QuietChange& operator=(const QuietChange&) = delete;

private:
    ControlPeer& m_peer;
};

// What WM_GETDLGCODE answers: keys that a control wants for itself, and what it is.
enum DialogCode {
    DLGC_WANTARROWS = 1,
    DLGC_WANTTAB = 2,
    DLGC_WANTALLKEYS = 4,
    DLGC_DEFPUSHBUTTON = 16,
    DLGC_UNDEFPUSHBUTTON = 32,
    DLGC_RADIOBUTTON = 64,
    DLGC_STATIC = 256
};
