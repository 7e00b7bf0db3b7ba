// The settings of a study, and the one table that says how each is stored and edited. A study's file knows its struct; the frame holds it
// as a StudySettings and reaches its members through the table.
#pragma once
#include "ravolt/base/StoredMembers.h"

#include <any>
#include <optional>

struct ChartSettings;

class StudySettings {
public:
    template <class Values> explicit StudySettings(Values values)
        : m_values(std::move(values)), m_address([](std::any& held) -> void* { return std::any_cast<Values>(&held); }) {}

    template <class Values> const Values& As() const { return std::any_cast<const Values&>(m_values); }
    template <class Values> Values& As() { return std::any_cast<Values&>(m_values); }
    void* Record() { return m_address(m_values); } // for DlgFields; assigning to the settings moves it
    const void* Record() const { return const_cast<StudySettings*>(this)->Record(); }

private:
    std::any m_values;
    void* (*m_address)(std::any&);
};

// A function of a study's own struct, for the frame to call.
template <class Result, class... Arguments> class OfSettings {
public:
    OfSettings() = default;
    template <class Values> OfSettings(Result (*function)(const Values&, Arguments...))
        : m_call(
            [function](const StudySettings& settings, Arguments... arguments) { return function(settings.As<Values>(), arguments...); }) {}
    Result operator()(const StudySettings& settings, Arguments... arguments) const { return m_call(settings, arguments...); }

private:
    std::function<Result(const StudySettings&, Arguments...)> m_call;
};

inline const Fallback kKept; // in a layout: the user's default; in the file of defaults: the factory value

// A row of the table. The rows stand in the order of the dialog; `place` gives the stored order.
struct StudySetting {
    // What is stored: a row of the dialog, or a member that no control shows.
    struct Member {
        Member(DlgRow shown) : field(shown.field), row(std::move(shown)) {}
        template <class Values, class T> Member(T Values::*member) : field(member) {}
        Member(DlgField unshown) : field(std::move(unshown)) {}
        DlgField field;
        std::optional<DlgRow> row;
    };

    StudySetting(DlgRow unstored) : member(std::move(unstored)) {} // such as a heading
    StudySetting(StoredPlace at, Member stored) : place(std::move(at)), member(std::move(stored)) {}
    StudySetting(StoredPlace at, Member stored, const Fallback& always) : StudySetting(std::move(at), std::move(stored), always, always) {}
    StudySetting(StoredPlace at, Member stored, Fallback layout, Fallback defaults)
        : place(std::move(at)), member(std::move(stored)), inLayout(std::move(layout)), inDefaults(std::move(defaults)) {}

    StudySetting OnPage(DlgRow row) &&;                        // the sheet of defaults shows this row instead
    StudySetting NoDefault() &&;                               // the three buttons of defaults leave it alone
    StudySetting LayoutOnly() &&;                              // the file of defaults doesn't hold it
    StudySetting LikeChart(COLORREF ChartSettings::*color) &&; // shown in place of the factory's

    StoredPlace place;
    Member member;
    std::optional<Fallback> inLayout, inDefaults; // none: as the table says for all
    std::optional<DlgRow> pageRow;
    bool hasDefault = true, layoutOnly = false;
    size_t page = 0; // of a study that has several
    COLORREF ChartSettings::*chartColor = nullptr;
};

// What the members become that a stored block lacks, unless their rows say otherwise.
struct Fallbacks {
    Fallback inLayout = kKept, inDefaults = kKept;
    StoredMembers::MissingBlock missingDefaults = StoredMembers::MissingBlock::kChangeNothing;
};
inline const Fallbacks kZeroWhenMissing{0, 0, StoredMembers::MissingBlock::kTakeFallbacks};
inline const Fallbacks kZeroInLayouts{.inLayout = 0};
inline const Fallbacks kKeptWhenMissing;

class SettingTable {
public:
    // The start values of the struct are the factory values.
    template <class Values> SettingTable(Values factory, const Fallbacks& fallbacks, std::vector<StudySetting> rows)
        : m_factory(std::move(factory)), m_rows(std::move(rows)) {
        FindStoredMembers(fallbacks);
    }

    const StudySettings& Factory() const { return m_factory; }
    const std::vector<StudySetting>& Rows() const { return m_rows; }
    const StoredMembers& InLayout() const { return m_inLayout; }
    const StoredMembers& InDefaults() const { return m_inDefaults; }
    std::vector<DlgRow> DialogRows(bool ofDefaults, size_t page) const; // without the buttons

    void CopyDefaults(const StudySettings& from, StudySettings& to, size_t page) const;
    void HoldHiddenToLimits(StudySettings& settings) const; // the user could not correct them
    void HoldToLimits(StudySettings& settings) const;       // a damaged file may hold what no form takes
    StudySettings WithScreenColors(const ChartSettings& chart, StudySettings settings) const;

private:
    void FindStoredMembers(const Fallbacks& fallbacks);
    StudySettings m_factory;
    std::vector<StudySetting> m_rows;
    StoredMembers m_inLayout, m_inDefaults;
};
