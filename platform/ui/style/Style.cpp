#include "platform/ui/style/Style.h"

#include "platform/core/include/Clock.h"
#include "platform/ui/style/Colors.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QComboBox>
#include <QLineEdit>
#include <QMenu>
#include <QPainter>
#include <QPainterPath>
#include <QScrollBar>
#include <QStyleFactory>
#include <QStyleOption>
#include <QTimer>

SuiteStyle::SuiteStyle() : QProxyStyle(QStyleFactory::create(QStringLiteral("Fusion"))) {}

void SuiteStyle::polish(QPalette&) {} // the look sets it itself

void SuiteStyle::polish(QWidget* widget) {
    QProxyStyle::polish(widget);
    for (const char* kind :
         {"QAbstractButton", "QComboBox", "QAbstractSpinBox", "QScrollBar", "QAbstractSlider", "QHeaderView", "QTabBar", "QMenuBar"})
        if (widget->inherits(kind)) widget->setAttribute(Qt::WA_Hover);
}

static bool Has(const QStyleOption* option, QStyle::StateFlag flag) { return option->state & flag; }

// A drop-down's list never has the keys itself, and what is chosen in it is meant all the same.
static bool LacksKeys(const QWidget* widget) {
    const auto* list = qobject_cast<const QAbstractItemView*>(widget);
    if (!list || list->focusPolicy() == Qt::NoFocus || list->window()->windowType() == Qt::Popup) return false;
    const QWidget* focus = QApplication::focusWidget();
    return focus != list && !list->isAncestorOf(focus); // an entry's field is inside
}

RowMark MarkIn(const QWidget& list) {
    constexpr double kAccentInGround = 0.35; // the list may have colours of its own, and its text stays as it is
    if (!LacksKeys(&list)) return {Colors().accent, Colors().accentText};
    return {Mix(list.palette().color(QPalette::Base), Colors().accent, kAccentInGround), list.palette().color(QPalette::Text)};
}

// Fields whose colours their window has chosen keep them.
static QColor FieldFill(const QStyleOption* option, const QWidget* widget) {
    if (widget && widget->property("ownColors").toBool()) return option->palette.color(QPalette::Base);
    return Has(option, QStyle::State_Enabled) ? Colors().base : Mix(Colors().base, Colors().window, 0.6);
}

QColor ButtonFill(const QStyleOption* option) {
    const UiColors& c = Colors();
    if (!Has(option, QStyle::State_Enabled)) return Mix(c.button, c.window, 0.6);
    return Has(option, QStyle::State_Sunken) ? c.buttonPressed : Has(option, QStyle::State_MouseOver) ? c.buttonHover : c.button;
}

static void FillRounded(QPainter& painter, const QRectF& rect, const QColor& fill, double radius = look::kRadius) {
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(fill);
    painter.drawRoundedRect(rect, radius, radius);
    painter.restore();
}

static void DrawPushButton(QPainter& painter, const QStyleOptionButton* option) {
    const UiColors& c = Colors();
    const bool enabled = Has(option, QStyle::State_Enabled), standard = option->features & QStyleOptionButton::DefaultButton;
    const bool focused = Has(option, QStyle::State_HasFocus) && Has(option, QStyle::State_KeyboardFocusChange);
    if (option->features & QStyleOptionButton::Flat) {
        if (enabled && Has(option, QStyle::State_MouseOver)) FillRounded(painter, option->rect, c.buttonHover);
        return;
    }
    if (!standard || !enabled)
        return DrawField(painter, option->rect, ButtonFill(option), enabled && (focused || Has(option, QStyle::State_On)), enabled);
    const QColor fill = Has(option, QStyle::State_Sunken)      ? Mix(c.accent, Qt::black, 0.18)
                        : Has(option, QStyle::State_MouseOver) ? Mix(c.accent, Qt::white, 0.10)
                                                               : c.accent;
    FillRounded(painter, option->rect, fill);
    if (focused) {
        painter.save();
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(QPen(Mix(fill, c.accentText, 0.6), 1));
        painter.setBrush(Qt::NoBrush);
        painter.drawRoundedRect(QRectF(option->rect).adjusted(2.5, 2.5, -2.5, -2.5), 2, 2);
        painter.restore();
    }
}

