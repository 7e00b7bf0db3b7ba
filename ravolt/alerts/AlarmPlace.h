// The dialogs of alerts stand beside one another, as many as there is room for. The next one opens where the user has put the last.
#pragma once
#include "platform/core/include/Geometry.h"

#include <optional>

class CWnd;

class AlarmPlace {
public:
    explicit AlarmPlace(CWnd& dialog) : m_dialog(dialog) {}
    void Open(bool isAsked); // with all its texts, so its size is known
    void Fitted();           // what it shows has changed
    void Moved();
    void Leave();

    static bool IsKnown();
    static inline bool s_expanded = false;

private:
    void MoveAside(bool isAsked);
    void LeaveMouse();
    CWnd& m_dialog;
    std::optional<CPoint> m_corner; // where it has opened, or been put
};

void LeaveListInSight(const CWnd& list);
bool IsRoomForFired(int headlineWidth); // a dialog that covered another would take its clicks

// In AlertDialog.dat
void LoadAlertDialogState();
void SaveAlertDialogState();
