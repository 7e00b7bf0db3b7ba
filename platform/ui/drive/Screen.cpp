#include "platform/ui/drive/Screen.h"

#include "platform/core/include/Text.h"
#include "platform/qt.h"
#include "platform/ui/controls/TabWidget.h"
#include "platform/ui/controls/TextWidget.h"
#include "platform/ui/drawing/ReadableCanvas.h"
#include "platform/ui/include/AnswerKeys.h"
#include "platform/ui/include/Dialog.h"
#include "platform/ui/window/SurfacePeer.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QApplication>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QMenuBar>
#include <QTextEdit>

namespace drive {
namespace {

class Reader {
public:
    void Read(const QWidget& widget, int depth);
    std::vector<std::string> lines;

private:
    void Add(const QWidget& on, int depth, const std::string& kind, UINT number, const QRect& place, const std::string& state,
             const std::string& text);
    void ReadActions(const QWidget& menu, int depth, const std::function<QRect(QAction*)>& placeOf);
    void ReadCells(const QAbstractItemView& view, int depth);
};

std::string Unmarked(const QString& text) { // without its mnemonic and key
    const std::string marked = FromQt(text);
    std::string plain;
    for (size_t i = 0; i < marked.size() && marked[i] != '\t'; ++i)
        if (marked[i] != '&' || (i && marked[i - 1] == '&')) plain += marked[i]; // two stand for one
    return plain;
}

bool IsInSight(const QWidget& widget, QPoint at) {
    const QWidget* top = widget.window();
    const QPoint there = widget.mapTo(top, at);
    const QWidget* front = top->childAt(there);
    return top->rect().contains(there) && (front ? front : top) == &widget;
}

void Reader::Add(const QWidget& on, int depth, const std::string& kind, UINT number, const QRect& place, const std::string& state,
                 const std::string& text) {
    const QPoint at = on.mapToGlobal(place.topLeft());
    std::string line = text; // one line, one entry
    for (char& c : line)
        if (c == '\t' || c == '\n' || c == '\r') c = ' ';
    lines.push_back(
        Format("%d\t%s\t%u\t%d\t%d\t%d\t%d\t%s\t%s", depth, kind, number, at.x(), at.y(), place.width(), place.height(), state, line));
}

void Reader::ReadActions(const QWidget& menu, int depth, const std::function<QRect(QAction*)>& placeOf) {
    for (QAction* action : menu.actions()) {
        if (!action->isVisible() || action->isSeparator()) continue;
        const std::string state = std::string(action->isEnabled() ? "" : "disabled ") + (action->isChecked() ? "checked" : "");
        Add(menu, depth, "item", 0, placeOf(action), Trim(state), Unmarked(action->text()));
    }
}

void Reader::ReadCells(const QAbstractItemView& view, int depth) {
    const QAbstractItemModel* model = view.model();
    const QWidget& port = *view.viewport();
    for (QModelIndex row = view.indexAt({1, 1}); row.isValid();) {
        int bottom = 0;
        for (int column = 0; column < model->columnCount(row.parent()); ++column) {
            const QModelIndex cell = row.sibling(row.row(), column);
            const QRect place = view.visualRect(cell);
            bottom = std::max(bottom, place.bottom());
            if (place.isEmpty() || !IsInSight(port, place.center())) continue;
            const bool selected = view.selectionModel() && view.selectionModel()->isSelected(cell);
            Add(port, depth, "cell", UINT(row.row()), place, selected ? "selected" : "", FromQt(cell.data().toString()));
        }
        row = bottom > 0 && bottom < port.height() ? view.indexAt({1, bottom + 2}) : QModelIndex();
    }
    const auto painted = ReadableCanvas::TextsPaintedBy([&] { std::ignore = const_cast<QWidget&>(port).grab(); });
    for (const PixelImage::ShownText& shown : painted)
        if (const QRect place = ToQt(shown.place); IsInSight(port, place.center())) Add(port, depth, "text", 0, place, "", shown.text);
}

std::string TextOf(const QWidget& widget) { // of the toolkit's own controls
    if (const auto* button = qobject_cast<const QAbstractButton*>(&widget)) return Unmarked(button->text());
    if (const auto* label = qobject_cast<const QLabel*>(&widget)) return FromQt(label->text());
    if (const auto* label = dynamic_cast<const TextWidget*>(&widget)) return Unmarked(label->Text());
    if (const auto* edit = qobject_cast<const QLineEdit*>(&widget)) return FromQt(edit->text());
    if (const auto* page = qobject_cast<const QTextEdit*>(&widget)) return FromQt(page->toPlainText());
    return widget.isWindow() ? FromQt(widget.windowTitle()) : "";
}

bool IsUnread(const QWidget& window) { // a question that takes no answer yet
    const WindowPeer* peer = WindowPeer::Of(&window);
    const auto* question = peer ? dynamic_cast<const GuardedQuestion*>(&peer->Wnd()) : nullptr;
    for (const QObject* child : window.children())
        if (!question) question = dynamic_cast<const GuardedQuestion*>(child);
    return question && question->IsUnread();
}

std::string StateOf(const QWidget& widget) {
    std::string state;
    if (widget.isActiveWindow() && widget.isWindow()) state += "active ";
    if (widget.isWindow() && IsUnread(widget)) state += "unread ";
    if (&widget == QApplication::focusWidget()) state += "focus ";
    if (!widget.isEnabled()) state += "disabled ";
    if (const auto* button = qobject_cast<const QAbstractButton*>(&widget); button && button->isChecked()) state += "checked ";
    return Trim(state);
}

void Reader::Read(const QWidget& widget, int depth) {
    if (!widget.isVisible()) return;
    WindowPeer* peer = WindowPeer::Of(&widget);
    if (peer && peer->Widget() != &widget) peer = nullptr;
    std::string kind = widget.metaObject()->className(), text = TextOf(widget);
    UINT number = 0;
    if (peer) {
        const auto* dialog = dynamic_cast<const CDialog*>(&peer->Wnd());
        kind = peer->windowClass;
        number = dialog ? dialog->Number() : peer->id;
        text = peer->Wnd().GetWindowText();
        if (qobject_cast<const QAbstractButton*>(&widget)) text = Unmarked(ToQt(text));
    }
    Add(widget, depth, kind, number, widget.rect(), StateOf(widget), text);

    ++depth;
    if (const auto* surface = dynamic_cast<const SurfacePeer*>(peer); surface && surface->Surface())
        for (const PixelImage::ShownText& shown : surface->Surface()->texts)
            if (const QRect place = ToQt(shown.place); IsInSight(widget, place.center()))
                Add(widget, depth, "text", 0, place, "", shown.text);
    if (const auto* bar = qobject_cast<const QMenuBar*>(&widget))
        ReadActions(*bar, depth, [bar](QAction* action) { return bar->actionGeometry(action); });
    if (const auto* menu = qobject_cast<const QMenu*>(&widget))
        ReadActions(*menu, depth, [menu](QAction* action) { return menu->actionGeometry(action); });
    if (const auto* tabs = dynamic_cast<const TabWidget*>(&widget))
        for (const TabWidget::Tab& tab : tabs->Tabs()) Add(widget, depth, "tab", 0, tab.rect, "", Unmarked(tab.text));
    if (const auto* view = qobject_cast<const QAbstractItemView*>(&widget)) return ReadCells(*view, depth);
    for (const QObject* child : widget.children())
        if (const auto* inner = qobject_cast<const QWidget*>(child); inner && !inner->isWindow()) Read(*inner, depth);
}

} // namespace

std::vector<std::string> Screen() {
    Reader reader;
    for (const QWidget* top : QApplication::topLevelWidgets()) reader.Read(*top, 0);
    return std::move(reader.lines);
}

} // namespace drive
