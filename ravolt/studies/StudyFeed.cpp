#include "ravolt/studies/StudyFeed.h"

#include "client/include/ArkwellClient.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/panes/DataPane.h"

StudyFeed::StudyFeed(CDataPane& pane, std::string expression, int extraRecords, bool tellsRefusal, Notice notice)
    : m_pane(pane), m_expression(std::move(expression)), m_extraRecords(extraRecords), m_tellsRefusal(tellsRefusal),
      m_notice(std::move(notice)) {
    Open();
}

StudyFeed::~StudyFeed() { pArkwellClient->DeleteTRecordSet(m_set); }

bool StudyFeed::Open() {
    m_set = m_pane.GetView().CreateStudySet(m_expression);
    if (!m_set) {
        if (!m_pending.Refused(m_expression) && m_tellsRefusal) Frame().TellRefusedStudy(m_pending.Notice());
        return false;
    }
    m_pending.Forget();
    const CHScalePane& scale = *m_pane.GetHScale();
    m_set->SetAutoUpdate(TRecordSet::Fixed);
    m_set->Init(0, scale.GetAnchorTime());
    Scroll(scale.GetLastIndex(), false);
    SetNRecs(scale.ComputeNRecs());
    m_set->SetSink(this);
    return true;
}

void StudyFeed::AskAgain() {
    if (Open()) m_notice(kNoRecord, kNoRecord);
}

void StudyFeed::SetNRecs(int records) {
    if (m_set) m_set->SetNRecs(records + m_extraRecords, true);
}

void StudyFeed::Scroll(int32_t delta, bool askForRecords) {
    if (m_set) m_set->Scroll(delta, askForRecords);
}

void StudyFeed::OnChange(TRecordSet*, int code, int32_t first, int32_t last) {
    constexpr int kRecordsChanged = 1;
    if (code == kRecordsChanged)
        m_notice(first, last);
    else
        m_notice(kNoRecord, kNoRecord);
}
