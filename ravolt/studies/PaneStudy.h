// A study with a single set of settings, in a pane of its own.
#pragma once
#include "ravolt/studies/CurveStudy.h"

class CPaneStudy : public CurveStudy {
public:
    CPaneStudy(const StudyKind& kind, CDataPane& pane);

    StudyResult PropertiesCanBeImmediate(bool immediate) override;
    void Save(StreamData& stream) const override;
    void Load(StreamData& stream) override;
};
