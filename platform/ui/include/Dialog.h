// Dialogs made of rows, and the exchange between their controls and the record behind them.
#pragma once
#include "platform/ui/include/DlgRows.h"
#include "platform/ui/include/Wnd.h"

#include <span>

class CDialog;

// One pass between controls and values. Saving ends at the first field that fails: it shows its message and has the focus.
class CDataExchange {
public:
    CDataExchange(CWnd& dialog, bool save) : m_dialog(dialog), m_bSaveAndValidate(save) {}
    CWnd& m_dialog;
    const bool m_bSaveAndValidate;
    UINT m_lastControl = 0;
    bool failed = false;
    void Fail(const std::string& message = ""); // about the control exchanged last; later steps do nothing
};
void DDX_Text(CDataExchange& dx, UINT id, std::string& value);
void DDX_Check(CDataExchange& dx, UINT id, int32_t& value);
void DDX_Radio(CDataExchange& dx, UINT firstId, int32_t& value);
void DDX_CBIndex(CDataExchange& dx, UINT id, int32_t& value);
void DDX_CBString(CDataExchange& dx, UINT id, std::string& value);
void DDX_LBIndex(CDataExchange& dx, UINT id, int32_t& value);
void DDX_Color(CDataExchange& dx, UINT id, int32_t& value);
void DDV_MinMaxInt(CDataExchange& dx, int value, int low, int high); // "Enter an integer between %1 and %2."
void DDV_NoThousands(CDataExchange& dx, UINT id); // asks what was meant by a point that may part thousands where it begins decimals

class CDialog : public CWnd {
public:
    // The record must live as long as the dialog; null for rows without fields. The number is the dialog's name for drivers and help.
    CDialog(UINT number, const std::string& title, std::span<const DlgRow> rows, void* record = nullptr, CWnd* parent = nullptr);
    ~CDialog() override;

    virtual int DoModal();               // the code given to EndDialog
    bool Create(CWnd* parent = nullptr); // modeless; shown when the rows say nothing else
    void EndDialog(int code);
    void TakeKeys();  // from now on
    void StepAside(); // hidden until it ends, with the keys where they go then; of one that isn't modal

    BOOL UpdateData(BOOL save = TRUE);                                               // FALSE when a field failed
    template <class R> void LoadRecord(const R& values) { LoadRecordFrom(&values); } // takes over and shows all but the carried fields
    void LoadRecordFrom(const void* values);
    void SetDefID(UINT id);
    UINT GetDefID() const;
    void GotoDlgCtrl(CWnd* control);
    void GotoFirstField();                                    // behind a button that has filled the others, so that the next Enter means OK
    void UpdateEnabled();                                     // after a program has changed a control that others depend on
    void FitContent();                                        // after groups have been shown or hidden
    void SetRows(std::span<const DlgRow> rows, void* record); // before the window exists

    UINT Number() const { return m_number; }
    const std::string& Title() const { return m_title; }
    std::span<const DlgRow> Rows() const { return m_rows; }

    // Set before the window is made
    enum Centre { CenterOnOwner, CenterOnMouse, CenterOnScreen, NotCentered };
    Centre m_place = CenterOnOwner;
    CSize m_minSize;       // pixels
    bool m_hidden = false; // stays so until someone shows it
    bool m_sizeable = false;
    bool m_takesKeys = true;    // else they stay where they are, whatever the user clicks in it
    bool m_returnsKeys = false; // of one that isn't modal: when it closes, to the window that had them before
    bool m_getsKeysBack = true; // when such a one closes; else the window does that had them before both
    bool m_isLookedUp = false;  // one that returns them to every window, where he goes on writing
    UINT m_helpContext = 0;

    BOOL PreTranslateMessage(MSG& message) override;

protected:
    virtual BOOL OnInitDialog(); // FALSE: it has set the focus itself. The base fills the controls.
    virtual void OnOK();         // the base saves, and ends with 1 when that succeeded
    virtual void OnCancel();
    virtual void DoDataExchange(CDataExchange& dx); // the base walks the rows; an override adds steps before or after
    void OnClose() override;
    BOOL OnCommandNotice(UINT id, int code, CWnd* control) override;
    std::unique_ptr<WindowPeer> MakePeer(const CREATESTRUCT& create) override;
    LRESULT DefWindowProc(UINT message, WPARAM wParam, LPARAM lParam) override;

    CWnd* m_parent = nullptr;

private:
    friend class DialogEngine; // layout, exchange and modal loop
    friend class CPropertyPage;
    UINT m_number;
    std::string m_title;
    std::span<const DlgRow> m_rows;
    void* m_record;
    std::unique_ptr<class DialogEngine> m_engine; // lives as long as the window
    int m_result = 0;
};

// The rows of a dialog as those of a page: without OK, Cancel, "Use Default" and "Save As Default"; "Use Factory Default" is last.
std::vector<DlgRow> PageRows(std::span<const DlgRow> rows);
