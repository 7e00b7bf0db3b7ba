// The studies of a data pane, in the order in which they were added, and the instance that the user has selected.
#pragma once
#include "platform/core/include/Geometry.h"
#include "ravolt/panes/CursorLabel.h"
#include "ravolt/panes/ScalePane.h"

#include <memory>
#include <string>
#include <vector>

class CDataPane;
class CStudy;
class StreamData;

class PaneStudies {
public:
    explicit PaneStudies(CDataPane& pane);
    ~PaneStudies();
    PaneStudies(const PaneStudies&) = delete;
    PaneStudies& operator=(const PaneStudies&) = delete;

    const std::vector<std::unique_ptr<CStudy>>& List() const { return m_studies; }
    bool IsEmpty() const { return m_studies.empty(); }
    CStudy* FindStudy(int type) const;         // null: none of that type
    CStudy* FindInstance(int& instance) const; // whose markers are counted through all studies; then the number within it
    int GetInstanceCount() const;

    int AddStudyOfType(int type); // without a dialog; -1: no maker knows it
    void RemoveStudy(CStudy& study);
    void DeleteAllStudies();

    void RequestStudyData(CStudy& study);
    void RequestAllStudies(const std::string& expr, bool ticks);
    void ScrollStudies(int32_t records);
    void SetNRecsStudies(int32_t records);
    void MergeStudyRanges(ScaleInfo& info, int mode) const; // widens the range of the price
    void AddStudiesCursorLabels(int32_t record, std::vector<CursorLabel>& labels) const;

    void Save(StreamData& stream, bool volumePane) const;
    void Load(StreamData& stream);

    CStudy* m_pSelStudy = nullptr; // studies read and change both
    int m_nSelInstance = -1;

private:
    void LoadStudy(StreamData& stream);
    CDataPane& m_pane;
    std::vector<std::unique_ptr<CStudy>> m_studies;
};
