#include "brimlet/story/BannerPane.h"

#include "brimlet/documents/DocumentSettings.h"
#include "brimlet/documents/GlimberDoc.h"
#include "brimlet/query/ServiceLists.h"
#include "brimlet/story/OwnPages.h"
#include "platform/core/include/Xml.h"

CBannerPane::CBannerPane() : CWebView(PlainPageOptions(), this) {}

static std::string Row(const char* label, const char* id, const std::string& html) {
    return Format("<tr><td style='padding-left:8px'><div><b>%s</b>&nbsp;&nbsp;&nbsp;</div></td><td><div id='%s'>%s</div></td></tr>", label,
                  id, html);
}

void CBannerPane::Show(CGlimberDoc& document, const std::optional<HeadlineRecord>& headline) {
    m_document = &document;
    m_linkedLists.clear();
    std::string text, time, source, symbols;
    if (headline) {
        const std::string name = ServiceLists::ServiceName(headline->Number(HeadlineField::Service));
        const std::string code = headline->Text(HeadlineField::Source);
        const ServiceLists service(name);
        text = XmlEscaped(headline->Text(HeadlineField::Headline));
        time = XmlEscaped(FormatHeadlineTime(headline->Number(HeadlineField::Time), &document));
        source = Link(code, {.source = code, .service = name}, service.Supports(QueryField::Source));
        for (const std::string& symbol : Split(headline->Text(HeadlineField::Symbols), ' ', false))
            symbols += Link(symbol, {.symbol = symbol, .service = name}, service.Supports(QueryField::Symbol));
    }
    SetHtml(Format("<html><head><style>div { font-size:11px; line-height:14px; -qt-line-height-type:fixed; white-space:pre }</style></head>"
                   "<body bgcolor='%s'><table cellspacing='0' cellpadding='0'>%s%s%s%s</table></body></html>",
                   HtmlColor(COLOR_BTNFACE), Row("Headline:", "headline", text), Row("Time:", "time", time),
                   Row("Service:", "service", source), Row("Symbols:", "symbols", symbols)));
}

std::string CBannerPane::Link(const std::string& text, FilterValues list, bool offered) {
    if (!offered) return XmlEscaped(text) + "&nbsp;&nbsp;";
    m_linkedLists.push_back(std::move(list));
    return NumberedLink(m_linkedLists.size() - 1, text) + "&nbsp;&nbsp;";
}

bool CBannerPane::OnBeforeNavigate(const std::string& address, bool clicked) {
    const std::optional<size_t> link = NumberOfLink(address);
    if (!clicked || !link || *link >= m_linkedLists.size()) return false;
    m_document->Views().front()->SetFocus(); // the click has taken the keys, and nobody types here when he comes back
    m_document->OpenFilter(ListItemName(BuildQueryText(m_linkedLists[*link])));
    return false;
}
