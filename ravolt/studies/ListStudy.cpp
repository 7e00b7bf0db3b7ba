#include "ravolt/studies/ListStudy.h"

#include "platform/core/include/Services.h"
#include "ravolt/base/StreamBlock.h"
#include "ravolt/panes/DataPane.h"
#include "ravolt/studies/StudyDefaults.h"
#include "ravolt/studies/StudyDialog.h"

#include <algorithm>

ListStudy::ListStudy(const StudyKind& kind, CDataPane& pane) : CurveStudy(kind, pane) {
    if (!kind.list->beginsEmpty) Append(NewInstanceSettings(kind, pane.IsVolumePane()));
}

void ListStudy::DeleteAllInstances() {
    if (m_pane.Studies().SelectedStudy() == this) m_pane.Studies().ClearSelection();
    m_instances.clear();
}

// Instances

bool ListStudy::ToggleHidden() { return !m_instances.empty() && SetInstanceHidden(0, IsFirstInstanceVisible()); }

bool ListStudy::IsHidden() const { return !m_instances.empty() && std::ranges::all_of(m_instances, &StudyInstance::IsHidden); }

bool ListStudy::SetInstanceHidden(int instance, bool hidden) {
    return size_t(instance) < m_instances.size() && m_instances[size_t(instance)]->SetHidden(hidden);
}

bool ListStudy::SetAllInstancesHidden(bool hidden) {
    bool changed = false;
    for (const auto& instance : m_instances) changed |= instance->SetHidden(hidden);
    return changed;
}

bool ListStudy::HitTest(CPoint point, int& distance, int& instance) const {
    bool found = false;
    for (size_t i = 0; i < m_instances.size(); ++i) {
        const std::optional<int> away = m_instances[i]->DistanceTo(point);
        if (!away || (found && *away >= distance)) continue;
        found = true;
        distance = *away;
        instance = int(i);
    }
    return found;
}

int ListStudy::LengthInSight(int instance) const {
    return size_t(instance) < m_instances.size() ? m_instances[size_t(instance)]->LengthInSight() : 0;
}

bool ListStudy::DeleteInstance(int instance) {
    if (size_t(instance) < m_instances.size()) m_instances.erase(m_instances.begin() + instance);
    return m_instances.empty();
}

void ListStudy::ShowSelectedReport() {
    if (const auto selected = size_t(m_pane.Studies().SelectedInstance(*this)); selected < m_instances.size())
        m_instances[selected]->ShowReport();
}

// The dialogs

bool ListStudy::EditEntries(StudyEntries& entries, bool immediate) {
    if (immediate && m_kind.list->editsOne && !entries.empty()) return EditStudySettings(m_kind, entries[CurrentEntry(entries)].settings);
    return StudyListDialog(m_kind, entries, m_pane.IsVolumePane()).DoModal() == IDOK;
}

StudyResult ListStudy::PropertiesCanBeImmediate(bool immediate) {
    const auto stillThere = WatchLifetime();
    StudyEntries entries;
    for (const auto& instance : m_instances)
        entries.push_back({instance->Settings(), int(entries.size()) == m_pane.Studies().SelectedInstance(*this)});
    if (!EditEntries(entries, immediate) || !stillThere()) return kStudyCancelled;
    if (const auto isBlank = m_kind.list->isBlank) std::erase_if(entries, [&](const StudyEntry& entry) { return isBlank(entry.settings); });

    DeleteAllInstances();
    for (StudyEntry& entry : entries) {
        Append(std::move(entry.settings));
        m_instances.back()->TellRefusal();
        if (entry.selected && !m_instances.back()->IsHidden()) m_pane.Studies().Select(*this, int(m_instances.size()) - 1);
    }
    return m_instances.empty() ? kStudyRemove : kStudyAccepted;
}

// Layouts

void ListStudy::Save(StreamData& stream) const {
    stream.PutLong(m_type);
    const StreamBlock block(stream);
    stream.PutLong(int32_t(m_instances.size()));
    for (const auto& instance : m_instances) m_kind.settings.InLayout().Write(stream, instance->Settings().Record());
}

void ListStudy::Load(StreamData& stream) {
    DeleteAllInstances();
    const StreamBlock block(stream);
    for (int32_t count = stream.GetLong(); count > 0 && stream.BytesLeft(); --count) LoadInstance(stream);
}