static void DrawCheck(QPainter& painter, const QStyleOption* option, bool round) {
    const UiColors& c = Colors();
    const bool enabled = Has(option, QStyle::State_Enabled), on = Has(option, QStyle::State_On) || Has(option, QStyle::State_NoChange);
    const bool focused = Has(option, QStyle::State_HasFocus);
    const QColor border = Mix(c.window, c.text, c.dark ? 0.42 : 0.47); // 3 : 1, as nothing else shows where an empty box is
    const double ring = on && focused ? 2.5 : 0;                       // between the focus and the filled box
    QRectF box = QRectF(option->rect).adjusted(0.5, 0.5, -0.5, -0.5);
    const auto radius = [&] { return round ? box.width() / 2 : 3 - ring / 2; };
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    const QColor full = enabled ? c.accent : c.disabledText;
    if (ring > 0) {
        painter.setPen(QPen(c.accent, 1.5));
        painter.drawRoundedRect(box, radius(), radius());
        box.adjust(ring, ring, -ring, -ring);
    }
    painter.setPen(QPen(on ? full : focused ? c.accent : enabled ? border : c.line, focused && !on ? 1.5 : 1));
    painter.setBrush(on ? full : enabled ? Has(option, QStyle::State_Sunken) ? c.buttonPressed : c.base : Mix(c.base, c.window, 0.6));
    painter.drawRoundedRect(box, radius(), radius());
    painter.restore();
    if (Has(option, QStyle::State_NoChange)) {
        painter.fillRect(QRectF(box.left() + 4, box.center().y() - 0.75, box.width() - 8, 1.5), c.accentText);
        return;
    }
    if (on) DrawMark(painter, round ? Mark::Dot : Mark::Tick, box, c.accentText, 1.8);
}

