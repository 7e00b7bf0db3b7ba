// The picture behind the windows. What the user chooses shows at once, and is stored only with OK.
#pragma once
#include "ravolt/settings/PreferencePage.h"

class CMainPropertyPage_Wallpaper : public PreferencePage {
public:
    CMainPropertyPage_Wallpaper();
    uint32_t Commit() override;
    uint32_t Abandon() override;

protected:
    BOOL OnInitDialog() override;
    void DoDataExchange(CDataExchange& dx) override;

private:
    struct Choice {
        int32_t use = Prefs().m_bUseWallpaper;
        std::string path = Prefs().m_strWallpaperPath;
        bool operator==(const Choice&) const = default;
        void Show() const;
    };

    void OnApplyWallpaper();
    void ShowChoice(); // and tells when the picture can't be read
    void OnBrowse();

    const Choice m_opening;
    Choice m_choice;
};
