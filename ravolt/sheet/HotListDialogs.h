// The dialogs that choose a hot list. They fill themselves when the names arrive.
#pragma once
#include "platform/ui/include/Dialog.h"
#include "ravolt/sheet/HotListChoice.h"
#include "ravolt/sheet/TopList.h"

class HotListDialog : public CDialog {
public:
    struct Values : HotListChoice {
        std::string bounds[3][2]; // as typed: the minimum and maximum of each range
    };
    const HotListChoice& GetChoice() const { return m_values; }

protected:
    HotListDialog(UINT number, const char* title, std::span<const DlgRow> rows, const HotListChoice& choice, CWnd* parent);
    BOOL OnInitDialog() override;
    void OnOK() override;

    Values m_values;

private:
    void FillNames();
    void EnableChoice();
    bool WantsList() const;

    TopList m_masterList{[this] { FillNames(); }};
    bool m_hasNames = false;
};

// For a hot-list window.
struct CDlgHotLists : HotListDialog {
    CDlgHotLists(const std::string& name, CWnd* parent);
    const std::string& GetSelectedList() const { return m_values.name; }
};

// For windows that may also do without one.
struct CDlgTopNLists : HotListDialog {
    CDlgTopNLists(const HotListChoice& choice, CWnd* parent);
};

class CDlgTopNListsWithFilter : public HotListDialog {
public:
    CDlgTopNListsWithFilter(const HotListChoice& choice, CWnd* parent);

private:
    void DoDataExchange(CDataExchange& dx) override;
};
