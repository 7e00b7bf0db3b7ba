// The dialogs of depth windows. Each edits its public member.
#pragma once
#include "platform/ui/include/Dialog.h"
#include "ravolt/depth/DepthSettings.h"

class CDlgLevelIIColor : public CDialog {
public:
    static constexpr UINT kNumber = 1560;
    CDlgLevelIIColor(const DepthColors& colors, CWnd* parent);
    DepthColors m_colors;
};

class CDlgMMIDTracker : public CDialog {
public:
    static constexpr UINT kNumber = 1562;
    static constexpr int kRemove = 1140; // a button that only an existing tracker has, and the result that it gives
    CDlgMMIDTracker(const CMMTracker& tracker, bool exists, CWnd* parent);
    CMMTracker m_tracker;

private:
    std::vector<DlgRow> m_rows;
};