void SuiteStyle::drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter, const QWidget* widget) const {
    const UiColors& c = Colors();
    const QColor mark = Has(option, State_Enabled) ? c.secondaryText : c.disabledText;
    switch (element) {
    case PE_PanelButtonCommand:
        if (auto* button = qstyleoption_cast<const QStyleOptionButton*>(option)) return DrawPushButton(*painter, button);
        break;
    case PE_FrameDefaultButton:
    case PE_FrameFocusRect:
    case PE_FrameStatusBarItem:
    case PE_FrameButtonBevel: return;
    case PE_PanelLineEdit:
        if (Has(option, State_ReadOnly) && !(widget && widget->property("ownColors").toBool())) return; // it is only read
        if (auto* frame = qstyleoption_cast<const QStyleOptionFrame*>(option); frame && frame->lineWidth > 0)
            DrawField(*painter, option->rect, FieldFill(option, widget), Has(option, State_HasFocus) && !Has(option, State_ReadOnly),
                      Has(option, State_Enabled));
        else if (widget && widget->parentWidget() && qobject_cast<QAbstractItemView*>(widget->parentWidget()->parentWidget()))
            painter->fillRect(option->rect, FieldFill(option, widget)); // over the name that is changed
        return;
    case PE_FrameLineEdit: return;
    case PE_Frame: {
        const auto* view = qobject_cast<const QAbstractScrollArea*>(widget);
        if (!view || view->frameShape() == QFrame::NoFrame) return;
        painter->save();
        painter->setRenderHint(QPainter::Antialiasing);
        painter->setPen(QPen(Has(option, State_HasFocus) ? c.accent : c.controlBorder, 1));
        painter->setBrush(Qt::NoBrush);
        painter->drawRoundedRect(QRectF(option->rect).adjusted(0.5, 0.5, -0.5, -0.5), 2, 2);
        painter->restore();
        return;
    }
    case PE_IndicatorCheckBox:
    case PE_IndicatorItemViewItemCheck: return DrawCheck(*painter, option, false);
    case PE_IndicatorRadioButton: return DrawCheck(*painter, option, true);
    case PE_IndicatorArrowDown:
    case PE_IndicatorSpinDown: return DrawMark(*painter, Mark::ChevronDown, option->rect, mark);
    case PE_IndicatorArrowUp:
    case PE_IndicatorSpinUp: return DrawMark(*painter, Mark::ChevronUp, option->rect, mark);
    case PE_IndicatorArrowRight: return DrawMark(*painter, Mark::ChevronRight, option->rect, mark);
    case PE_IndicatorArrowLeft: return DrawMark(*painter, Mark::ChevronLeft, option->rect, mark);
    case PE_IndicatorHeaderArrow:
        if (auto* header = qstyleoption_cast<const QStyleOptionHeader*>(option);
            header && header->sortIndicator != QStyleOptionHeader::None)
            DrawMark(*painter, header->sortIndicator == QStyleOptionHeader::SortUp ? Mark::ChevronUp : Mark::ChevronDown, option->rect,
                     c.secondaryText);
        return;
    case PE_IndicatorBranch:
        if (Has(option, State_Children))
            DrawMark(*painter, Has(option, State_Open) ? Mark::ChevronDown : Mark::ChevronRight, option->rect,
                     Has(option, State_Selected) && !LacksKeys(widget) ? c.accentText : c.secondaryText);
        return;
    case PE_PanelItemViewItem:
    case PE_PanelItemViewRow:
        if (auto* item = qstyleoption_cast<const QStyleOptionViewItem*>(option);
            item && Has(option, State_Selected) && Has(option, State_Enabled) && LacksKeys(widget)) {
            QStyleOptionViewItem paler = *item;
            paler.palette.setColor(QPalette::Highlight, MarkIn(*widget).ground);
            return QProxyStyle::drawPrimitive(element, &paler, painter, widget);
        }
        break;
    case PE_PanelMenu:
    case PE_PanelTipLabel:
        painter->fillRect(option->rect, c.dark ? Mix(c.window, c.text, 0.06) : QColor(Qt::white));
        if (element == PE_PanelMenu) return;
        [[fallthrough]];
    case PE_FrameMenu: DrawBorder(*painter, option->rect, c.controlBorder); return;
    case PE_PanelMenuBar:
    case PE_PanelStatusBar:
    case PE_PanelToolBar: painter->fillRect(option->rect, c.window); return;
    case PE_PanelScrollAreaCorner: painter->fillRect(option->rect, Mix(c.base, c.window, 0.7)); return;
    case PE_FrameTabWidget: return DrawCard(*painter, option->rect);
    case PE_FrameGroupBox: return DrawCard(*painter, option->rect);
    case PE_PanelButtonTool:
        if (!Has(option, State_Enabled)) return;
        if (Has(option, State_On))
            FillRounded(*painter, option->rect, c.checkedTool);
        else if (Has(option, State_Sunken))
            FillRounded(*painter, option->rect, Mix(c.window, c.text, 0.14));
        else if (Has(option, State_MouseOver))
            FillRounded(*painter, option->rect, Mix(c.window, c.text, 0.07));
        return;
    default: break;
    }
    QProxyStyle::drawPrimitive(element, option, painter, widget);
}

