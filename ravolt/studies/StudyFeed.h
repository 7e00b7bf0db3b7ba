// One record set of a study, from the request to its release. It asks again while the symbol is being looked up.
//
// Its window does not slide by itself but is moved with the chart's: a set that slides does so only at its operator's next report, so one
// that is made after the last trade of a day would stay behind the chart.
#pragma once
#include "client/include/TRecordSet.h"
#include "ravolt/base/PendingExpression.h"

class CDataPane;

class StudyFeed final : private ITRecSetSink {
public:
    using Notice = std::function<void(int32_t first, int32_t last)>; // both kNoRecord: all is new

    // Extra records lie left of the chart. Whoever has just typed a symbol is told when there is none of that name.
    StudyFeed(CDataPane& pane, std::string expression, int extraRecords, bool tellsRefusal, Notice notice);
    ~StudyFeed();

    TRecordSet* Set() const { return m_set; } // null while there is none
    void SetNRecs(int records);
    void Scroll(int32_t delta, bool askForRecords);

private:
    bool Open();
    void AskAgain();
    void OnChange(TRecordSet* set, int code, int32_t first, int32_t last) override;

    CDataPane& m_pane;
    const std::string m_expression;
    const int m_extraRecords;
    const bool m_tellsRefusal;
    const Notice m_notice;
    TRecordSet* m_set = nullptr; // made and deleted through the client facade
    PendingExpression m_pending{[this] { AskAgain(); }};
};
