#include "brimlet/story/HdlProp.h"

#include "brimlet/base/Settings.h"
#include "brimlet/base/commands.h"
#include "brimlet/documents/DocumentSettings.h"
#include "brimlet/story/OwnPages.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Xml.h"

static std::unique_ptr<CWnd> MakePage() {
    WebOptions options = PlainPageOptions();
    options.scrollBars = true;
    return std::make_unique<CWebView>(options);
}

static const DlgRow s_rows[] = {dlg::Custom(CHdlProp::kPage, MakePage).Size(460, 150), dlg::Buttons(DlgRow::kBottom),
                                dlg::Push(IDOK, "OK").Focus()};

CHdlProp::CHdlProp(const CGlimberDocument& document, const HeadlineRecord& headline, CWnd* parent)
    : CDialog(kNumber, "Headeline Properties", s_rows, nullptr, parent) {
    m_helpContext = kHelpContext;
    const auto line = [](const char* label, const std::string& text) { return Format("%s&nbsp;<b>%s</b><br>", label, XmlEscaped(text)); };
    m_html = Format("<html><body><big>%s</big><hr>%s%s%s</body></html>", XmlEscaped(headline.Text(HeadlineField::Headline)),
                    line("Time:", FormatHeadlineTime(headline.Number(HeadlineField::Time), &document)),
                    line("Service:", headline.Text(HeadlineField::Source)), line("Symbols:", headline.Text(HeadlineField::Symbols)));
}

BOOL CHdlProp::OnInitDialog() {
    dynamic_cast<CWebView&>(*GetDlgItem(kPage)).SetHtml(m_html);
    return CDialog::OnInitDialog();
}
