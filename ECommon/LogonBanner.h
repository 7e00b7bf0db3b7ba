// The picture that an installation may show in its logon dialogs.
#pragma once
#include <string>

std::string LogonBannerFile(); // empty: there is none, and the dialogs show the suite's own
