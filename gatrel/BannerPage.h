// The page beside the logon. It is loaded anew when the user has left it alone for five minutes. Owned by the logon dialog.
#pragma once
#include "platform/ui/include/WebView.h"
#include "platform/ui/include/WinApp.h"

class BannerPage : private WebListener {
public:
    ~BannerPage();
    DlgRow Row(UINT id);
    void Show(CWebView& view); // the one that the row has made
    void RestartCountdown();   // if it runs

private:
    void Load();
    void StopCountdown();
    void StartCountdown();
    void OnNavigateComplete(const std::string& address) override;
    void OnNavigateError(const std::string&) override { m_waitCursor.reset(); }

    HWND m_view = 0;
    UINT m_timer = 0;
    std::optional<CWaitCursor> m_waitCursor;
};
