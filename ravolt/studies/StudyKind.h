// All that the frame knows of a type of study. Its file announces it, and it is made at its first use:
//
//   const StudyKindMaker s_rsi(kRsiStudy, RsiKind);
#pragma once
#include "ravolt/panes/Study.h"
#include "ravolt/studies/StudyPlan.h"
#include "ravolt/studies/StudySettings.h"

class CDialog;
class StudyFormRules;
class StudyInstance;

struct DialogName {
    UINT number = 0;
    const char* caption = "";
};

struct StudyPageName {
    DialogName name;
    const char* tab = nullptr; // of a study that is itself edited in a sheet of several pages
};

// Of a study that holds any number of instances.
struct StudyListKind {
    DialogName dialog;
    UINT listBox = 1044;
    OfSettings<std::string> label = {}; // of an entry, without " (hidden)"
    DlgField swatch = {};
    DlgField hidden = {};       // none: it cannot be hidden
    DlgField volumeSource = {}; // the price field that is the volume when an instance is made in a volume pane
    bool beginsEmpty = false;
    bool editsOne = true;                            // Alt+Enter opens the selected instance without the list
    bool removeAllEnds = false;                      // "Remove All" needs no OK
    const char* labelAtFirst = nullptr;              // of every entry until it is edited
    const char* picture = nullptr;                   // beside the buttons
    void (*prepareAdded)(StudySettings&) = nullptr;  // where "Add" departs from the user's defaults
    bool (*isBlank)(const StudySettings&) = nullptr; // "Add" opens such an entry instead of a new one

    bool IsHidden(const StudySettings& settings) const { return hidden && hidden.Get(settings.Record()) != DlgValue(int64_t(0)); }
};

struct StudyKind {
    using MakeInstance = std::unique_ptr<StudyInstance> (*)(const StudyKind&, CDataPane&, StudySettings);
    using MakeStudy = std::unique_ptr<CStudy> (*)(const StudyKind&, CDataPane&);

    SettingTable settings;
    OfSettings<StudyPlan, const std::string&> plan; // for a symbol; its colours are already those for the chart's ground
    DialogName dialog;
    std::vector<StudyPageName> pages = {}; // in the sheet of defaults
    std::optional<StudyListKind> list = {};

    // Seldom needed
    void (*controlRule)(CDialog& dialog, UINT control) = nullptr; // after the user has changed a control; 0 when the dialog opens
    std::unique_ptr<StudyFormRules> (*formRules)(CDialog&, StudySettings&) = nullptr; // RulesOf<ScriptEditor>
    bool defaultButtons = true;
    int defaultsOf = 0;              // the type whose defaults these buttons use, when it is another one
    MakeInstance instance = nullptr; // one with drawing of its own: InstanceOf<VolumeBars>
    MakeStudy study = nullptr;       // a class derived from ListStudy or CPaneStudy

    int type = 0; // the maker's
};

template <class Instance> std::unique_ptr<StudyInstance> InstanceOf(const StudyKind& kind, CDataPane& pane, StudySettings settings) {
    return std::make_unique<Instance>(kind, pane, std::move(settings));
}

template <class Study> std::unique_ptr<CStudy> StudyOf(const StudyKind& kind, CDataPane& pane) {
    return std::make_unique<Study>(kind, pane);
}

class StudyKindMaker {
public:
    StudyKindMaker(int type, StudyKind (*make)());

private:
    StudyMaker m_maker;
};

const StudyKind* FindStudyKind(int type); // null: none has been announced
