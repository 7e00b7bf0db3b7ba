#include "ravolt/panes/PaneStudies.h"

#include "ECommon/StreamData.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/panes/DataPane.h"
#include "ravolt/panes/Study.h"

#include <algorithm>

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
    if (m_pSelStudy == &study) m_pSelStudy = nullptr, m_nSelInstance = -1;
    std::erase_if(m_studies, [&](const auto& held) { return held.get() == &study; });
}

void PaneStudies::DeleteAllStudies() {
    m_pSelStudy = nullptr;
    m_nSelInstance = -1;
    const auto deleted = std::move(m_studies); // nobody finds them any more while they end
    m_studies.clear();
}

// Data

void PaneStudies::RequestStudyData(CStudy& study) {
    const TRecSetCurve* curve = m_pane.GetCurve();
    const CHScalePane* scale = m_pane.GetHScale();
    std::string expr;
    if (!curve || !scale || !curve->GetExpr(expr, true) || expr.empty()) return;
    const size_t comma = expr.find(',');
    const bool ticks = comma != std::string::npos && expr[comma + 1] == '0';
    if (ticks) expr += ",&FilterBid=0&FilterAsk=0&FilterTrade=1&FilterInfo=0";
    study.Request(expr, ticks, scale->ComputeNRecs(), scale->GetAnchorTime(), scale->GetBarOffset());
}

void PaneStudies::RequestAllStudies(const std::string& expr, bool ticks) {
    const CHScalePane* scale = m_pane.GetHScale();
    if (!scale) return;
    for (const auto& study : m_studies) study->Request(expr, ticks, scale->ComputeNRecs(), scale->GetAnchorTime(), scale->GetBarOffset());
}

void PaneStudies::ScrollStudies(int32_t records) {
    for (const auto& study : m_studies) study->Scroll(records);
}

void PaneStudies::SetNRecsStudies(int32_t records) {
    for (const auto& study : m_studies) study->SetNRecs(records);
}

void PaneStudies::MergeStudyRanges(ScaleInfo& info, int mode) const {
    constexpr int kPriceAndStudies = 1;
    // Overlaid expressions look at the range of all the others, so they come last; they are asked in every mode to fit themselves in.
    const auto isOverlay = [](const CStudy& study) { return study.GetType() == 5 || study.GetType() == 7; };
    for (const bool overlays : {false, true}) {
        if (!overlays && mode != kPriceAndStudies) continue;
        for (const auto& study : m_studies) {
            if (isOverlay(*study) != overlays) continue;
            double max = info.dMax, min = info.dMin;
            study->GetValueRange(max, min, info);
            if (mode != kPriceAndStudies) continue;
            info.dMax = std::max(info.dMax, max);
            info.dMin = std::min(info.dMin, min);
        }
    }
}

void PaneStudies::AddStudiesCursorLabels(int32_t record, std::vector<CursorLabel>& labels) const {
    for (const auto& study : m_studies) {
        const size_t first = labels.size();
        study->AddCursorLabels(record, labels);
        if (!study->IsPriceValued()) continue;
        for (size_t i = first; i < labels.size(); ++i) {
            labels[i].FormatDWord().MarkTextSet();
            m_pane.GetView().ShortenPriceText(labels[i].m_szText);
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
    constexpr int kFirstPaneStudy = 500, kMovingAverage = 1, kVolume = 501;
    const int type = stream.GetLong();
    auto study = CreateStudy(type, m_pane);
    if (study) {
        study->Load(stream);
    } else {
        const bool onChart = type < kFirstPaneStudy;
        Frame().RecordWorkspaceContentProblem(Format(
            onChart ? "On-chart study type %d (replaced by moving average)" : "Pane study type %d (replaced by volume study)", type));
        stream.CloseBlock(stream.OpenBlock());
        study = CreateStudy(onChart ? kMovingAverage : kVolume, m_pane);
    }
    if (study) m_studies.push_back(std::move(study));
}
