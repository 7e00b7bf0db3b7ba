#include "ravolt/panes/PaneStudies.h"

#include "ECommon/EPrice.h"
#include "ECommon/StreamData.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/ExprLink.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/panes/DataPane.h"
#include "ravolt/panes/Study.h"

#include <algorithm>
#include <span>
#include <utility>

PaneStudies::PaneStudies(CDataPane& pane) : m_pane(pane) {}
PaneStudies::~PaneStudies() { DeleteAllStudies(); }

CStudy* PaneStudies::FindStudy(int type) const {
    for (const auto& study : m_studies)
        if (study->GetType() == type) return study.get();
    return nullptr;
}

CStudy* PaneStudies::FindInstance(int& instance) const {
    for (const auto& study : m_studies) {
        const int count = study->GetInstanceCount();
        if (instance < count) return study.get();
        instance -= count;
    }
    return nullptr;
}

int PaneStudies::GetInstanceCount() const {
    int count = 0;
    for (const auto& study : m_studies) count += study->GetInstanceCount();
    return count;
}

// The list

int PaneStudies::AddStudyOfType(int type) {
    auto study = CreateStudy(type, m_pane);
    if (!study) return -1;
    m_studies.push_back(std::move(study));
    return int(m_studies.size()) - 1;
}

void PaneStudies::RemoveStudy(CStudy& study) {
    if (m_selectedStudy == &study) ClearSelection();
    std::erase_if(m_studies, [&](const auto& held) { return held.get() == &study; });
}

void PaneStudies::DeleteAllStudies() {
    m_selectedStudy = nullptr;
    const auto deleted = std::move(m_studies); // nobody finds them any more while they end
    m_studies.clear();
}

// What the user does

bool PaneStudies::AddStudy(int type, bool immediate) {
    if (CStudy* held = FindStudy(type)) {
        const bool wasHidden = !immediate && held->IsHidden();
        if (!EditStudy(*held, immediate)) return false;
        held = FindStudy(type); // it may have been removed
        if (wasHidden && held && held->IsHidden() && held->SetAllInstancesHidden(false)) RequestStudyData(*held); // he has asked for it
        return true;
    }
    auto study = CreateStudy(type, m_pane);
    if (!study || study->PropertiesCanBeImmediate(immediate) != kStudyAccepted) return false;
    RequestStudyData(*m_studies.emplace_back(std::move(study)));
    return true;
}

bool PaneStudies::AddStudyFromText(int type, const std::string& text) {
    const bool isNew = !FindStudy(type);
    if (isNew && AddStudyOfType(type) < 0) return false;
    CStudy& study = *FindStudy(type);
    const bool added = study.AddInstanceFromText(text);
    if (added)
        RequestStudyData(study);
    else if (isNew)
        RemoveStudy(study);
    return added;
}

bool PaneStudies::MayRemoveLast() { return m_pane.IsBarPane() || m_pane.Lines().MayGoWithPane(); }

bool PaneStudies::EditStudy(CStudy& study, bool immediate) {
    const StudyResult result = study.PropertiesCanBeImmediate(immediate);
    if (result == kStudyAccepted) RequestStudyData(study);
    if (result == kStudyRemove) {
        if (m_studies.size() == 1 && !MayRemoveLast()) return false;
        RemoveStudy(study);
    }
    return result != kStudyCancelled;
}

bool PaneStudies::ToggleStudy(int type) {
    if (CStudy* held = FindStudy(type)) {
        held->ToggleHidden();
        if (m_selectedStudy == held) ClearSelection();
    } else if (AddStudyOfType(type) < 0) {
        return false;
    }
    RequestStudyData(*FindStudy(type));
    return true;
}

bool PaneStudies::SetAllInstancesHidden(bool hidden) {
    bool changed = false;
    for (const auto& study : m_studies) {
        if (!study->SetAllInstancesHidden(hidden)) continue;
        if (m_selectedStudy == study.get() && hidden) ClearSelection();
        RequestStudyData(*study);
        changed = true;
    }
    return changed;
}

bool PaneStudies::HideSelectedInstance() {
    CStudy* study = m_selectedStudy;
    if (!study) return false;
    study->SetInstanceHidden(m_selectedInstance, true);
    ClearSelection();
    RequestStudyData(*study);
    return true;
}

bool PaneStudies::DeleteSelectedInstance() {
    CStudy* study = m_selectedStudy;
    if (!study || (GetInstanceCount() == 1 && !MayRemoveLast())) return false;
    const bool wasLast = study->DeleteInstance(m_selectedInstance);
    ClearSelection();
    if (wasLast) RemoveStudy(*study);
    return true;
}

// The selection

void PaneStudies::Select(CStudy& study, int instance) {
    if (SelectedInstance(study) == instance) return;
    m_selectedStudy = &study;
    m_selectedInstance = instance;
    m_pane.Invalidate();
}

void PaneStudies::ClearSelection() {
    if (std::exchange(m_selectedStudy, nullptr)) m_pane.Invalidate();
}

bool PaneStudies::SelectStudyAt(CPoint point) { return (Prefs().m_bMouseSelectionOfOnChartStudies && m_selectedStudy) || HitTest(point); }