static void DrawMenuItem(QPainter& painter, const QStyleOptionMenuItem* item) {
    const UiColors& c = Colors();
    const QRect r = item->rect;
    if (item->menuItemType == QStyleOptionMenuItem::Separator) {
        painter.fillRect(QRect(r.left() + 8, r.center().y(), r.width() - 16, 1), c.line);
        return;
    }
    const bool enabled = Has(item, QStyle::State_Enabled), chosen = Has(item, QStyle::State_Selected) && enabled;
    if (chosen) FillRounded(painter, r.adjusted(4, 1, -4, -1), c.accent);
    const QColor ink = !enabled ? c.disabledText : chosen ? c.accentText : c.text;
    const QRect marks(r.left() + 6, r.top(), 24, r.height());
    if (item->checked)
        DrawMark(painter, item->checkType == QStyleOptionMenuItem::Exclusive ? Mark::Dot : Mark::Tick, marks, ink, 1.6);
    else if (!item->icon.isNull())
        item->icon.paint(&painter, marks.adjusted(2, 0, -2, 0), Qt::AlignCenter, enabled ? QIcon::Normal : QIcon::Disabled);
    QFont font = item->font;
    if (item->menuItemType == QStyleOptionMenuItem::DefaultItem) font.setBold(true);
    painter.save();
    painter.setFont(font);
    painter.setPen(ink);
    const QRect texts = r.adjusted(34, 0, -28, 0);
    const int tab = item->text.indexOf(u'\t');
    painter.drawText(texts, Qt::AlignVCenter | Qt::AlignLeft | Qt::TextShowMnemonic | Qt::TextSingleLine,
                     tab < 0 ? item->text : item->text.left(tab));
    if (tab >= 0) {
        painter.setPen(!enabled || chosen ? ink : c.secondaryText);
        painter.drawText(texts.adjusted(0, 0, 12, 0), Qt::AlignVCenter | Qt::AlignRight | Qt::TextSingleLine, item->text.mid(tab + 1));
    }
    painter.restore();
    if (item->menuItemType == QStyleOptionMenuItem::SubMenu)
        DrawMark(painter, Mark::ChevronRight, QRect(r.right() - 24, r.top(), 16, r.height()), ink);
}

// Pictures are drawn in the text's colour and the accent, which can't be seen on a ground of the accent.
static QIcon InOneColor(QPixmap picture, const QColor& color) {
    QPainter painter(&picture);
    painter.setCompositionMode(QPainter::CompositionMode_SourceIn);
    painter.fillRect(picture.rect(), color);
    painter.end();
    return picture;
}

// A progress bar without a range: a piece that swings to and fro for as long as it is painted.
static void DrawBusyBar(QPainter& painter, const QRectF& groove, const QColor& color, const QWidget* bar) {
    constexpr double kShare = 0.25, kMsPerRadian = 400;
    constexpr int kFrameMs = 30;
    const double place = (1 - std::cos(ClockMs() / kMsPerRadian)) / 2;
    FillRounded(painter,
                QRectF(groove.left() + groove.width() * (1 - kShare) * place, groove.top(), groove.width() * kShare, groove.height()),
                color, 3);
    if (bar) QTimer::singleShot(kFrameMs, bar, [bar] { const_cast<QWidget*>(bar)->update(); });
}

