// One piece of the main frame's work, with its own commands and messages: it binds them in its constructor as any target does, and the
// frame routes to it. The frame makes its parts in MainFrame.cpp and owns them.
#pragma once
#include "platform/core/include/CmdTarget.h"
#include "platform/core/include/Messages.h"

class CMainFrame;

class FramePart : public CCmdTarget {
public:
    explicit FramePart(CMainFrame& frame) : m_frame(frame) {}
    using CCmdTarget::DispatchMessage;

protected:
    CMainFrame& m_frame;
};
