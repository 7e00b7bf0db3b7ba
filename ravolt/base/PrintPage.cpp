#include "ravolt/base/PrintPage.h"

#include "platform/core/include/Text.h"
#include "ravolt/base/SuiteTime.h"

#include <algorithm>

constexpr char kNotice[] = "%s  -  Ravolt, \xA9 %s Zentrik";

void PrintPage(CDC& dc, const std::string& title, CSize window, const std::function<void(CDC&)>& draw, const std::string& pageNote) {
    const CPoint margin{dc.GetDeviceCaps(LOGPIXELSX) / 4, dc.GetDeviceCaps(LOGPIXELSY) / 4};
    const CSize page{dc.GetDeviceCaps(HORZRES), dc.GetDeviceCaps(VERTRES)};
    const int saved = dc.SaveDC();
    const SuiteTime now = GetSuiteTime();
    const std::string time = Format("%02d/%02d/%04d %s", now.month, now.day, now.year, now.clock);
    const CSize timeSize = dc.GetTextExtent(time);
    const std::string notice = Format(kNotice, title, std::to_string(now.year));
    const bool fitsBesideTime = dc.GetTextExtent(notice + ' ' + time).cx <= page.cx - 2 * margin.x;
    const int timeTop = margin.y + (pageNote.empty() ? 0 : timeSize.cy);
    const int noticeTop = timeTop + (pageNote.empty() && fitsBesideTime ? 0 : timeSize.cy);
    dc.TextOut(page.cx - margin.x - dc.GetTextExtent(pageNote).cx, margin.y, pageNote);
    dc.TextOut(page.cx - margin.x - timeSize.cx, timeTop, time);
    dc.TextOut(margin.x, noticeTop, notice);
    const int top = noticeTop + timeSize.cy * 3 / 2;

    dc.SetMapMode(MM_ISOTROPIC);
    dc.SetWindowExt(std::max(window.cx, 1), std::max(window.cy, 1));
    dc.SetViewportExt(page.cx - 2 * margin.x, page.cy - top - margin.y);
    dc.SetViewportOrg(margin.x, top);
    draw(dc);
    dc.SelectObject(StockBrush(NULL_BRUSH));
    dc.Rectangle(-1, -1, window.cx + 1, window.cy + 1);
    dc.RestoreDC(saved);
}
