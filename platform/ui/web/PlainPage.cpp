#include "platform/ui/web/PlainPage.h"

#include "platform/core/include/Http.h"
#include "platform/core/include/Paths.h"
#include "platform/qt.h"

#include <QAbstractTextDocumentLayout>
#include <QEvent>
#include <QFileInfo>
#include <QPrinter>
#include <QScrollBar>
#include <QTextBlock>
#include <QTextBrowser>
#include <QTextCodec>

#include <thread>

namespace {

constexpr size_t kLongestPage = 8 << 20;
constexpr DWORD kConnectMs = 10'000, kReceiveMs = 30'000;
constexpr int kMargin = 12, kMarginWithoutBars = 2;

struct Answer {
    std::string body, type, location, failure;
};

Answer Ask(CHttpFile& request) {
    try {
        request.SendRequest();
        const int status = request.QueryStatus();
        if (status / 100 == 3 && !request.QueryHeader("Location").empty()) return {.location = request.QueryHeader("Location")};
        Answer answer{.body = request.ReadAll(kLongestPage), .type = Lower(request.QueryHeader("Content-Type"))};
        if (answer.body.empty() && status >= 400) answer.failure = Format("The server answers with error %d.", status);
        if (!answer.type.empty() && !answer.type.starts_with("text/")) answer.failure = "This view shows text only.";
        return answer;
    } catch (const CInternetException&) { return {.failure = "The server does not answer."}; }
}

QString HtmlOf(const QByteArray& bytes, const std::string& type = "") {
    QTextCodec* usual = QTextCodec::codecForName(type.find("utf-8") != type.npos ? "UTF-8" : "windows-1252");
    const QString text = QTextCodec::codecForHtml(bytes, usual)->toUnicode(bytes);
    return type.starts_with("text/plain") ? QStringLiteral("<pre>%1</pre>").arg(text.toHtmlEscaped()) : text;
}

} // namespace

std::optional<QByteArray> ReadFileWithin(const std::string& folder, const QUrl& address) {
    if (folder.empty() || !address.isLocalFile()) return {};
    const QString root = QFileInfo(QString::fromStdString(NativePath(folder))).canonicalFilePath();
    QFile file(QFileInfo(address.toLocalFile()).canonicalFilePath());
    if (root.isEmpty() || !file.fileName().startsWith(root + u'/') || !file.open(QIODevice::ReadOnly)) return {};
    return file.read(kLongestPage);
}

// One request on a thread of its own. Its answer is dropped when the object goes first.
class PlainPage::Fetch {
public:
    Fetch(const QUrl& address, std::function<void(const Answer&)> take) : m_take(std::make_shared<decltype(take)>(std::move(take))) {
        const bool secure = address.scheme() == u"https";
        m_session.SetTimeouts(kConnectMs, kReceiveMs);
        const std::string object = address.toEncoded(QUrl::RemoveScheme | QUrl::RemoveAuthority | QUrl::RemoveFragment).toStdString();
        m_request = m_session
                        .GetHttpConnection(address.host(QUrl::FullyEncoded).toStdString(), address.port(secure ? 443 : 80),
                                           FromQt(address.userName()), FromQt(address.password()))
                        .OpenRequest("GET", object.starts_with('/') ? object : "/" + object, secure ? CHttpConnection::Secure : 0);
        m_thread = std::jthread([request = m_request.get(), taker = std::weak_ptr(m_take)] {
            PostFunction([answer = Ask(*request), taker] {
                if (const auto take = taker.lock()) (*take)(answer);
            });
        });
    }
    ~Fetch() { m_request->Abort(); }

private:
    std::shared_ptr<std::function<void(const Answer&)>> m_take;
    CInternetSession m_session{"Mozilla/5.0"};
    std::unique_ptr<CHttpFile> m_request;
    std::jthread m_thread;
};

// The toolkit would read any file that a page names as a picture or style sheet.
class PlainPage::Browser : public QTextBrowser {
public:
    Browser(PlainPage& page, QWidget* parent) : QTextBrowser(parent), m_page(page) { setDocument(new Document(page, this)); }

private:
    class Document : public QTextDocument {
    public:
        Document(PlainPage& page, QObject* parent) : QTextDocument(parent), m_page(page) {}
        QVariant loadResource(int type, const QUrl& name) override {
            const auto bytes = ReadFileWithin(m_page.m_site.Options().folder, m_page.Current().resolved(name));
            if (type != ImageResource) return QString::fromUtf8(bytes.value_or(QByteArray()));
            QImage picture = QImage::fromData(bytes.value_or(QByteArray()));
            if (picture.isNull()) { // without a picture in answer the toolkit tries the file itself
                picture = QImage(1, 1, QImage::Format_ARGB32);
                picture.fill(Qt::transparent);
            }
            return picture;
        }

