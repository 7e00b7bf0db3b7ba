// The pages on how long alerts live and how new ones are delivered.
#pragma once
#include "ravolt/alerts/Alarm.h"
#include "ravolt/settings/PreferencePage.h"

class CMainPropertyPage_AlertManagement : public PreferencePage {
public:
    CMainPropertyPage_AlertManagement();

protected:
    void DoDataExchange(CDataExchange& dx) override;
};

// What the user agrees to for the existing alerts is done at once, and stays after Cancel.
class CMainPropertyPage_AlertDelivery : public PreferencePage {
public:
    CMainPropertyPage_AlertDelivery();
    bool TurnsEmailOn() { return !m_mailedAtOpening && m_draft[&Preferences::m_bDoEmailAlert]; }

protected:
    BOOL OnInitDialog() override;
    void OnSetActive() override;
    void DoDataExchange(CDataExchange& dx) override;

private:
    void EnableSound();
    void OnFirstVisit();
    void OnDialog();
    void OnSound();
    void OnEmail();
    void OnPreview();
    void OnBrowse();

    const bool m_mailedAtOpening = Prefs().m_bDoEmailAlert;
};
