// The dialogs of a quote sheet. The opener fills one, runs it, and takes its values after OK.
#pragma once
#include "ravolt/grid/GridDialogs.h"
#include "ravolt/sheet/SheetFiles.h"
#include "ravolt/sheet/SheetSources.h"

class CDlgQuoteColor : public CDialog {
public:
    CDlgQuoteColor(const GridColors& colors, CWnd* parent);
    GridColors m_colors;
};

class CDlgQsColFormat : public CDialog {
public:
    explicit CDlgQsColFormat(CWnd* parent);
    void SetFormat(const CQsColFormat& format) { m_format = format; }
    const CQsColFormat& GetFormat() const { return m_format; }

private:
    CQsColFormat m_format;
};

// Where something goes that would replace the rows of a sheet. Nothing: the user wants it nowhere.
std::optional<InsertionMode> AskInsertionMode(const std::string& question, bool canInsert, CWnd* parent);

struct CDlgQuoteRowColor : RowColorDialog {
    CDlgQuoteRowColor(const RowColors& colors, CWnd* parent) : RowColorDialog(1575, "Quote Row Colors", colors, parent) {}
};

struct CDlgQuoteTitle : TitleDialog {
    CDlgQuoteTitle(const std::string& title, CWnd* parent) : TitleDialog(239, "Quote Sheet Title", title, parent) {}
};

struct CDlgSortQuotes : SortDialog {
    CDlgSortQuotes(FieldId field, bool ascending, CWnd* parent);
};
