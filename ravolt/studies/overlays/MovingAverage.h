// Averages that are added without a dialog. They have no data until the next request.
#pragma once
#include "platform/core/include/Types.h"

#include <string>

class CDataPane;

void AddMovingAverage(CDataPane& pane, int length, int offset, int width, COLORREF color);

// The oldest workspaces keep an average as a curve of the chart, such as "MA(IBM,Close,10,2),D".
void AddMovingAverageFromText(CDataPane& pane, const std::string& request, int width, COLORREF color);
