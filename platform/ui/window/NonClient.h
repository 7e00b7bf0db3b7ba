// The frame that the layer draws around child windows: how thick it is, what lies where, how it looks, and what a press on it does.
#pragma once
#include "platform/ui/window/SurfacePeer.h"

namespace NonClient {
QMargins Margins(const WindowPeer& peer);             // border and caption by the style bits; scroll bars come on top
UINT HitTest(const SurfacePeer& peer, CPoint screen); // HT... codes
void Paint(SurfacePeer& peer, bool active);           // into the window's surface
LRESULT Pressed(SurfacePeer& peer, UINT message, UINT hit,
                CPoint screen); // the default of WM_NCLBUTTONDOWN and its kin: moving, sizing, buttons
bool ShowPointer(UINT hit);     // the arrows of a sizing border
bool HasCaption(const WindowPeer& peer);
QRect OwnCaption(const SurfacePeer& peer); // the part that the window draws itself; also where it would be in a maximised one
CSize SizeMinimized();                     // of a child that is only a caption
} // namespace NonClient
