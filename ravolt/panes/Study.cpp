#include "ravolt/panes/Study.h"

#include "ravolt/panes/DataPane.h"

#include <map>

static std::map<int, StudyMaker::Make>& Makers() {
    static std::map<int, StudyMaker::Make> makers;
    return makers;
}

StudyMaker::StudyMaker(int type, Make make) { Makers()[type] = make; }

std::unique_ptr<CStudy> CreateStudy(int type, CDataPane& pane) {
    const auto maker = Makers().find(type);
    return maker != Makers().end() ? maker->second(pane) : nullptr;
}

bool IsPriceValuedType(int type) { return (type >= 1 && type <= 18) || type == 506 || type == 515; }
bool CStudy::IsPriceValued() const { return IsPriceValuedType(m_type); }

const char* GetPriceFieldName(int index) {
    static const char* const kNames[] = {"Open", "High", "Low", "Close", "AvgHL", "AvgHLC", "AvgOHLC", "AvgOC", "Volume"};
    return kNames[index >= 0 && index < int(std::size(kNames)) ? index : 3];
}

void CStudy::OnRecSetChange(int code, int32_t first, int32_t last) {
    constexpr int kSlid = 0;
    if (code == kSlid)
        m_pane.RefreshAll();
    else
        m_pane.RecordsChanged(first, last);
}