bool PaneStudies::HitTest(CPoint point) {
    constexpr int kReach = 12; // pixels
    CStudy* nearest = nullptr;
    int least = kReach, nearestInstance = -1;
    for (const auto& study : m_studies) {
        int distance = 0, instance = 0;
        if (!study->HitTest(point, distance, instance) || distance >= least) continue;
        nearest = study.get();
        least = distance;
        nearestInstance = instance;
    }
    if (nearest && Prefs().m_bMouseSelectionOfOnChartStudies)
        Select(*nearest, nearestInstance);
    else
        ClearSelection();
    return m_selectedStudy != nullptr;
}

void PaneStudies::Hover(std::optional<CPoint> mouse) const {
    if (mouse && !m_pane.ContainsPoint(*mouse)) mouse.reset();
    for (const auto& study : m_studies) study->Hover(mouse);
}

// Data

void PaneStudies::RequestStudyData(CStudy& study) {
    if (std::string expr; m_pane.GetHScale() && m_pane.GetView().GetCurveExpr(m_pane.GetCurveIndex(), expr))
        study.Request(expr, IsTickExpression(expr));
}

void PaneStudies::RequestAllStudies(const std::string& expr, bool ticks) {
    if (!m_pane.GetHScale()) return;
    for (const auto& study : m_studies) study->Request(expr, ticks);
}

void PaneStudies::SlideStudies(int32_t records) {
    for (const auto& study : m_studies) study->Slide(records);
}

void PaneStudies::ScrollStudies(int32_t records) {
    for (const auto& study : m_studies) study->Scroll(records);
}

void PaneStudies::SetNRecsStudies(int32_t records) {
    for (const auto& study : m_studies) study->SetNRecs(records);
}

bool PaneStudies::IsRequestPending() const {
    return std::ranges::any_of(m_studies, [](const auto& study) { return study->IsRequestPending(); });
}

void PaneStudies::MergeStudyRanges(ScaleInfo& info, int mode) const {
    constexpr int kPriceAndStudies = 1;
    if (mode != kPriceAndStudies) return;
    for (const auto& study : m_studies) {
        double max = info.dMax, min = info.dMin;
        study->GetValueRange(max, min, info);
        info.dMax = std::max(info.dMax, max);
        info.dMin = std::min(info.dMin, min);
    }
}

bool PaneStudies::TakeRefitted() {
    bool refitted = false;
    for (const auto& study : m_studies) refitted |= study->TakeRefitted();
    return refitted;
}

void PaneStudies::AddStudiesCursorLabels(int32_t record, std::vector<CursorLabel>& labels) const {
    for (const auto& study : m_studies) {
        const size_t first = labels.size();
        study->AddCursorLabels(record, labels);
        for (CursorLabel& label : std::span(labels).subspan(first)) {
            std::string& text = label.m_szText;
            if (label.m_cPriceType == kMillionths && !text.empty())
                text = IndicatorText(label.m_dValue, std::max(IndicatorDecimals(label.m_dValue), m_pane.LeastDecimals()));
            if (label.m_bKeepsDecimals) continue;
            if (study->IsPriceValued()) m_pane.GetView().ShortenPriceText(text);
            text = m_pane.GetView().WithDecimals(text, label.m_cPriceType);
        }
    }
}

// Layouts

void PaneStudies::Save(StreamData& stream, bool volumePane) const {
    const int block = stream.OpenBlock();
    if (volumePane && m_studies.size() > 1) { // older programs read the volume alone
        stream.PutLong(1);
        m_studies[0]->Save(stream);
        const int others = stream.OpenBlock();
        stream.PutLong(int32_t(m_studies.size()) - 1);
        for (size_t i = 1; i < m_studies.size(); ++i) m_studies[i]->Save(stream);
        stream.CloseBlock(others);
    } else {
        stream.PutLong(int32_t(m_studies.size()));
        for (const auto& study : m_studies) study->Save(stream);
    }
    stream.CloseBlock(block);
}

void PaneStudies::Load(StreamData& stream) {
    const int block = stream.OpenBlock();
    const auto load = [&] {
        for (int count = stream.GetLong(); count > 0 && stream.BytesLeft(); --count) LoadStudy(stream);
    };
    load();
    if (m_pane.IsVolumePane()) {
        const int others = stream.OpenBlock();
        if (others) load();
        stream.CloseBlock(others);
    }
    stream.CloseBlock(block);
}

void PaneStudies::LoadStudy(StreamData& stream) {
    const int type = stream.GetLong();
    auto study = CreateStudy(type, m_pane);
    if (study) {
        study->Load(stream);
    } else {
        const bool onChart = type < kFirstPaneStudy;
        Frame().RecordWorkspaceContentProblem(Format(
            onChart ? "On-chart study type %d (replaced by moving average)" : "Pane study type %d (replaced by volume study)", type));
        stream.CloseBlock(stream.OpenBlock());
        study = CreateStudy(onChart ? kMovingAverageStudy : kVolumeStudy, m_pane);
    }
    if (study) m_studies.push_back(std::move(study));
}
