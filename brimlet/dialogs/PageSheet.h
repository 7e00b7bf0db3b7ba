// The program's sheets, which all hold a single page.
#pragma once
#include "platform/ui/include/PropertySheet.h"

void ShowPageInSheet(const std::string& caption, CPropertyPage& page, CWnd* parent = nullptr);

bool IsChangeOfValue(const CWnd* control, int notice); // such a notice lights the Apply button
