#include "platform/ui/printing/PreviewDialog.h"

#include "platform/ui/style/Colors.h"
#include "platform/ui/style/Style.h"

#include <QGraphicsView>
#include <QHBoxLayout>
#include <QLabel>
#include <QPainter>
#include <QPrintPreviewWidget>
#include <QPushButton>
#include <QVBoxLayout>

static QIcon MarkIcon(Mark mark) {
    QPixmap picture(16, 16);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    DrawMark(painter, mark, QRectF(0, 0, 16, 16), Colors().text);
    return picture;
}

PreviewDialog::PreviewDialog(QPrinter& printer, QWidget* parent, std::function<void(QPrinter&)> draw, std::function<void()> print)
    : QDialog(parent) {
    auto* view = new QPrintPreviewWidget(&printer, this);
    connect(view, &QPrintPreviewWidget::paintRequested, this, [draw = std::move(draw)](QPrinter* target) { draw(*target); });
    if (auto* ground = view->findChild<QGraphicsView*>()) {
        ground->setBackgroundBrush(Colors().mdiArea);
        ground->setFrameShape(QFrame::NoFrame);
    }

    auto* all = new QVBoxLayout(this);
    all->setContentsMargins(0, 0, 0, 0);
    all->setSpacing(0);
    auto* bar = new QHBoxLayout;
    bar->setContentsMargins(look::kDialogMargin, 8, look::kDialogMargin, 8);
    bar->setSpacing(look::kRowGap);
    all->addLayout(bar);
    all->addWidget(view, 1);

    const auto add = [&](const char* text, const QIcon& icon, std::function<void()> pressed) {
        auto* button = new QPushButton(icon, QString::fromLatin1(text), this);
        button->setAutoDefault(false);
        if (!icon.isNull()) button->setFixedWidth(look::kButtonHeight + 6);
        connect(button, &QPushButton::clicked, this, std::move(pressed));
        bar->addWidget(button);
        return button;
    };
    add("&Print...", {}, [this, print = std::move(print)] {
        accept();
        print();
    })->setDefault(true);
    bar->addSpacing(look::kLabelGap);
    auto* back = add("", MarkIcon(Mark::ChevronLeft), [view] { view->setCurrentPage(view->currentPage() - 1); });
    auto* place = new QLabel(this);
    bar->addWidget(place);
    auto* next = add("", MarkIcon(Mark::ChevronRight), [view] { view->setCurrentPage(view->currentPage() + 1); });
    bar->addSpacing(look::kLabelGap);
    add("&Whole Page", {}, [view] { view->fitInView(); });
    add("Page Wi&dth", {}, [view] { view->fitToWidth(); });
    add("Zoom &In", {}, [view] { view->zoomIn(); });
    add("Zoom &Out", {}, [view] { view->zoomOut(); });
    bar->addStretch();
    add("&Close", {}, [this] { reject(); });

    const auto follow = [=, &printer] {
        const QString text =
            view->pageCount() == printer.toPage() ? QStringLiteral("Page %1 of the first %2") : QStringLiteral("Page %1 of %2");
        place->setText(text.arg(view->currentPage()).arg(qMax(view->pageCount(), 1)));
        back->setEnabled(view->currentPage() > 1);
        next->setEnabled(view->currentPage() < view->pageCount());
    };
    connect(view, &QPrintPreviewWidget::previewChanged, this, follow);
    follow();
    resize(960, 720);
}
