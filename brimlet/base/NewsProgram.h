// What documents, windows and objects ask of the program that they run in. The application answers it.
#pragma once
#include "brimlet/base/Settings.h"
#include "outside/mardrel/mardrel.h"
#include "platform/ui/include/WinApp.h"

#include <span>

class CGlimberDocManager;
class CView;

class NewsProgram {
public:
    virtual NewsServer* Server() const = 0; // null when the library could not be loaded
    virtual CGlimberDocManager& Documents() const = 0;
    virtual bool IsUserInControl() const = 0; // false while it runs for other programs only

    virtual void BroadcastSettingChange(SettingId id) = 0;
    virtual bool LookupSymbols(std::string& symbols) = 0; // true: it is now what the user has picked; a list keeps its symbols
    virtual void ShowAlert(CView& list, NewsCursor& headlines) = 0;
    virtual void ForgetAlertView(CView& list) = 0;
    virtual void ForgetAlerts(std::span<const int32_t> headlines) = 0; // they are deleted

protected:
    ~NewsProgram() = default;
};

// Null only in tests of what needs no application.
inline NewsProgram* GlimberApp() { return dynamic_cast<NewsProgram*>(AfxGetApp()); }
