// The pages on how windows look and workspaces behave.
#pragma once
#include "ravolt/settings/PreferencePage.h"

class CMainPropertyPage_Browser : public PreferencePage {
public:
    CMainPropertyPage_Browser();

protected:
    void DoDataExchange(CDataExchange& dx) override;
};

class CMainPropertyPage_Workspaces : public PreferencePage {
public:
    CMainPropertyPage_Workspaces();

protected:
    void DoDataExchange(CDataExchange& dx) override;

private:
    void OnSaveChoice();
};

class CMainPropertyPage_Display : public PreferencePage {
public:
    CMainPropertyPage_Display();
};

class CMainPropertyPage_Charts : public PreferencePage {
public:
    CMainPropertyPage_Charts();

protected:
    void DoDataExchange(CDataExchange& dx) override;

private:
    void OnClearScales();
};

class CMainPropertyPage_Compatibility : public PreferencePage {
public:
    CMainPropertyPage_Compatibility();
};

class CMainPropertyPage_TimeZone : public PreferencePage {
public:
    CMainPropertyPage_TimeZone();

protected:
    void DoDataExchange(CDataExchange& dx) override;
};
