// For the oldest workspaces, which keep an average as a curve of the chart.
#pragma once
#include "platform/core/include/Types.h"

#include <string>

class CDataPane;

void AddMovingAverageFromText(CDataPane& pane, const std::string& request, int width, COLORREF color); // such as "MA(IBM,Close,10,2),D"
