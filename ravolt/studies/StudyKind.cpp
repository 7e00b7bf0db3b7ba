#include "ravolt/studies/StudyKind.h"

#include "ravolt/studies/ListStudy.h"
#include "ravolt/studies/PaneStudy.h"

#include <map>

namespace {

struct Announced {
    StudyKind (*make)() = nullptr;
    std::optional<StudyKind> kind;
};

std::map<int, Announced>& Kinds() {
    static std::map<int, Announced> kinds;
    return kinds;
}

std::unique_ptr<CStudy> MakeStudy(const StudyKind& kind, CDataPane& pane) {
    if (kind.study) return kind.study(kind, pane);
    if (kind.list) return std::make_unique<ListStudy>(kind, pane);
    return std::make_unique<CPaneStudy>(kind, pane);
}

} // namespace

StudyKindMaker::StudyKindMaker(int type, StudyKind (*make)())
    : m_maker(type, [type](CDataPane& pane) { return MakeStudy(*FindStudyKind(type), pane); }) {
    Kinds()[type].make = make;
}

const StudyKind* FindStudyKind(int type) {
    const auto found = Kinds().find(type);
    if (found == Kinds().end()) return nullptr;
    auto& [make, kind] = found->second;
    if (!kind) kind.emplace(make()).type = type;
    return &*kind;
}
