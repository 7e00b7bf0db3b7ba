#include "platform/ui/controls/ListCtrlPeer.h"

#include "platform/qt.h"
#include "platform/ui/controls/HeaderPeer.h"
#include "platform/ui/style/Colors.h"

#include <QApplication>
#include <QClipboard>
#include <QHeaderView>
#include <QHelpEvent>
#include <QKeyEvent>
#include <QPainter>
#include <QToolTip>

#include <algorithm>

namespace {

class TableView : public QTreeView {
public:
    TableView(ListCtrlPeer& peer, QWidget* parent) : QTreeView(parent), m_peer(peer) {}

    // The toolkit sets its anchor only together with the focus, by which it would also select.
    void AnchorAt(const QModelIndex& row) {
        const QModelIndex focus = currentIndex();
        const SelectionMode mode = selectionMode();
        setSelectionMode(NoSelection);
        setCurrentIndex(row);
        setSelectionMode(mode);
        selectionModel()->setCurrentIndex(focus, QItemSelectionModel::NoUpdate);
    }
    int Anchor() const { return m_anchor; }
    void keyboardSearch(const QString& typed) override { // it would ask for the text of every virtual row
        if (!m_peer.rows.IsVirtual()) QTreeView::keyboardSearch(typed);
    }

protected:
    void keyPressEvent(QKeyEvent* event) override { // the toolkit would copy one cell, which is empty where the owner draws
        if (!event->matches(QKeySequence::Copy)) return QTreeView::keyPressEvent(event);
        if (const std::string lines = m_peer.SelectedLines(); !lines.empty()) QApplication::clipboard()->setText(ToQt(lines));
    }

