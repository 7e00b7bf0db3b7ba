// The end of a workspace and of the program: questions, what is saved, and the steps taken together with the client library.
#pragma once
#include "ravolt/frame/FramePart.h"

#include <optional>

class Closing : public FramePart {
public:
    explicit Closing(CMainFrame& frame);

    bool ProcessDirtyWorkspace(); // false: the user has cancelled, or saving failed
    void OnClose();
    void CloseUnasked(); // when the desktop ends: the next start offers what wasn't saved
    void Step();         // each second while closing; the last one destroys the frame
    void OnDestroy();
    bool IsClosing() const { return m_bClosing; }
    bool HasBegun() const { return m_asking || m_bClosing; } // the questions count, too

private:
    bool MayClose(); // asks all that is to be asked; false: he has cancelled
    bool AskAboutDataManager();
    void Begin();
    void PrepareExit();
    bool m_bClosing = false, m_asking = false;
    std::optional<bool> m_endsDataManager; // as he has answered; else as the preferences say
};
