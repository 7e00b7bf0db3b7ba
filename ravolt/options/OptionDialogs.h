// The dialogs of a montage. The opener fills one, runs it, and takes its values after OK.
#pragma once
#include "ravolt/grid/GridDialogs.h"
#include "ravolt/quotes/FieldCatalogue.h"

class CDlgOptionColor : public CDialog {
public:
    CDlgOptionColor(const GridColors& colors, CWnd* parent);
    GridColors m_colors;
};

struct CDlgOptionRowColor : RowColorDialog {
    CDlgOptionRowColor(const RowColors& colors, CWnd* parent) : RowColorDialog(1583, "Option Row Colors", colors, parent) {}
};

struct CDlgOptionTitle : TitleDialog {
    CDlgOptionTitle(const std::string& title, CWnd* parent) : TitleDialog(1584, "Option Chain Title", title, parent) {}
};

struct CDlgSortOptions : SortDialog {
    CDlgSortOptions(FieldId field, bool ascending, CWnd* parent);
};
