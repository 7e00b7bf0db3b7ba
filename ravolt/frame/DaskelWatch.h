// Finds, starts and watches the Daskel program, which serves the quotes when it is installed.
#pragma once
#include "platform/core/include/Process.h"
#include "ravolt/frame/FramePart.h"

#include <string>

class DaskelWatch : public FramePart {
public:
    explicit DaskelWatch(CMainFrame& frame);
    static HWND FindDaskelWindow();              // 0: it does not run
    static bool ServesOthers();                  // programs beside this one, or spreadsheets
    bool WasThere() const { return m_wasThere; } // before this program, so others may count on it
    void ShowOrStart();
    void Restart(); // the next check is due after the usual interval
    static void ReadVersion();
    bool CheckClientLibrary(); // false: the user does not want to go on with an old one

private:
    void StartQuietly();
    bool HangsForGood(HWND window);
    void AskToRestart(bool hangs);
    LRESULT OnPlaceWindow(WPARAM step, LPARAM window);
    LRESULT OnCheck(WPARAM, LPARAM);
    void OnUpdateDataManager(CCmdUI& ui);

    std::string m_strDaskelPath;
    CProcess m_started; // in place of one that has ended
    const bool m_wasThere = FindDaskelWindow();
    int m_checksHung = 0;
    bool m_seen = false; // only a window that was there can be missed
    bool m_asking = false;
    bool m_libraryChecked = false;
};
