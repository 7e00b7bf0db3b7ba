// The pages of the preferences sheet, as WM_SHOW_OPTIONS_SHEET names them.
#pragma once
#include "platform/core/include/Types.h"

enum OptionsPage : WPARAM {
    kFirstPage = 0, // like any number that no page has
    kAlertManagementPage = 1,
    kAlertDeliveryPage = 2,
    kEmailPage = 3,
    kBrowserPage = 4,
    kConnectionPage = 5,
    kWorkspacesPage = 6,
    kDisplayPage = 7,
    kWallpaperPage = 9,
    kTimeZonePage = 10,
    kStalingPage = 12,
    kChartsPage = 15,
    kCompatibilityPage = 16,
    kOptionMontagePage = 20,
    kMultiMinuteBarsPage = 22,
    kCleardownPage = 23,
    kHotListsPage = 24
};
