// "Authorized Services": the users who may connect from other computers. Closing it saves the table.
#pragma once
#include "platform/ui/include/Dialog.h"

class CDkAuths;
class CDkTables;
class CListCtrl;
class CMainWindow;

class UsersDialog : public CDialog {
public:
    static constexpr UINT kNumber = 7002;
    enum Control : UINT { kTable = 1001, kAdd, kChange, kRemove, kDisconnect };

    UsersDialog(const CMainWindow& shell, CWnd* parent);

private:
    BOOL OnInitDialog() override;
    void OnOK() override { OnCancel(); }
    void OnCancel() override;
    void OnSelectionChanged(NMHDR&, LRESULT&) { EnableButtons(); }
    void OnActivated(NMHDR&, LRESULT&) { OnChange(); }

    void OnAdd() { Edit(""); }
    void OnChange();
    void OnRemove();
    void OnDisconnect();
    void Edit(const std::string& user);
    void Refresh();
    void OnUsersChanged();
    void EnableButtons();
    std::string SelectedUser() const;

    CDkAuths& m_users;
    const CDkTables& m_tables;
    CListCtrl* m_table = nullptr;
};
