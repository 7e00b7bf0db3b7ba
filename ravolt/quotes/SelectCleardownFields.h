// Which fields of all quotes are blank outside the main session. While the dialog exists, open quotes show its choice at once.
#pragma once
#include "platform/ui/include/Dialog.h"

#include <array>

class CDlgSelectCleardownFields : public CDialog {
public:
    static void ReadCleardownArrayFromRegistry();
    static void WriteCleardownArrayToRegistry();

    explicit CDlgSelectCleardownFields(CWnd* parent);
    ~CDlgSelectCleardownFields() override;

    using Switches = std::array<int32_t, 256>; // by field

protected:
    void OnOK() override;
    void OnCancel() override;

private:
    void OnFieldClicked();
    void Show(const Switches& switches);

    const Switches m_undo;
};
