// What all depth windows share through the frame: the penalty box's life, and the news that it has changed.
#pragma once
#include "ravolt/frame/FramePart.h"

class DepthWindows : public FramePart {
public:
    explicit DepthWindows(CMainFrame& frame);

private:
    LRESULT OnRefresh(WPARAM, LPARAM);
    LRESULT OnAutoStaleIntroduction(WPARAM, LPARAM);
};
