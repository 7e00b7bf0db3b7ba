// A chart without a window whose studies are computed by the real indicators, from one-minute bars of a scripted data manager.
#pragma once
#include "client/refdata/MarketTime.h"
#include "ravolt/base/Profile.h"
#include "ravolt/panes/StudyPane.h"
#include "ravolt/studies/ListStudy.h"
#include "ravolt/studies/StudyDefaults.h"
#include "tests/support/ScriptedQuillmod.h"
#include "tests/support/TestChart.h"

#include <filesystem>

struct WithManager {
    ScriptedQuillmod manager; // outlives the session
};

class StudyChart : public WithManager, public TestChart {
public:
    std::vector<std::string> requests; // of the studies

    explicit StudyChart(CSize size = {900, 480}, int bars = 600, bool narrowest = false)
        : TestChart(size), m_prices(ScriptedRecords::Bars(bars + kToCome)) {
        while (narrowest && m_pHScale->DecreaseSpacing()) {}
        session.serverTime = 3234230100u; // a Friday, 10:30
        session.globals.m_LogonSettings.UseZentrik = session.globals.m_bMaintainZentrikConnection = 1;
        session.globals.m_pQuillmod = &manager;
        GetCurve()->SetRecordSet(Create("XYZ,1"), false);
        GetCurve()->Bind();
        GetMainRecordSet()->OnSize(1 - bars, 0);
        std::vector<ScriptedBar> history;
        for (int32_t record = 1 - bars; record <= 0; ++record) history.push_back(BarAt(record));
        manager.LastSet().BackFill(history);
        RefreshPanes(true);
    }

    // An overlay joins the prices. A pane study takes its height from them.
    CurveStudy& Add(int type, CDataPane* into = nullptr, int height = 90) {
        if (FindStudyKind(type)->list) {
            CDataPane& pane = into ? *into : Price();
            pane.Studies().ToggleStudy(type);
            pane.RefreshAll();
            return static_cast<CurveStudy&>(*pane.Studies().FindStudy(type));
        }
        CDataPane& pane = *m_arrPanes.emplace_back(std::make_unique<CStudyPane>(*this, 0, type));
        const CRect prices = Price().GetRect();
        Place(Price(), prices.top, prices.bottom - height);
        Place(pane, prices.bottom - height, prices.bottom);
        pane.Studies().RequestStudyData(*pane.Studies().List().front());
        invalid = {All()};
        return static_cast<CurveStudy&>(*pane.Studies().List().front());
    }

    void Trade(double change) {
        ScriptedBar bar = BarAt(m_newest);
        bar.last += change;
        bar.high = std::max(bar.high, bar.last);
        bar.low = std::min(bar.low, bar.last);
        manager.LastSet().Update(bar);
    }
    void NewBar() { manager.LastSet().Update(BarAt(++m_newest)); }

    TRecordSet* CreateStudySet(const std::string& expression) override {
        requests.push_back(expression);
        return Create(expression);
    }

private:
    static constexpr int kToCome = 100;
    TRecordSet* Create(const std::string& expression) {
        return session.GetOperatorMgr().CreateTRecordSet(expression.c_str(), TRecordSet::Slides);
    }
    void Place(CDataPane& pane, int top, int bottom) {
        const int right = Price().GetRect().right;
        pane.SetRect({0, top, right, bottom});
        pane.GetVScale()->SetRect({right, top, All().right, bottom});
    }
    ScriptedBar BarAt(int32_t record) const {
        const ScriptedRecords::Record& bar = m_prices[m_prices.size() - size_t(1 + kToCome - record)];
        uint32_t time = 0;
        GetMainRecordSet()->GetETime(record, TRecordSet::OpenTime, &time);
        return {MarketToUtc(time), bar[0], bar[1], bar[2], bar[3], uint32_t(bar[4])};
    }

    const std::vector<ScriptedRecords::Record> m_prices;
    int32_t m_newest = 0;
};

inline void UseFactoryDefaults() {
    std::filesystem::remove_all(GetUserFolder());
    LoadStudyDefaults();
}

// The member behind a control of the study's dialog.
inline const DlgField& FieldOfControl(int type, UINT control) {
    for (const StudySetting& setting : FindStudyKind(type)->settings.Rows())
        if (setting.member.row && setting.member.row->id == control) return setting.member.field;
    throw std::out_of_range("no such control");
}
inline void SetDefault(int type, UINT control, const DlgValue& value) {
    FieldOfControl(type, control).Set(UserDefaults(*FindStudyKind(type)).Record(), value);
}
