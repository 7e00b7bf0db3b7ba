// The pages on how market data are kept, built and shown.
#pragma once
#include "ravolt/settings/PreferencePage.h"

class CMainPropertyPage_Connection : public PreferencePage {
public:
    CMainPropertyPage_Connection();
};

class CMainPropertyPage_MultiMinuteBars : public PreferencePage {
public:
    CMainPropertyPage_MultiMinuteBars();
};

class CMainPropertyPage_HotLists : public PreferencePage {
public:
    CMainPropertyPage_HotLists();
};

class CMainPropertyPage_LevelII : public PreferencePage {
public:
    CMainPropertyPage_LevelII();

protected:
    BOOL OnInitDialog() override;
};
