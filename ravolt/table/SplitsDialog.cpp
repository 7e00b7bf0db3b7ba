#include "ravolt/table/SplitsDialog.h"

#include "client/include/ArkwellClient.h"
#include "platform/core/include/Services.h"

using namespace dlg;

static const DlgRow s_rows[] = {Memo(1000, "", &CDlgCorpActs::Values::lines).ReadOnly().Size(340, 150), Buttons(),
                                Push(IDOK, "OK").Focus()};

CDlgCorpActs::CDlgCorpActs(CWnd* parent, const std::string& symbol)
    : CDialog(1679, "History of Splits for " + symbol, s_rows, &m_values, parent) {
    std::vector<std::string> lines;
    SplitQuery query{symbol.c_str(), &lines};
    pArkwellClient->SetParam(Param::Splits, &query);
    for (const std::string& line : lines) m_values.lines += line;
}
