// Pictures of windows as PNG, BMP or JPEG files, with a stamp of the year and the publisher.
#pragma once
#include "platform/core/include/Geometry.h"
#include "platform/core/include/Types.h"

#include <string>

class CWnd;

void ExportViewImage(CWnd& childFrame, const LOGFONT& font, COLORREF text, COLORREF back); // of a maximised one the whole main window
void ExportFrameImage(CWnd& mainFrame);

std::string ProposedImageName(const std::string& title);