void SuiteStyle::drawControl(ControlElement element, const QStyleOption* option, QPainter* painter, const QWidget* widget) const {
    const UiColors& c = Colors();
    switch (element) {
    case CE_PushButtonLabel:
        if (auto* button = qstyleoption_cast<const QStyleOptionButton*>(option);
            button && (button->features & QStyleOptionButton::DefaultButton) && Has(option, State_Enabled)) {
            QStyleOptionButton copy = *button;
            copy.palette.setColor(QPalette::ButtonText, c.accentText);
            if (!copy.icon.isNull()) copy.icon = InOneColor(copy.icon.pixmap(copy.iconSize), c.accentText);
            return QProxyStyle::drawControl(element, &copy, painter, widget);
        }
        break;
    case CE_MenuBarEmptyArea: painter->fillRect(option->rect, c.window); return;
    case CE_MenuBarItem:
        if (auto* item = qstyleoption_cast<const QStyleOptionMenuItem*>(option)) {
            painter->fillRect(option->rect, c.window);
            if (Has(option, State_Selected) || Has(option, State_Sunken))
                FillRounded(*painter, option->rect.adjusted(1, 3, -1, -3), Mix(c.window, c.text, 0.10));
            painter->setPen(Has(option, State_Enabled) ? c.text : c.disabledText);
            painter->drawText(option->rect, Qt::AlignCenter | Qt::TextShowMnemonic | Qt::TextSingleLine, item->text);
            return;
        }
        break;
    case CE_MenuItem:
        if (auto* item = qstyleoption_cast<const QStyleOptionMenuItem*>(option)) return DrawMenuItem(*painter, item);
        break;
    case CE_ItemViewItem:
        if (auto* item = qstyleoption_cast<const QStyleOptionViewItem*>(option);
            item && Has(option, State_Selected) && Has(option, State_Enabled) && LacksKeys(widget)) {
            drawPrimitive(PE_PanelItemViewItem, option, painter, widget);
            QStyleOptionViewItem plain = *item; // its text and picture are those of other rows
            plain.state &= ~State_Selected;
            plain.backgroundBrush = Qt::NoBrush;
            return QProxyStyle::drawControl(element, &plain, painter, widget);
        }
        break;
    case CE_HeaderLabel:
        if (auto* header = qstyleoption_cast<const QStyleOptionHeader*>(option)) {
            const int margin = pixelMetric(PM_HeaderMargin, option, widget);
            const bool free = (header->textAlignment & Qt::AlignLeft) && header->sortIndicator == QStyleOptionHeader::None;
            QStyleOptionHeader wider = *header; // letters reach into the margins above and below, a tight title into the one behind it
            wider.rect.adjust(0, -margin, free ? margin - 1 : 0, margin);
            wider.textAlignment = (header->textAlignment & ~Qt::AlignVertical_Mask) | Qt::AlignVCenter;
            return QProxyStyle::drawControl(element, &wider, painter, widget);
        }
        break;
    case CE_HeaderSection:
    case CE_HeaderEmptyArea:
        painter->fillRect(option->rect, Has(option, State_Sunken)                                     ? c.buttonPressed
                                        : Has(option, State_MouseOver) && element == CE_HeaderSection ? Mix(c.window, c.text, 0.05)
                                                                                                      : c.window);
        painter->fillRect(QRect(option->rect.left(), option->rect.bottom(), option->rect.width(), 1), c.line);
        if (element == CE_HeaderSection)
            painter->fillRect(QRect(option->rect.right(), option->rect.top() + 5, 1, option->rect.height() - 10), c.line);
        return;
    case CE_TabBarTabShape: {
        const bool chosen = Has(option, State_Selected);
        if (!chosen && Has(option, State_MouseOver))
            FillRounded(*painter, option->rect.adjusted(2, 4, -2, -4), Mix(c.window, c.text, 0.06));
        if (chosen) painter->fillRect(QRect(option->rect.left() + 8, option->rect.bottom() - 2, option->rect.width() - 16, 2), c.accent);
        return;
    }
    case CE_ProgressBarGroove: FillRounded(*painter, option->rect, c.line, 3); return;
    case CE_ProgressBarContents:
        if (auto* bar = qstyleoption_cast<const QStyleOptionProgressBar*>(option)) {
            if (bar->minimum == 0 && bar->maximum == 0) return DrawBusyBar(*painter, option->rect, c.accent, widget);
            const double share =
                bar->maximum > bar->minimum ? double(bar->progress - bar->minimum) / (double(bar->maximum) - bar->minimum) : 0;
            QRectF done = option->rect;
            done.setWidth(done.width() * qBound(0.0, share, 1.0));
            if (done.width() >= 1) FillRounded(*painter, done, c.accent, 3);
            return;
        }
        break;
    case CE_ShapedFrame:
        if (auto* frame = qstyleoption_cast<const QStyleOptionFrame*>(option);
            frame && (frame->frameShape == QFrame::HLine || frame->frameShape == QFrame::VLine)) {
            const QPoint middle = option->rect.center();
            painter->fillRect(frame->frameShape == QFrame::HLine ? QRect(option->rect.left(), middle.y(), option->rect.width(), 1)
                                                                 : QRect(middle.x(), option->rect.top(), 1, option->rect.height()),
                              c.line);
            return;
        }
        break;
    default: break;
    }
    QProxyStyle::drawControl(element, option, painter, widget);
}

