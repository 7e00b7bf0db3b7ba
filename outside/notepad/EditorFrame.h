// The editor's one window. It deletes itself when it is closed, and the program ends with it.
#pragma once
#include "outside/notepad/TextFile.h"
#include "platform/ui/include/Edit.h"
#include "platform/ui/include/FrameWnd.h"
#include "platform/ui/include/GdiObjects.h"

class CEditorFrame : public CFrameWnd {
public:
    CEditorFrame();
    [[nodiscard]] bool Open(const std::string& path); // "": a text without a name. A failure is told.

protected:
    BOOL OnCreateClient(CREATESTRUCT& create, CCreateContext* context) override;
    void OnSetFocus(CWnd* old) override;
    void OnClose() override;
    BOOL OnQueryEndSession() override { return MayClose(); }

private:
    void OnMenuCommand(UINT command);
    bool MayClose();
    bool Save(std::string path); // "": asks for it
    std::string Name() const;
    void ShowName();

    CFont m_font;
    CEdit m_edit;
    TextFile m_file;
    std::string m_path;
};