    // Without a focused row the toolkit goes to the first one, whatever the key.
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override {
        if (action == MoveEnd && !currentIndex().isValid()) return m_peer.rows.index(m_peer.rows.Count() - 1, 0);
        return QTreeView::moveCursor(action, modifiers);
    }
    // The toolkit would let a range replace only the rows chosen last, and the others might be out of sight.
    QItemSelectionModel::SelectionFlags selectionCommand(const QModelIndex& index, const QEvent* event) const override {
        const QItemSelectionModel::SelectionFlags command = QTreeView::selectionCommand(index, event);
        const bool begins = !event || event->type() == QEvent::MouseButtonPress || event->type() == QEvent::KeyPress;
        if (begins && !command.testFlag(QItemSelectionModel::Current)) m_anchor = index.row(); // as the toolkit, which doesn't tell its own
        const auto* input = dynamic_cast<const QInputEvent*>(event);
        const bool addsRange = input && input->modifiers() & Qt::ControlModifier;
        return command.testFlag(QItemSelectionModel::SelectCurrent) && !addsRange ? command | QItemSelectionModel::Clear : command;
    }
    void focusInEvent(QFocusEvent* event) override { // the toolkit would give the focus to the first row, and Down would then pass it over
        QWidget::focusInEvent(event);                // draws the border
        viewport()->update();
    }
    void paintEvent(QPaintEvent* event) override {
        QTreeView::paintEvent(event);
        if (m_peer.rows.Count() || m_peer.emptyText.empty()) return;
        constexpr int kMargin = 4;
        const QRect area = viewport()->rect().adjusted(kMargin, kMargin, -kMargin, 0).translated(-header()->offset(), 0);
        QPainter painter(viewport());
        painter.setPen(Colors().secondaryText);
        painter.drawText(area, Qt::TextWordWrap, ToQt(m_peer.emptyText));
    }
    void drawRow(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override {
        if (m_peer.style & LVS_OWNERDRAWFIXED) {
            const bool selected = selectionModel()->isSelected(index), focused = hasFocus() && currentIndex().row() == index.row();
            DRAWITEMSTRUCT item;
            item.CtlType = ODT_LISTVIEW;
            item.itemID = index.row();
            item.itemState = (selected ? UINT(ODS_SELECTED) : 0) | (focused ? UINT(ODS_FOCUS) : 0);
            if (const RowModel::Row* row = m_peer.rows.At(index.row())) item.itemData = WPARAM(row->data);
            m_peer.DrawItem(
                *painter,
                QRect(-header()->offset(), option.rect.top(), std::max(header()->length(), viewport()->width()), option.rect.height()),
                item);
        } else
            QTreeView::drawRow(painter, option, index);
        if (!(m_peer.exStyles & LVS_EX_GRIDLINES)) return;
        painter->fillRect(0, option.rect.bottom(), viewport()->width(), 1, Colors().line);
        for (int i = 0; i < header()->count(); ++i)
            painter->fillRect(header()->sectionViewportPosition(i) + header()->sectionSize(i) - 1, option.rect.top(), 1,
                              option.rect.height(), Colors().line);
    }
    // What is painted anew when the selection changes. A row reaches beyond the last column.
    QRegion visualRegionForSelection(const QItemSelection& selection) const override {
        const QRect cells = QTreeView::visualRegionForSelection(selection).boundingRect();
        return cells.isEmpty() ? QRegion() : QRegion(0, cells.top(), viewport()->width(), cells.height());
    }
    // The toolkit gets the whole click, up to its release and a second press, on the row that is meant.
    void GoToMeantRow(QMouseEvent& event) {
        if (event.type() == QEvent::MouseButtonPress) {
            const QModelIndex hit = indexAt(event.pos());
            const int meant = hit.isValid() ? static_cast<CListCtrl&>(m_peer.Wnd()).TakePress(hit.row()) : -1;
            m_toMeant = m_peer.rows.Has(meant) ? (meant - hit.row()) * visualRect(hit).height() : 0;
        }
        event.setLocalPos(event.localPos() + QPointF(0, m_toMeant));
    }
    bool viewportEvent(QEvent* event) override {
        constexpr QEvent::Type kOfClick[] = {QEvent::MouseButtonPress, QEvent::MouseMove, QEvent::MouseButtonRelease,
                                             QEvent::MouseButtonDblClick};
        if (std::ranges::find(kOfClick, event->type()) != std::end(kOfClick)) GoToMeantRow(static_cast<QMouseEvent&>(*event));
        if (event->type() == QEvent::ToolTip) {
            auto* help = static_cast<QHelpEvent*>(event);
            if (m_peer.ShowTip(help->pos(), help->globalPos())) return true;
        }
        if (event->type() == QEvent::Leave && std::exchange(m_peer.trackLeave, false)) m_peer.Send(WM_MOUSELEAVE, 0, 0);
        return QTreeView::viewportEvent(event);
    }
    void resizeEvent(QResizeEvent* event) override {
        QTreeView::resizeEvent(event);
        m_peer.FitAutomatic();
    }
    void startDrag(Qt::DropActions) override {
        const QPoint at = viewport()->mapFromGlobal(QCursor::pos());
        NMLISTVIEW notice;
        notice.iItem = currentIndex().row();
        notice.ptAction = {at.x(), at.y()};
        m_peer.Notify(LVN_BEGINDRAG, notice);
    }

private:
    ListCtrlPeer& m_peer;
    mutable int m_anchor = -1;
    int m_toMeant = 0; // pixels from the last press down to the row that it means
};

} // namespace

ListCtrlPeer::ListCtrlPeer(CWnd& wnd) : ControlPeer(wnd), rows(*this) {}
ListCtrlPeer::~ListCtrlPeer() { rows.disconnect(); } // the view is halfway gone

QWidget* ListCtrlPeer::MakeWidget(const CREATESTRUCT& create, QWidget* parent) {
    auto* view = new TableView(*this, parent);
    view->setModel(&rows);
    view->setRootIsDecorated(false);
    view->setItemsExpandable(false);
    view->setUniformRowHeights(true);
    view->setAllColumnsShowFocus(true);
    view->setFrameShape((create.style & WS_BORDER) || (create.dwExStyle & WS_EX_CLIENTEDGE) ? QFrame::StyledPanel : QFrame::NoFrame);
    view->setSelectionMode(create.style & LVS_SINGLESEL ? QAbstractItemView::SingleSelection : QAbstractItemView::ExtendedSelection);
    view->setEditTriggers(create.style & LVS_EDITLABELS ? QAbstractItemView::SelectedClicked | QAbstractItemView::EditKeyPressed
                                                        : QAbstractItemView::NoEditTriggers);
    view->setDragEnabled(true);
    view->setHorizontalScrollMode(QAbstractItemView::ScrollPerPixel);
    QHeaderView* heads = view->header();
    heads->setHighlightSections(false);
    heads->setSectionsMovable(false);
    heads->setSectionsClickable(!(create.style & LVS_NOSORTHEADER));
    heads->setMinimumSectionSize(16);
    heads->setStretchLastSection(false);
    view->setHeaderHidden(create.style & LVS_NOCOLUMNHEADER);

    if (create.style & LVS_OWNERDRAWFIXED) // only the owner knows how wide its cells are
        QObject::disconnect(heads, SIGNAL(sectionHandleDoubleClicked(int)), view, nullptr);
    QObject::connect(heads, &QHeaderView::sectionClicked, [this](int column) { Tell(LVN_COLUMNCLICK, -1, column); });
    QObject::connect(view, &QAbstractItemView::clicked, [this](const QModelIndex& index) { Tell(NM_CLICK, index.row(), index.column()); });
    QObject::connect(view, &QAbstractItemView::doubleClicked, [this](const QModelIndex& index) {
        if (Tell(NM_DBLCLK, index.row(), index.column())) Tell(LVN_ITEMACTIVATE, index.row(), index.column());
    });
    return view;
}

void ListCtrlPeer::Created() {
    QObject::connect(View()->selectionModel(), &QItemSelectionModel::selectionChanged,
                     [this](const QItemSelection& selected, const QItemSelection& gone) { SelectionChanged(selected, gone); });
    if (rows.IsVirtual())
        QObject::connect(View()->selectionModel(), &QItemSelectionModel::currentRowChanged,
                         [this](const QModelIndex& now) { Tell(LVN_ITEMCHANGED, now.row(), 0, LVIS_FOCUSED); });
    menuAfterRelease = true;
    ControlPeer::Created();
    header = std::make_unique<CHeaderCtrl>();
    static_cast<CWnd&>(*header).Create("SysHeader32", "", WS_CHILD | (style & LVS_NOCOLUMNHEADER ? 0 : DWORD(WS_VISIBLE)), {}, &Wnd());
}

void ListCtrlPeer::SetFont(CFont* newFont) {
    ControlPeer::SetFont(newFont);
    m_rowHeight = 0;
    View()->doItemsLayout();
}

std::string ListCtrlPeer::SelectedLines() const {
    std::string lines;
    for (const RowRange& range : static_cast<const CListCtrl&>(Wnd()).GetSelection())
        for (int row = range.first; row <= range.last; ++row) {
            std::string line;
            for (int column = 0; column < rows.columnCount(); ++column) {
                const std::string text = rows.Text(row, column);
                if (!text.empty()) line += (line.empty() ? "" : "\t") + text;
            }
            lines += (lines.empty() ? "" : "\n") + line;
        }
    return lines;
}

void ListCtrlPeer::AnchorAt(int row) { static_cast<TableView*>(View())->AnchorAt(rows.index(row, 0)); }
int ListCtrlPeer::Anchor() const { return static_cast<TableView*>(View())->Anchor(); }

bool ListCtrlPeer::Tell(int code, int item, int column, UINT state, UINT old, LRESULT* result) {
    NMLISTVIEW notice;
    notice.iItem = item;
    notice.iSubItem = column;
    notice.uNewState = state;
    notice.uOldState = old;
    if (const RowModel::Row* row = rows.At(item)) notice.lParam = row->data;
    return Notify(code, notice, result);
}

void ListCtrlPeer::SelectionChanged(const QItemSelection& selected, const QItemSelection& gone) {
    const HWND self = m_handle;
    for (const auto& [ranges, state, old] : {std::tuple(gone, 0u, UINT(LVIS_SELECTED)), std::tuple(selected, UINT(LVIS_SELECTED), 0u)})
        for (const QItemSelectionRange& range : ranges) {
            if (range.height() > 1000) { // so many at once are told as one
                if (!Tell(LVN_ITEMCHANGED, -1, 0, state, old)) return;
                continue;
            }
            for (int row = range.top(); row <= range.bottom(); ++row)
                if (!Tell(LVN_ITEMCHANGED, row, 0, state, old) || Of(self) != this) return;
        }
}

void ListCtrlPeer::Checked(int row, bool on) {
    RowModel::Row* changed = rows.At(row);
    if (!changed || changed->checked == on) return;
    changed->checked = on;
    rows.RowChanged(row);
    Tell(LVN_ITEMCHANGED, row, 0, on ? 0x2000 : 0x1000, on ? 0x1000 : 0x2000);
}

bool ListCtrlPeer::ShowTip(const QPoint& at, const QPoint& global) {
    const QModelIndex index = View()->indexAt(at);
    if (!(exStyles & LVS_EX_INFOTIP) || !index.isValid()) return false;
    NMLVGETINFOTIP tip;
    tip.iItem = index.row();
    if (!Notify(LVN_GETINFOTIP, tip) || tip.text.empty()) return true;
    const QString plain = QStringLiteral("<p style='white-space:pre'>%1</p>").arg(ToQt(tip.text).toHtmlEscaped()); // else markup would work
    QToolTip::showText(global, plain, View()->viewport(), View()->visualRect(index));
    return true;
}

// They share what the others leave.
void ListCtrlPeer::FitAutomatic() {
    const auto sharing = int(std::count(automatic.begin(), automatic.end(), true));
    if (!sharing) return;
    QHeaderView* heads = View()->header();
    int room = View()->viewport()->width();
    for (int i = 0; i < int(automatic.size()); ++i)
        if (!automatic[size_t(i)]) room -= heads->sectionSize(i);
    for (int i = 0; i < int(automatic.size()); ++i)
        if (automatic[size_t(i)]) heads->resizeSection(i, std::max({heads->sectionSizeHint(i) + 16, 72, room / sharing}));
}

int ListCtrlPeer::RowHeight() {
    if (m_rowHeight) return m_rowHeight;
    m_rowHeight = std::max({View()->fontMetrics().height() + 5, images ? images->ImageSize().cy + 2 : 0, 18});
    if (!(style & LVS_OWNERDRAWFIXED)) return m_rowHeight;
    MEASUREITEMSTRUCT item;
    item.CtlType = ODT_LISTVIEW;
    item.itemHeight = UINT(m_rowHeight);
    MeasureItem(item);
    return m_rowHeight = std::clamp(int(item.itemHeight), 1, 1000);
}

LRESULT ListCtrlPeer::Default(UINT message, WPARAM wParam, LPARAM lParam) {
    const HWND self = m_handle;
    switch (message) {
    case WM_GETDLGCODE: return DLGC_WANTARROWS;
    case WM_KEYDOWN: {
        NMKEYDOWN key;
        key.wVKey = UINT(wParam);
        key.flags = HIWORD(uintptr_t(lParam));
        if (!Notify(LVN_KEYDOWN, key)) return 0;
        break;
    }
    case WM_CHAR:
        if (wParam == VK_RETURN) {
            const int row = View()->currentIndex().row();
            if (Tell(NM_RETURN, row) && row >= 0) Tell(LVN_ITEMACTIVATE, row);
            return 0;
        }
        break;
    case WM_RBUTTONUP: {
        ControlPeer::Default(message, wParam, lParam);
        if (Of(self) != this) return 0;
        const QPoint at{int16_t(LOWORD(uintptr_t(lParam))), int16_t(HIWORD(uintptr_t(lParam)))};
        const QModelIndex index = View()->indexAt(View()->viewport()->mapFrom(View(), at));
        LRESULT taken = 0;
        if (!Tell(NM_RCLICK, index.row(), std::max(index.column(), 0), 0, 0, &taken) || taken) return 0;
        const QPoint screen = View()->mapToGlobal(at);
        return ::SendMessage(self, WM_CONTEXTMENU, self, MAKELONG(WORD(screen.x()), WORD(screen.y())));
    }
    case WM_SETFOCUS:
    case WM_KILLFOCUS: {
        ControlPeer::Default(message, wParam, lParam);
        if (Of(self) == this) Tell(message == WM_SETFOCUS ? NM_SETFOCUS : NM_KILLFOCUS, -1);
        return 0;
    }
    case WM_NOTIFY: // of the header: the window around hears it too
        return parent ? ::SendMessage(parent->Handle(), message, wParam, lParam) : 0;
    }
    return ControlPeer::Default(message, wParam, lParam);
}