void SuiteStyle::drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
                                    const QWidget* widget) const {
    const UiColors& c = Colors();
    const bool enabled = Has(option, State_Enabled);
    const QColor mark = enabled ? c.secondaryText : c.disabledText;
    switch (control) {
    case CC_ComboBox:
        if (auto* combo = qstyleoption_cast<const QStyleOptionComboBox*>(option)) {
            const bool own = widget && widget->property("ownColors").toBool();
            const QColor fill = combo->editable || own ? FieldFill(option, widget) : ButtonFill(option);
            if (combo->frame) DrawField(*painter, option->rect, fill, Has(option, State_HasFocus), enabled);
            DrawMark(*painter, Mark::ChevronDown, subControlRect(CC_ComboBox, option, SC_ComboBoxArrow, widget),
                     enabled ? c.text : c.disabledText);
            return;
        }
        break;
    case CC_SpinBox:
        if (auto* spin = qstyleoption_cast<const QStyleOptionSpinBox*>(option)) {
            if (spin->frame) DrawField(*painter, option->rect, FieldFill(option, widget), Has(option, State_HasFocus), enabled);
            for (auto [part, shape, step] : {std::tuple(SC_SpinBoxUp, Mark::ChevronUp, QAbstractSpinBox::StepUpEnabled),
                                             std::tuple(SC_SpinBoxDown, Mark::ChevronDown, QAbstractSpinBox::StepDownEnabled)}) {
                const bool pressed = (option->activeSubControls & part) && Has(option, State_Sunken);
                DrawMark(*painter, shape, subControlRect(CC_SpinBox, option, part, widget),
                         !(spin->stepEnabled & step) ? c.disabledText
                         : pressed                   ? c.accent
                                                     : mark,
                         1.2);
            }
            return;
        }
        break;
    case CC_ScrollBar:
        if (auto* bar = qstyleoption_cast<const QStyleOptionSlider*>(option)) {
            painter->fillRect(option->rect, Mix(c.base, c.window, 0.7));
            if (bar->minimum == bar->maximum) return;
            const bool upright = bar->orientation == Qt::Vertical,
                       held = Has(option, State_Sunken) && (option->activeSubControls & SC_ScrollBarSlider);
            const bool over = Has(option, State_MouseOver) && (option->activeSubControls & SC_ScrollBarSlider);
            const QRect slider = subControlRect(CC_ScrollBar, option, SC_ScrollBarSlider, widget);
            FillRounded(*painter, upright ? slider.adjusted(3, 2, -3, -2) : slider.adjusted(2, 3, -2, -3),
                        Mix(c.window, c.text,
                            held   ? 0.55
                            : over ? 0.42
                                   : 0.28),
                        4);
            return;
        }
        break;
    case CC_Slider:
        if (auto* slider = qstyleoption_cast<const QStyleOptionSlider*>(option)) {
            const QRect groove = subControlRect(CC_Slider, option, SC_SliderGroove, widget),
                        handle = subControlRect(CC_Slider, option, SC_SliderHandle, widget);
            const bool flat = slider->orientation == Qt::Horizontal;
            QRectF line = flat ? QRectF(groove.left(), groove.center().y() - 1, groove.width(), 3)
                               : QRectF(groove.center().x() - 1, groove.top(), 3, groove.height());
            FillRounded(*painter, line, c.controlBorder, 1.5);
            if (enabled) {
                if (flat)
                    line.setRight(handle.center().x());
                else
                    line.setTop(handle.center().y());
                FillRounded(*painter, line, c.accent, 1.5);
            }
            painter->save();
            painter->setRenderHint(QPainter::Antialiasing);
            painter->setPen(QPen(enabled ? c.accent : c.controlBorder, 1.5));
            painter->setBrush(c.base);
            painter->drawEllipse(QRectF(handle).center(), 6, 6);
            painter->restore();
            return;
        }
        break;
    default: break;
    }
    QProxyStyle::drawComplexControl(control, option, painter, widget);
}

