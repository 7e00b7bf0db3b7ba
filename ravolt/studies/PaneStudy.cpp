#include "ravolt/studies/PaneStudy.h"

#include "ECommon/StreamData.h"
#include "ravolt/studies/StudyDefaults.h"
#include "ravolt/studies/StudyDialog.h"

CPaneStudy::CPaneStudy(const StudyKind& kind, CDataPane& pane) : CurveStudy(kind, pane) { Append(UserDefaults(kind)); }

StudyResult CPaneStudy::PropertiesCanBeImmediate(bool) {
    const auto stillThere = WatchLifetime();
    StudySettings settings = m_instances.front()->Settings();
    if (!EditStudySettings(m_kind, settings) || !stillThere()) return kStudyCancelled;
    m_instances.clear();
    Append(std::move(settings));
    return kStudyAccepted;
}

void CPaneStudy::Save(StreamData& stream) const {
    stream.PutLong(m_type);
    m_kind.settings.InLayout().Write(stream, m_instances.front()->Settings().Record());
}

void CPaneStudy::Load(StreamData& stream) {
    m_instances.clear();
    LoadInstance(stream);
}
