// What a row's symbol leads to: a new window, a research page, an alert. A window owns one and offers it its commands in OnCmdMsg.
#pragma once
#include "platform/core/include/CmdTarget.h"
#include "ravolt/quotes/FieldCatalogue.h"

class CWnd;
class LiveRow;

// "&New" takes the ID_SYMBOL_... commands; these are "&Research". All have their captions.
enum RowCommand : UINT {
    ID_ROW_HEADLINES = 33036,
    ID_ROW_SEC = 33037,
    ID_ROW_PRESS = 33038,
    ID_ROW_COMPANY = 33039,
    ID_ROW_PREMIUM = 33040,
    ID_ROW_FIRST_CALL = 33041,
    ID_ROW_ZACKS = 33042,
    ID_ROW_INSIDER = 33043,
    ID_ROW_ADD_ALERT = 33066 // the window binds it, since it knows the column
};

class RowCommands : public CCmdTarget {
public:
    explicit RowCommands(std::function<std::string()> expression); // of the current row; "" when it is no symbol

private:
    std::function<std::string()> m_expression;
};

bool CanAddAlertForCell(const LiveRow* row);
void AddAlertForCell(CWnd* parent, const LiveRow& row, FieldId field);
void AddAlertByDoubleClick(CWnd& window); // says why when there can be none