QRect SuiteStyle::subControlRect(ComplexControl control, const QStyleOptionComplex* option, SubControl part, const QWidget* widget) const {
    const QRect r = option->rect;
    if (control == CC_ComboBox) {
        if (part == SC_ComboBoxArrow) return {r.right() - 21, r.top(), 20, r.height()};
        if (part == SC_ComboBoxEditField) return r.adjusted(7, 2, -22, -2);
    }
    if (control == CC_SpinBox) {
        const QRect arrows(r.right() - look::kArrowWidth + 1, r.top() + 3, look::kArrowWidth - 3, r.height() - 6);
        if (part == SC_SpinBoxUp) return arrows.adjusted(0, 0, 0, -arrows.height() / 2);
        if (part == SC_SpinBoxDown) return arrows.adjusted(0, arrows.height() / 2, 0, 0);
        if (part == SC_SpinBoxEditField) return r.adjusted(4, 2, -look::kArrowWidth, -2);
    }
    if (control == CC_GroupBox) { // the toolkit's dialogs, which look like ours: a heading over a card
        const int heading = option->fontMetrics.height() + look::kRowGap;
        if (part == SC_GroupBoxFrame) return r.adjusted(0, heading, 0, 0);
        if (part == SC_GroupBoxContents) return r.adjusted(1, heading + 1, -1, -1);
    }
    if (control == CC_ScrollBar) // no arrows: the whole length is for the handle
        if (auto* bar = qstyleoption_cast<const QStyleOptionSlider*>(option)) {
            const bool upright = bar->orientation == Qt::Vertical;
            const int length = upright ? r.height() : r.width();
            const qint64 range = qint64(bar->maximum) - bar->minimum;
            int size = range ? int(qint64(bar->pageStep) * length / (range + bar->pageStep)) : length;
            size = qBound(qMin(24, length), size, length);
            const int start = sliderPositionFromValue(bar->minimum, bar->maximum, bar->sliderPosition, length - size, bar->upsideDown);
            const auto piece = [&](int from, int to) {
                return upright ? QRect(r.left(), r.top() + from, r.width(), to - from)
                               : QRect(r.left() + from, r.top(), to - from, r.height());
            };
            switch (part) {
            case SC_ScrollBarSlider: return piece(start, start + size);
            case SC_ScrollBarSubPage: return piece(0, start);
            case SC_ScrollBarAddPage: return piece(start + size, length);
            case SC_ScrollBarGroove: return r;
            default: return {};
            }
        }
    return QProxyStyle::subControlRect(control, option, part, widget);
}

QRect SuiteStyle::subElementRect(SubElement element, const QStyleOption* option, const QWidget* widget) const {
    if (element == SE_LineEditContents)
        if (auto* frame = qstyleoption_cast<const QStyleOptionFrame*>(option); frame && frame->lineWidth > 0)
            return option->rect.adjusted(6, 1, -6, -1);
    return QProxyStyle::subElementRect(element, option, widget);
}

QSize SuiteStyle::sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& size, const QWidget* widget) const {
    switch (type) {
    case CT_PushButton: return {qMax(size.width() + 28, 76), qMax(size.height() + 8, look::kButtonHeight)};
    case CT_LineEdit: return {size.width() + 14, qMax(size.height() + 4, look::kFieldHeight)};
    case CT_ComboBox: return {size.width() + 32, qMax(size.height() + 4, look::kFieldHeight)};
    case CT_SpinBox: return {size.width() + look::kArrowWidth + 6, look::kFieldHeight};
    case CT_MenuBarItem: return {size.width() + 18, look::kMenuBarHeight};
    case CT_MenuItem:
        if (auto* item = qstyleoption_cast<const QStyleOptionMenuItem*>(option)) {
            if (item->menuItemType == QStyleOptionMenuItem::Separator) return {size.width(), 9};
            return {size.width() + 62 + (item->text.contains(u'\t') ? 24 : 0), 26};
        }
        break;
    case CT_TabBarTab: return {size.width() + 4, 32};
    case CT_HeaderSection: return {QProxyStyle::sizeFromContents(type, option, size, widget).width(), 26};
    default: break;
    }
    return QProxyStyle::sizeFromContents(type, option, size, widget);
}

