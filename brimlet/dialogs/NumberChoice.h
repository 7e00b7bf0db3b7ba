// Numbers in choices that can also be typed. A text counts as its leading number; one without is refused.
#pragma once
#include "platform/ui/include/Dialog.h"

void DDX_NumberChoice(CDataExchange& dx, UINT id, int32_t& value);

// For the greatest number of headlines: below 0 it reads "ALL", and a text without a number means that.
void DDX_LimitChoice(CDataExchange& dx, UINT id, int32_t& value);
DlgRow LimitRow(UINT id, const std::string& label);
