#include "ravolt/studies/StudyDefaults.h"

#include "platform/core/include/Paths.h"
#include "platform/core/include/Services.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/Profile.h"
#include "ravolt/base/StreamBlock.h"
#include "ravolt/base/UnsavedValues.h"
#include "ravolt/base/WritableFile.h"
#include "ravolt/studies/StudyCommands.h"
#include "ravolt/studies/StudyDialog.h"

#include <map>

namespace {

constexpr char kSharedFile[] = "StudyDefaults.dat";

std::optional<std::map<int, StudySettings>> s_defaults; // by type; those that are missing have their factory values

std::string PathOf(const char* file) { return PathJoin(GetUserFolder(), file); }

// The rows that have a number in this column, in its order.
std::map<int, const StudyRow*> RowsBy(int StudyRow::*column) {
    std::map<int, const StudyRow*> rows;
    for (const StudyRow& row : StudyRows())
        if (row.*column) rows[row.*column] = &row;
    return rows;
}

void ReadBlock(StreamData& stream, const StudyRow& row) {
    const StudyKind& kind = *FindStudyKind(row.type);
    kind.settings.InDefaults().Read(stream, UserDefaults(kind).Record());
}

void WriteBlock(StreamData& stream, const StudyRow& row) {
    const StudyKind& kind = *FindStudyKind(row.type);
    kind.settings.InDefaults().Write(stream, UserDefaults(kind).Record());
}

bool SaveFile(const char* file, bool tell, const std::function<void(StreamData&)>& write) {
    return SaveOrKeepStream(PathOf(file), tell ? "The defaults of the studies" : "", write);
}

} // namespace

StudySettings& UserDefaults(const StudyKind& kind) {
    if (!s_defaults) LoadStudyDefaults();
    return s_defaults->try_emplace(kind.type, kind.settings.Factory()).first->second;
}

StudySettings NewInstanceSettings(const StudyKind& kind, bool volumePane) {
    StudySettings settings = UserDefaults(kind);
    if (volumePane && kind.list->volumeSource) kind.list->volumeSource.Set(settings.Record(), int64_t(kVolumeField));
    return settings;
}

void LoadStudyDefaults() {
    s_defaults.emplace();
    if (StreamData stream; stream.Open(PathOf(kSharedFile), false))
        if (const StreamBlock all(stream); all)
            for (const auto& [place, row] : RowsBy(&StudyRow::placeInDefaults)) ReadBlock(stream, *row);
    for (const StudyRow& row : StudyRows())
        if (StreamData stream; row.defaultsFile && stream.Open(PathOf(row.defaultsFile), false)) ReadBlock(stream, row);
}

void SaveStudyDefaults() {
    if (!ConfirmFileNotReadOnly(PathOf(kSharedFile))) return; // the others would only repeat the message, here and below
    const bool saved = SaveFile(kSharedFile, true, [](StreamData& stream) {
        const StreamBlock all(stream);
        for (const auto& [place, row] : RowsBy(&StudyRow::placeInDefaults)) WriteBlock(stream, *row);
    });
    for (const StudyRow& row : StudyRows())
        if (row.defaultsFile && (!saved || ConfirmFileNotReadOnly(PathOf(row.defaultsFile))))
            SaveFile(row.defaultsFile, saved, [&row](StreamData& stream) { WriteBlock(stream, row); });
}

void EditStudyDefaults() {
    constexpr UINT kHelpTopic = 1021;
    std::map<const StudyKind*, StudySettings> edited;
    std::vector<std::unique_ptr<CPropertyPage>> pages;
    CPropertySheet sheet("Study Global Preferences");
    sheet.m_helpContext = kHelpTopic;
    for (const StudyRow& row : StudyRows()) {
        if (!row.placeInSheet || (row.type == kAdaptiveAverageStudy && !Prefs().m_bAdaptiveAverage)) continue;
        const StudyKind* kind = FindStudyKind(row.type);
        StudySettings& settings = edited.emplace(kind, UserDefaults(*kind)).first->second;
        const bool single = kind->pages.size() == 1;
        for (size_t page = 0; page < kind->pages.size(); ++page)
            sheet.AddPage(*pages.emplace_back(MakeStudyPage(*kind, page, settings)), single ? row.command.caption : "");
    }
    if (sheet.DoModal() != IDOK) return;
    for (const auto& [kind, settings] : edited) UserDefaults(*kind) = settings;
    SaveStudyDefaults();
}
