// The dialogs everybody knows: files, colours, fonts, printers, finding. And the help viewer.
#pragma once
#include "platform/ui/include/Dialog.h"

#include <functional>

// clang-format off
enum FileDialogFlag : UINT {
    OFN_READONLY = 1, OFN_OVERWRITEPROMPT = 2, OFN_HIDEREADONLY = 4, OFN_PATHMUSTEXIST = 0x800, OFN_FILEMUSTEXIST = 0x1000,
    OFN_CREATEPROMPT = 0x2000, OFN_NOREADONLYRETURN = 0x8000
};
// clang-format on

class CFileDialog {
public:
    // Filters: "text|*.ext;*.e2|text|*.ext||"
    CFileDialog(BOOL open, const std::string& defaultExt = "", const std::string& name = "",
                UINT flags = OFN_HIDEREADONLY | OFN_OVERWRITEPROMPT, const std::string& filters = "", CWnd* parent = nullptr);
    virtual ~CFileDialog();
    virtual int DoModal();

    const std::string& GetPathName() const { return m_path; }
    std::string GetFileName() const;
    std::string GetFileExt() const;
    std::string GetFolderPath() const;

    std::string m_folder, m_title, m_filters, m_defaultExt, m_name;
    UINT m_flags;
    std::string m_unsaved;       // a path that opens though it has no file yet
    bool m_hasOwnFormat = false; // no other program reads such files, so any other ending that is typed belongs to the name
    int m_filterIndex = 1;       // from 1; the chosen one afterwards
    std::function<void(const std::string& old, const std::string& name)> m_onRenamed; // whole paths of a file that was renamed in it
    void SetPanel(std::span<const DlgRow> rows, void* record);                        // options below the dialog

    // While it is open
    void SetFileNameText(const std::string& text);
    std::string GetFileNameText() const;
    void SetDefExt(const std::string& extension);
    CWnd* Panel() const;

protected:
    virtual void OnInitDone() {}
    virtual void OnTypeChange() {}
    virtual BOOL OnFileNameOK() { return FALSE; } // TRUE keeps the dialog open

private:
    friend struct FileDialogWindow;
    BOOL m_open;
    CWnd* m_parent;
    std::string m_path;
    std::span<const DlgRow> m_rows;
    void* m_record = nullptr;
    struct FileDialogWindow* m_window = nullptr;
};

class CColorDialog {
public:
    explicit CColorDialog(COLORREF color = 0, COLORREF custom[16] = nullptr, CWnd* parent = nullptr);
    int DoModal(); // takes the user's own colours back into `custom`
    COLORREF GetColor() const { return m_color; }

private:
    COLORREF m_color;
    COLORREF* m_custom;
    CWnd* m_parent;
};

class CFontDialog {
public:
    explicit CFontDialog(LOGFONT& font, BOOL effects = TRUE, CWnd* parent = nullptr);
    int DoModal(); // 1: the font is written back
    COLORREF m_color = 0;

private:
    LOGFONT& m_font;
    BOOL m_effects;
    CWnd* m_parent;
};

class CPrintDialog {
public:
    explicit CPrintDialog(BOOL setupOnly = FALSE, CWnd* parent = nullptr);
    int DoModal();

private:
    BOOL m_setupOnly;
    CWnd* m_parent;
};

// clang-format off
enum FindFlag : UINT { FR_DOWN = 1, FR_WHOLEWORD = 2, FR_MATCHCASE = 4 };
// clang-format on
extern const UINT kFindMessage; // to the parent at each "Find Next", lParam: the CFindReplaceDialog
class CFindReplaceDialog : public CDialog {
public:
    CFindReplaceDialog();
    bool Create(const std::string& text, UINT flags, CWnd* parent);
    const std::string& GetFindString() const { return m_values.text; }
    bool SearchDown() const { return m_values.down; }
    bool MatchCase() const { return m_values.matchCase; }
    bool MatchWholeWord() const { return m_values.wholeWord; }

protected:
    BOOL PreTranslateMessage(MSG& message) override;
    void OnOK() override;
    void OnCancel() override { DestroyWindow(); }
    void PostNcDestroy() override { delete this; }

private:
    struct Values {
        std::string text;
        int32_t wholeWord = 0, matchCase = 0, down = 1;
    } m_values;
};

// Opens <program folder>/<program>.chm/, a folder of pages, at the page of that number or at the contents.
void HtmlHelp(DWORD context, UINT command = 15);