    private:
        PlainPage& m_page;
    };

    void changeEvent(QEvent* event) override {
        QTextBrowser::changeEvent(event);
        if (event->type() != QEvent::PaletteChange) return;
        const int place = verticalScrollBar()->value();
        m_page.ShowAgain(); // links take their colour when the text is read
        verticalScrollBar()->setValue(place);
    }

    PlainPage& m_page;
};

PlainPage::PlainPage(WebSite& site, QWidget* parent) : SimplePage(site), m_browser(new Browser(*this, parent)) {
    m_browser->setFrameShape(QFrame::NoFrame);
    m_browser->setOpenLinks(false);
    m_browser->document()->setDocumentMargin(site.Options().scrollBars ? kMargin : kMarginWithoutBars);
    if (!site.Options().scrollBars) {
        m_browser->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        m_browser->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    }
    QObject::connect(m_browser, &QTextBrowser::anchorClicked, [this](const QUrl& link) { Follow(Current().resolved(link), true); });
    QObject::connect(m_browser, qOverload<const QUrl&>(&QTextBrowser::highlighted),
                     [this](const QUrl& link) { m_site.Hovered(link.isEmpty() ? link : Current().resolved(link)); });
}

PlainPage::~PlainPage() { delete m_browser; }

QWidget* PlainPage::Widget() { return m_browser; }

void PlainPage::Load(const QUrl& address) {
    if (address == BlankAddress()) return Arrive({});
    if (address.isLocalFile()) {
        const auto bytes = ReadFileWithin(m_site.Options().folder, address);
        return bytes ? Arrive(HtmlOf(*bytes)) : Fail("The file can't be read.");
    }
    try {
        m_fetch = std::make_unique<Fetch>(address, [this, address](const Answer& answer) {
            if (!answer.failure.empty()) return Fail(answer.failure);
            if (!answer.location.empty()) return MoveOn(address.resolved(QUrl(ToQt(answer.location))));
            Arrive(HtmlOf(QByteArray::fromStdString(answer.body), answer.type));
        });
    } catch (const CInternetException&) { Fail("The address is not valid."); }
}

void PlainPage::CancelLoad() { m_fetch.reset(); }

QString PlainPage::Show(const QString& html, const QUrl& address) {
    m_browser->document()->setMetaInformation(QTextDocument::DocumentTitle, {});
    m_browser->setHtml(html);
    if (address.hasFragment()) m_browser->scrollToAnchor(address.fragment());
    return m_browser->documentTitle();
}

void PlainPage::SelectAll() { m_browser->selectAll(); }
bool PlainPage::HasSelection() const { return m_browser->textCursor().hasSelection(); }
void PlainPage::Copy() { m_browser->copy(); }

void PlainPage::Find(const WebSearch& search, std::function<void(bool)> done) {
    QTextDocument::FindFlags flags;
    flags.setFlag(QTextDocument::FindBackward, !search.down);
    flags.setFlag(QTextDocument::FindCaseSensitively, search.matchCase);
    flags.setFlag(QTextDocument::FindWholeWords, search.wholeWord);
    if (m_browser->find(search.text, flags)) return done(true);
    m_browser->moveCursor(search.down ? QTextCursor::Start : QTextCursor::End);
    done(m_browser->find(search.text, flags));
}

bool PlainPage::Print(QPrinter& printer) {
    // Without a page size the toolkit would print a copy, which loads pictures by its own rules.
    QTextDocument& document = *m_browser->document();
    const QSizeF before = document.pageSize();
    document.setPageSize(printer.pageRect(QPrinter::Inch).size() * m_browser->logicalDpiY());
    document.print(&printer);
    document.setPageSize(before);
    return printer.printerState() != QPrinter::Error;
}

int PlainPage::ContentHeight() const {
    m_browser->document()->setTextWidth(m_browser->parentWidget()->width());
    return int(std::ceil(m_browser->document()->size().height()));
}

std::vector<WebLink> PlainPage::Links() const {
    std::vector<WebLink> links;
    const QTextDocument& document = *m_browser->document();
    const int scrolled = m_browser->verticalScrollBar()->value();
    for (QTextBlock block = document.begin(); block.isValid(); block = block.next())
        for (auto part = block.begin(); !part.atEnd(); ++part)
            if (const QString address = part.fragment().charFormat().anchorHref(); !address.isEmpty())
                links.push_back({FromQt(address), int(document.documentLayout()->blockBoundingRect(block).bottom()) - scrolled});
    return links;
}
