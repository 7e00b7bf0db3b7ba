// The page of the program's settings.
#pragma once
#include "brimlet/base/Settings.h"
#include "platform/ui/include/PropertySheet.h"

#include <map>

void ShowSettingsSheet();

class CSettingsPage : public CPropertyPage {
public:
    static constexpr UINT kNumber = 141, kClearHistory = 1017, kChooseFont = 1030; // the other controls have the number of their setting

    CSettingsPage();

private:
    void DoDataExchange(CDataExchange& dx) override;
    BOOL OnCommandNotice(UINT id, int code, CWnd* control) override;
    BOOL OnApply() override;
    void OnChooseFont();
    void OnClearHistory() { ClearHistory(); }
    void ShowFont();

    std::map<SettingId, int32_t> m_values;
    LOGFONT m_font = GetListFont();
};
