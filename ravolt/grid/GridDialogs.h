// Small dialogs that quote sheets and option views share under numbers and captions of their own. Each edits its public member.
#pragma once
#include "platform/ui/include/Dialog.h"
#include "ravolt/grid/ColorRows.h"

class RowColorDialog : public CDialog {
public:
    RowColorDialog(UINT number, const std::string& caption, const RowColors& colors, CWnd* parent);
    RowColors m_colors;
};

class TitleDialog : public CDialog {
public:
    TitleDialog(UINT number, const std::string& caption, const std::string& title, CWnd* parent);
    struct Values {
        std::string title;
    } m_values;
};

class SortDialog : public CDialog {
public:
    struct Field {
        int16_t id;
        std::string name;
    };
    static constexpr int16_t kNoField = -1;
    SortDialog(UINT number, const std::string& caption, std::vector<Field> fields, int16_t field, bool ascending, CWnd* parent);
    int16_t ChosenField() const;
    bool IsAscending() const { return m_values.direction == 0; }

private:
    struct Values {
        int32_t choice = 0, direction = 0;
    } m_values;
    std::vector<Field> m_fields; // "(None)" first
    DlgRows m_rows;
};