// clang-format off
int SuiteStyle::pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const {
    switch (metric) {
    case PM_ScrollBarExtent: return 14;
    case PM_ScrollBarSliderMin: return 24;
    case PM_IndicatorWidth: case PM_IndicatorHeight: case PM_ExclusiveIndicatorWidth: case PM_ExclusiveIndicatorHeight: return 16;
    case PM_CheckBoxLabelSpacing: case PM_RadioButtonLabelSpacing: return 6;
    case PM_ButtonShiftHorizontal: case PM_ButtonShiftVertical: case PM_MenuBarPanelWidth: case PM_MenuBarVMargin: case PM_MenuBarItemSpacing: case PM_MenuHMargin:
    case PM_TabBarTabShiftHorizontal: case PM_TabBarTabShiftVertical: case PM_TabBarBaseOverlap: return 0;
    case PM_MenuBarHMargin: return 6;
    case PM_ToolBarExtensionExtent: return 24; // in a narrow menu bar the buttons at its end cover some of it
    case PM_MenuPanelWidth: return 1;
    case PM_MenuVMargin: return 4;
    case PM_DefaultFrameWidth: return qobject_cast<const QMenu*>(widget) ? 1 : qobject_cast<const QLineEdit*>(widget) ? 2 : 1;
    case PM_HeaderMargin: return 6;
    case PM_FocusFrameHMargin: return 5; // texts of rows stand under those of their header
    case PM_TabBarTabHSpace: return 24;
    case PM_SliderLength: return 14;
    case PM_SliderThickness: case PM_SliderControlThickness: return 16;
    case PM_LayoutLeftMargin: case PM_LayoutTopMargin: case PM_LayoutRightMargin: case PM_LayoutBottomMargin: return look::kDialogMargin;
    case PM_LayoutHorizontalSpacing: return look::kLabelGap;
    case PM_LayoutVerticalSpacing: return look::kRowGap;
    case PM_MessageBoxIconSize: return 32;
    case PM_SmallIconSize: return 16;
    default: return QProxyStyle::pixelMetric(metric, option, widget);
    }
}

int SuiteStyle::styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget, QStyleHintReturn* result) const {
    switch (hint) {
    case SH_ComboBox_AllowWheelScrolling: case SH_DialogButtonBox_ButtonsHaveIcons: case SH_ComboBox_Popup: case SH_EtchDisabledText:
    case SH_DrawMenuBarSeparator: case SH_UnderlineShortcut: case SH_MessageBox_CenterButtons: case SH_TabBar_PreferNoArrows: return hint == SH_UnderlineShortcut;
    case SH_ScrollBar_LeftClickAbsolutePosition: return 0;
    case SH_MenuBar_AltKeyNavigation: return 0; // a tap on Alt is a slip beside the space bar, and the next symbol would choose commands
    case SH_Menu_SubMenuPopupDelay: return 150;
    case SH_ToolTip_WakeUpDelay:
        if (const QVariant delay = widget ? widget->property("tipDelay") : QVariant(); delay.isValid()) return delay.toInt();
        return 500;
    default: return QProxyStyle::styleHint(hint, option, widget, result);
    }
}

// clang-format on

// The pictures of message boxes: a disc with a sign in it.
QPixmap SuiteStyle::standardPixmap(StandardPixmap which, const QStyleOption* option, const QWidget* widget) const {
    const UiColors& c = Colors();
    const struct {
        StandardPixmap which;
        QColor color;
        const char* sign;
    } kSigns[] = {{SP_MessageBoxInformation, c.accent, "i"},
                  {SP_MessageBoxQuestion, c.accent, "?"},
                  {SP_MessageBoxWarning, QColor(0xD9902F), "!"},
                  {SP_MessageBoxCritical, c.closeHover, "!"}};
    for (const auto& row : kSigns) {
        if (row.which != which) continue;
        constexpr int kScale = 2; // sharp on fine screens too
        QPixmap picture(32 * kScale, 32 * kScale);
        picture.fill(Qt::transparent);
        picture.setDevicePixelRatio(kScale);
        QPainter painter(&picture);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        painter.setBrush(row.color);
        painter.drawEllipse(QRectF(1, 1, 30, 30));
        painter.setPen(Qt::white);
        painter.setFont(InterfaceFont(20, true));
        painter.drawText(QRectF(0, 0, 32, 31), Qt::AlignCenter, QString::fromLatin1(row.sign));
        return picture;
    }
    return QProxyStyle::standardPixmap(which, option, widget);
}

QIcon SuiteStyle::standardIcon(StandardPixmap which, const QStyleOption* option, const QWidget* widget) const {
    if (which >= SP_MessageBoxInformation && which <= SP_MessageBoxQuestion) return standardPixmap(which, option, widget);
    return QProxyStyle::standardIcon(which, option, widget);
}
