#include "platform/ui/dialogs/DlgPanel.h"

#include "platform/core/include/Services.h"
#include "platform/qt.h"
#include "platform/ui/controls/GroupBox.h"
#include "platform/ui/controls/PeerOf.h"
#include "platform/ui/dialogs/FieldLabel.h"
#include "platform/ui/dialogs/SpinField.h"
#include "platform/ui/include/Button.h"
#include "platform/ui/include/Edit.h"
#include "platform/ui/include/ListBox.h"
#include "platform/ui/include/ListCtrl.h"
#include "platform/ui/include/SmallCtrls.h"
#include "platform/ui/style/Colors.h"

#include <QGridLayout>
#include <QHBoxLayout>

#include <algorithm>
#include <climits>

constexpr int kTextWidth = 178, kWrapWidth = 420, kPushesWidth = 500, kGridNumber = 72, kGridPicker = 76;

// The card that rows go into.
struct DlgPanel::Card {
    GroupBox* box;
    QGridLayout* grid;
    DlgColumns::Group group;
    int row = 0;

    FieldLabel* Label(const std::string& text) {
        auto* label = new FieldLabel(ToQt(text), box->Body());
        group.labels = std::max(group.labels, label->sizeHint().width());
        return label;
    }
    void Wide(QWidget* widget, Qt::Alignment alignment = {}) { grid->addWidget(widget, row++, 0, 1, 2, alignment); }
    void Wide(QLayout* layout) { grid->addLayout(layout, row++, 0, 1, 2); }
};

DlgPanel::DlgPanel(CWnd& host, std::span<const DlgRow> rows, void* record) : m_host(host), m_rows(rows), m_record(record) {}
DlgPanel::~DlgPanel() = default;

template <class T, class... A> T& DlgPanel::Own(A&&... a) {
    auto made = std::make_unique<T>(std::forward<A>(a)...);
    T& control = *made;
    m_owned.push_back(std::move(made));
    return control;
}

static bool IsHere(DlgRow::Kind kind, std::initializer_list<DlgRow::Kind> kinds) {
    return std::find(kinds.begin(), kinds.end(), kind) != kinds.end();
}
static bool IsStructure(const DlgRow& row) {
    return IsHere(row.kind, {DlgRow::kGroup, DlgRow::kColumn, DlgRow::kGrid, DlgRow::kLine, DlgRow::kButtons});
}
static bool IsLarge(const DlgRow& row) { return IsHere(row.kind, {DlgRow::kMemo, DlgRow::kList, DlgRow::kTree}); }

CWnd& DlgPanel::MakeControl(const DlgRow& row, bool inGrid) {
    const DWORD common = WS_CHILD | WS_TABSTOP | row.style | (row.hidden ? 0 : DWORD(WS_VISIBLE)) | (row.disabled ? DWORD(WS_DISABLED) : 0);
    const CRect none;
    switch (row.make ? DlgRow::kCustom : row.kind) {
    case DlgRow::kLabel: {
        auto& label = Own<CStatic>();
        label.Create(row.text, (common & ~DWORD(WS_TABSTOP)) | SS_NOPREFIX, none, &m_host, row.id); // it may hold the user's own names
        if (auto* text = dynamic_cast<TextWidget*>(label.Peer()->Widget()); text && (row.width || text->sizeHint().width() > kWrapWidth))
            text->SetWrap(row.width ? row.width : kWrapWidth);
        return label;
    }
    case DlgRow::kNumber:
    case DlgRow::kText:
    case DlgRow::kMemo: {
        DWORD style = common | ES_AUTOHSCROLL | (row.readOnly ? DWORD(ES_READONLY) : 0);
        if (row.kind == DlgRow::kMemo) style = (style & ~DWORD(ES_AUTOHSCROLL)) | ES_MULTILINE | WS_VSCROLL;
        if (!row.spin) style |= WS_BORDER; // else the frame goes around both
        auto& edit = Own<CEdit>();
        edit.Create(style, none, &m_host, row.id);
        if (row.limit) edit.SetLimitText(UINT(row.limit));
        return edit;
    }
    case DlgRow::kCheck: {
        auto& check = Own<CButton>();
        check.Create(inGrid ? "" : row.text, common | BS_AUTOCHECKBOX, none, &m_host, row.id);
        return check;
    }
    case DlgRow::kPush: {
        auto& push = Own<CButton>();
        push.Create(row.text, common, none, &m_host, row.id);
        return push;
    }
    case DlgRow::kChoice: {
        auto& choice = Own<CComboBox>();
        choice.Create(common | (row.editable ? CBS_DROPDOWN | CBS_AUTOHSCROLL : CBS_DROPDOWNLIST) | (row.sorted ? DWORD(CBS_SORT) : 0),
                      none, &m_host, row.id);
        for (const DlgOption& option : row.options) choice.AddString(option.text);
        if (row.limit) choice.LimitText(row.limit);
        return choice;
    }
    case DlgRow::kColour: {
        auto& colours = Own<CColorListBox>();
        colours.Create(common, none, &m_host, row.id);
        if (row.automatic && !row.heads.empty()) colours.SetAutoText(row.heads[0]);
        colours.AddStandardColors(row.automatic);
        return colours;
    }
    case DlgRow::kPenStyle: {
        auto& styles = Own<CPenStyleComboBox>();
        styles.Create(common, none, &m_host, row.id);
        styles.FillStyles();
        return styles;
    }
    case DlgRow::kDate:
    case DlgRow::kTime: {
        auto& date = Own<CDateTimeCtrl>();
        date.Create(common | (row.kind == DlgRow::kTime ? DTS_TIMEFORMAT : DTS_SHORTDATEFORMAT), none, &m_host, row.id);
        return date;
    }
    case DlgRow::kSlider: {
        auto& slider = Own<CSliderCtrl>();
        slider.Create(common, none, &m_host, row.id);
        slider.SetRange(int(row.low), int(row.high));
        return slider;
    }
    case DlgRow::kList: {
        if (row.heads.empty()) {
            auto& list = Own<CListBox>();
            list.Create(common | WS_BORDER | WS_VSCROLL | LBS_NOTIFY | (row.sorted ? DWORD(LBS_SORT) : 0), none, &m_host, row.id);
            for (const DlgOption& option : row.options) list.AddString(option.text);
            return list;
        }
        auto& table = Own<CListCtrl>();
        table.Create(common | WS_BORDER | LVS_REPORT | (row.sorted ? DWORD(LVS_SORTASCENDING) : 0), none, &m_host, row.id);
        table.SetExtendedStyle(LVS_EX_FULLROWSELECT);
        for (size_t i = 0; i < row.heads.size(); ++i) table.InsertColumn(int(i), row.heads[i]);
        return table;
    }
    case DlgRow::kTree: {
        auto& tree = Own<CTreeCtrl>();
        tree.Create(common | WS_BORDER | TVS_HASBUTTONS | TVS_LINESATROOT | TVS_SHOWSELALWAYS, none, &m_host, row.id);
        return tree;
    }
    case DlgRow::kPicture: {
        auto& picture = Own<CStatic>();
        picture.Create("", (common & ~DWORD(WS_TABSTOP)) | SS_BITMAP, none, &m_host, row.id);
        if (CBitmap* bitmap = row.text.empty() ? nullptr : LoadBitmap(row.text)) picture.SetBitmap(*bitmap);
        return picture;
    }
    default: break;
    }
    std::unique_ptr<CWnd> made = row.make ? row.make() : std::make_unique<CWnd>();
    CWnd& control = *made;
    m_owned.push_back(std::move(made));
    DWORD style = common;
    if (dynamic_cast<CComboBox*>(&control) && !(style & 3)) style |= CBS_DROPDOWNLIST;
    if (dynamic_cast<CListBox*>(&control)) style |= WS_BORDER | WS_VSCROLL | LBS_NOTIFY;
    if (dynamic_cast<CEdit*>(&control)) style |= ES_AUTOHSCROLL | (row.spin ? 0 : DWORD(WS_BORDER));
    if (dynamic_cast<CListCtrl*>(&control)) style |= WS_BORDER | LVS_REPORT;
    if (dynamic_cast<CTreeCtrl*>(&control)) style |= WS_BORDER | TVS_HASBUTTONS | TVS_LINESATROOT;
    if (!control.m_hWnd) control.Create("", "", style, none, &m_host, row.id);
    return control;
}

// The widget that stands for the row: the control's own, or what holds its parts.
QWidget* DlgPanel::MakeField(const DlgRow& row, bool inGrid) {
    if (row.kind == DlgRow::kRadio) {
        Field field{&row, {}};
        std::vector<QWidget*> buttons;
        int width = 0;
        for (const DlgOption& option : row.options) {
            auto& radio = Own<CButton>();
            radio.Create(option.text,
                         WS_CHILD | BS_AUTORADIOBUTTON | row.style | (row.hidden ? 0 : DWORD(WS_VISIBLE))
                             | (row.disabled ? DWORD(WS_DISABLED) : 0) | (buttons.empty() ? WS_GROUP | WS_TABSTOP : WS_TABSTOP),
                         {}, &m_host, option.id);
            field.controls.push_back(&radio);
            buttons.push_back(radio.Peer()->Widget());
            width += buttons.back()->sizeHint().width() + look::kColumnGap;
        }
        m_fields.push_back(std::move(field));
        if (buttons.size() == 1) return buttons[0];
        auto* holder = new QWidget(m_host.Peer()->ChildArea());
        auto* layout = new QBoxLayout(width <= 340 ? QBoxLayout::LeftToRight : QBoxLayout::TopToBottom, holder);
        layout->setContentsMargins(0, 0, 0, 0);
        layout->setSpacing(width <= 340 ? look::kColumnGap : look::kRowGap);
        for (QWidget* button : buttons) layout->addWidget(button);
        if (width <= 340) layout->addStretch();
        holder->show();
        return holder;
    }
    CWnd& control = MakeControl(row, inGrid);
    m_fields.push_back({&row, {&control}});
    QWidget* widget = control.Peer() ? control.Peer()->Widget() : new QWidget(m_host.Peer()->ChildArea());
    if (row.spin) {
        auto& arrows = Own<CSpinButtonCtrl>();
        const DWORD style = WS_CHILD | WS_VISIBLE | UDS_SETBUDDYINT | UDS_ARROWKEYS | (row.disabled ? DWORD(WS_DISABLED) : 0);
        arrows.Create(style, {}, &m_host, row.spin);
        arrows.SetBuddy(&control);
        if (row.spinLimited)
            arrows.SetRange(row.spinLow, row.spinHigh);
        else if (row.limited)
            arrows.SetRange(int(std::max(row.low, double(INT_MIN))), int(std::min(row.high, double(INT_MAX))));
        auto* frame = new SpinField(m_host.Peer()->ChildArea());
        frame->Hold(widget, arrows.Peer()->Widget());
        frame->setVisible(!row.hidden);
        widget = frame;
    }

    const bool narrow = IsHere(row.kind, {DlgRow::kNumber, DlgRow::kColour, DlgRow::kPenStyle, DlgRow::kDate, DlgRow::kTime});
    if (row.width)
        widget->setFixedWidth(row.width);
    else if (narrow)
        widget->setFixedWidth(!inGrid ? look::kNumberWidth : row.kind == DlgRow::kNumber ? kGridNumber : kGridPicker);
    else if (row.kind == DlgRow::kText || row.kind == DlgRow::kSlider)
        widget->setMinimumWidth(inGrid ? 84 : kTextWidth);
    else if (row.kind == DlgRow::kChoice)
        widget->setMinimumWidth(inGrid ? kGridPicker : look::kNumberWidth);
    if (row.height) widget->setMinimumHeight(row.height);
    if (IsLarge(row)) {
        widget->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Ignored); // as high as stated, or as there is room
        if (!row.width)
            widget->setMinimumWidth(row.heads.empty() ? 260 : 440);
        else
            widget->setMaximumWidth(QWIDGETSIZE_MAX), widget->setMinimumWidth(row.width);
        if (!row.height) widget->setMinimumHeight(row.kind == DlgRow::kMemo ? 78 : 180);
    } else if (IsHere(row.kind, {DlgRow::kNumber, DlgRow::kText, DlgRow::kChoice, DlgRow::kColour, DlgRow::kPenStyle, DlgRow::kDate,
                                 DlgRow::kTime})) {
        widget->setFixedHeight(row.height ? row.height : inGrid ? look::kGridFieldHeight : look::kFieldHeight);
    }
    return widget;
}

// Buttons inside a group stand side by side, as many as look good in a row.
void DlgPanel::AddPushes(Card& card, size_t& at) {
    QHBoxLayout* line = nullptr;
    int width = 0;
    for (; at < m_rows.size() && m_rows[at].kind == DlgRow::kPush && !m_rows[at].placed; ++at) {
        QWidget* push = MakeField(m_rows[at], false);
        const int wanted = push->sizeHint().width() + 8;
        if (!line || width + wanted > kPushesWidth) {
            if (line) line->addStretch();
            card.Wide(line = new QHBoxLayout);
            line->setSpacing(8);
            width = 0;
        }
        line->addWidget(push);
        width += wanted;
    }
    line->addStretch();
}

void DlgPanel::AddRow(Card& card, size_t& at) {
    const DlgRow& row = m_rows[at];
    if (row.placed) {
        Place(row);
        ++at;
        return;
    }
    if (row.kind == DlgRow::kPush) return AddPushes(card, at);
    ++at;
    const std::string label = IsHere(row.kind, {DlgRow::kCheck, DlgRow::kLabel, DlgRow::kRadio, DlgRow::kPicture}) ? "" : row.text;
    if (IsLarge(row)) {
        FieldLabel* above = label.empty() ? nullptr : new FieldLabel(ToQt(label), card.box->Body());
        if (above) card.Wide(above);
        QWidget* field = MakeField(row, false);
        if (above) above->Follow(m_fields.back().First()->Peer()->Widget());
        card.group.grows = true;
        if (at < m_rows.size() && m_rows[at].kind == DlgRow::kPush
            && !m_rows[at].placed) { // what can be done with the list stands beside it
            auto* pair = new QHBoxLayout;
            auto* pushes = new QVBoxLayout;
            pair->setSpacing(look::kLabelGap);
            pushes->setSpacing(8);
            pair->addWidget(field, 1);
            pair->addLayout(pushes);
            for (; at < m_rows.size() && m_rows[at].kind == DlgRow::kPush && !m_rows[at].placed; ++at)
                pushes->addWidget(MakeField(m_rows[at], false));
            pushes->addStretch();
            card.grid->setRowStretch(card.row, 1);
            card.Wide(pair);
            return;
        }
        card.grid->setRowStretch(card.row, 1);
        card.Wide(field);
        return;
    }
    QWidget* field = MakeField(row, false);
    const bool fixed = field->minimumWidth() == field->maximumWidth();
    if (label.empty()) return card.Wide(field, fixed ? Qt::AlignLeft : Qt::Alignment());
    FieldLabel* text = card.Label(label);
    text->Follow(m_fields.back().First()->Peer()->Widget());
    card.grid->addWidget(text, card.row, 0);
    card.grid->addWidget(field, card.row, 1, fixed ? Qt::AlignLeft : Qt::Alignment());
    ++card.row;
}

// Fields side by side: in the columns of a grid, or one after the other behind a common label.
void DlgPanel::AddLine(Card& card, size_t& at, bool inGrid) {
    const DlgRow& line = m_rows[at++];
    FieldLabel* label = line.text.empty() ? nullptr : inGrid ? new FieldLabel(ToQt(line.text), card.box->Body()) : card.Label(line.text);
    if (label) card.grid->addWidget(label, card.row, 0);
    QHBoxLayout* side = nullptr;
    if (!inGrid) {
        side = new QHBoxLayout;
        side->setSpacing(look::kLabelGap);
        card.grid->addLayout(side, card.row, label ? 1 : 0, 1, label ? 1 : 2);
    }
    for (int column = 1; at < m_rows.size() && !IsStructure(m_rows[at]); ++at, ++column) {
        const DlgRow& row = m_rows[at];
        if (side && !row.text.empty() && !IsHere(row.kind, {DlgRow::kCheck, DlgRow::kLabel, DlgRow::kPush, DlgRow::kPicture})) {
            auto* own = new FieldLabel(ToQt(row.text), card.box->Body());
            side->addWidget(own);
            side->addWidget(MakeField(row, false));
            own->Follow(m_fields.back().First()->Peer()->Widget());
            continue;
        }
        QWidget* field = MakeField(row, inGrid);
        if (column == 1 && line.text.find('&') != line.text.npos) label->Follow(m_fields.back().First()->Peer()->Widget());
        if (side)
            side->addWidget(field);
        else
            card.grid->addWidget(field, card.row, column, Qt::AlignLeft | Qt::AlignVCenter);
    }
    if (side) side->addStretch(1); // before the room that radio buttons leave behind them
    ++card.row;
}

// Dialog units: a quarter and an eighth of a letter of the usual font.
void DlgPanel::Place(const DlgRow& row) {
    const QRect rect(QPoint(row.x * 15 / 8, row.y * 18 / 8), QPoint((row.x + row.cx) * 15 / 8 - 1, (row.y + row.cy) * 18 / 8 - 1));
    QWidget* field = MakeField(row, false);
    field->setFixedSize(rect.size());
    field->move(rect.topLeft());
    m_columns.AddPlaced(rect);
}

void DlgPanel::Make() {
    QWidget* area = m_host.Peer()->ChildArea();
    m_columns.SetHost(area);
    m_fields.reserve(m_rows.size());
    std::unique_ptr<Card> card;
    bool inGrid = false, startsColumn = false, buttons = false;
    const auto begin = [&](const DlgRow* group) {
        GroupBox* box;
        if (group && group->id) { // the program may change its heading or hide it
            auto& control = Own<CButton>();
            control.Create(group->text, WS_CHILD | BS_GROUPBOX | (group->hidden ? 0 : DWORD(WS_VISIBLE)), {}, &m_host, group->id);
            box = static_cast<GroupBox*>(control.Peer()->Widget());
        } else {
            box = new GroupBox(group ? ToQt(group->text) : QString(), group != nullptr, area);
            box->show();
        }
        card = std::make_unique<Card>(Card{box, new QGridLayout(box->Body()), {box}});
        card->group.startsColumn = std::exchange(startsColumn, false);
        if (group)
            card->grid->setContentsMargins(look::kCardPaddingX, look::kCardPaddingY, look::kCardPaddingX, look::kCardPaddingY);
        else
            card->grid->setContentsMargins(0, 0, 0, 0);
        card->grid->setHorizontalSpacing(look::kLabelGap);
        card->grid->setVerticalSpacing(look::kRowGap);
        card->grid->setColumnStretch(1, 1);
        inGrid = false;
    };
    const auto end = [&] {
        if (!card) return;
        card->grid->setRowStretch(card->row, card->group.grows ? 0 : 1); // rows stay together at the top
        m_columns.Add(card->group);
        card.reset();
    };
    for (size_t at = 0; at < m_rows.size();) {
        const DlgRow& row = m_rows[at];
        if (buttons && row.kind == DlgRow::kPush && !row.placed) {
            m_columns.AddButton(MakeField(row, false), row.id == IDOK || row.id == IDCANCEL || row.place == DlgRow::kRight);
            ++at;
            continue;
        }
        switch (row.kind) {
        case DlgRow::kGroup:
            end();
            begin(&row);
            ++at;
            continue;
        case DlgRow::kColumn:
            end();
            startsColumn = true;
            ++at;
            continue;
        case DlgRow::kButtons:
            end();
            buttons = true;
            m_columns.SetSide(row.place == DlgRow::kBottom  ? DlgColumns::Side::Bottom
                              : row.place == DlgRow::kRight ? DlgColumns::Side::Right
                                                            : DlgColumns::Side::Auto);
            ++at;
            continue;
        default: break;
        }
        if (row.placed) {
            Place(row);
            ++at;
            continue;
        }
        if (!card) begin(nullptr);
        if (row.kind == DlgRow::kGrid) {
            card->grid->setVerticalSpacing(look::kGridGap);
            card->grid->setColumnStretch(1, 0);
            for (size_t i = 0; i < row.heads.size(); ++i)
                card->grid->addWidget(new TextWidget(ToQt(row.heads[i]), card->box->Body()), card->row, int(i) + 1);
            card->grid->setColumnStretch(int(row.heads.size()) + 1, 1);
            card->row += !row.heads.empty();
            inGrid = true;
            ++at;
        } else if (row.kind == DlgRow::kLine)
            AddLine(*card, at, inGrid);
        else
            AddRow(*card, at);
    }
    end();
    FindDefault();
    SortForExchange();
}

void DlgPanel::FindDefault() {
    for (const Field& field : m_fields)
        if (field.row->kind == DlgRow::kPush && (!m_default || (field.row->style & BS_TYPEMASK) == BS_DEFPUSHBUTTON)
            && (field.row->id == IDOK || (field.row->style & BS_TYPEMASK) == BS_DEFPUSHBUTTON))
            m_default = field.row->id;
}

// All in one line, as high as its fields. Each row of structure begins a part that may move to the next line.
void DlgPanel::MakeBar() {
    auto* lines = new QVBoxLayout(m_host.Peer()->ChildArea());
    lines->setContentsMargins(0, 0, 0, 0);
    lines->setSpacing(look::kRowGap);
    for (const DlgRow& row : m_rows) {
        if (IsStructure(row) || m_barParts.empty()) m_barParts.emplace_back(new QHBoxLayout)->setSpacing(look::kRowGap);
        if (IsStructure(row)) continue;
        FieldLabel* label = nullptr;
        if (!row.text.empty() && !IsHere(row.kind, {DlgRow::kCheck, DlgRow::kLabel, DlgRow::kPush})) {
            m_barParts.back()->addWidget(label = new FieldLabel(ToQt(row.text), m_host.Peer()->ChildArea()));
            label->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Preferred);
        }
        QWidget* field = MakeField(row, false);
        if (row.width && dynamic_cast<CComboBox*>(m_fields.back().First())) // it gives way a little before the bar wraps
            field->setMinimumWidth(std::max(row.width * 3 / 4, std::min(row.width, kGridPicker)));
        m_barParts.back()->addWidget(field);
        if (label) label->Follow(m_fields.back().First()->Peer()->Widget());
    }
    WrapBar(INT_MAX);
    FindDefault();
    SortForExchange();
}

void DlgPanel::WrapBar(int width) {
    auto* lines = static_cast<QVBoxLayout*>(m_host.Peer()->ChildArea()->layout());
    const int room = width - lines->contentsMargins().left() - lines->contentsMargins().right();
    std::vector<size_t> firsts; // of each line
    int used = 0;
    for (size_t i = 0; i < m_barParts.size(); ++i) {
        const int needed = m_barParts[i]->minimumSize().width();
        if (i == 0 || used + needed > room) firsts.push_back(i), used = 0;
        used += needed + look::kLabelGap;
    }
    if (firsts == std::exchange(m_barFirsts, firsts)) return;

    for (QHBoxLayout* part : m_barParts)
        if (auto* line = static_cast<QLayout*>(part->parent())) line->removeItem(part), part->setParent(nullptr);
    while (QLayoutItem* line = lines->takeAt(0)) delete line;
    for (size_t n = 0; n < firsts.size(); ++n) {
        auto* line = new QHBoxLayout;
        lines->addLayout(line);
        line->setSpacing(look::kLabelGap);
        for (size_t i = firsts[n]; i < (n + 1 < firsts.size() ? firsts[n + 1] : m_barParts.size()); ++i) line->addLayout(m_barParts[i]);
        line->addStretch();
    }
}

CSize DlgPanel::NaturalSize() {
    if (QLayout* bar = m_host.Peer()->ChildArea()->layout()) return {bar->sizeHint().width(), bar->sizeHint().height()};
    const QSize size = m_columns.Measure();
    return {size.width(), size.height()};
}

void DlgPanel::Arrange(CSize client, bool scrolls) { m_columns.Arrange({client.cx, client.cy}, scrolls); }

CWnd* DlgPanel::FirstFocus() const {
    CWnd* first = nullptr;
    for (const Field& field : m_fields)
        for (CWnd* control : field.controls) {
            if (!control->IsWindowEnabled() || !(control->GetStyle() & WS_TABSTOP) || !(control->GetStyle() & WS_VISIBLE)) continue;
            if (field.row->focus) return control;
            auto* radio = dynamic_cast<CButton*>(control);
            if (!first && !(field.row->kind == DlgRow::kRadio && radio && !radio->GetCheck() && control != field.controls.back()))
                first = control;
        }
    return first;
}

// ---- Which fields are enabled

const DlgPanel::Field* DlgPanel::FieldOf(UINT id) const {
    for (const Field& field : m_fields)
        for (const CWnd* control : field.controls)
            if (control->GetDlgCtrlID() == id) return &field;
    return nullptr;
}

int DlgPanel::StateOf(UINT id, bool wantsIndex) const {
    const Field* field = FieldOf(id);
    CWnd* control = m_host.GetDlgItem(id);
    if (!control) return 0;
    if (field && field->row->kind == DlgRow::kRadio && wantsIndex && field->row->id == id) {
        for (size_t i = 0; i < field->controls.size(); ++i)
            if (static_cast<CButton*>(field->controls[i])->GetCheck()) return int(i);
        return -1;
    }
    if (auto* button = dynamic_cast<CButton*>(control)) return button->GetCheck();
    if (auto* choice = dynamic_cast<CComboBox*>(control)) return choice->GetCurSel();
    if (auto* list = dynamic_cast<CListBox*>(control)) return list->GetCurSel();
    if (auto* slider = dynamic_cast<CSliderCtrl*>(control)) return slider->GetPos();
    if (auto* table = dynamic_cast<CListCtrl*>(control)) return table->GetNextItem(-1, LVNI_SELECTED);
    return ParseInt(control->GetWindowText());
}

void DlgPanel::UpdateEnabled() {
    for (const Field& field : m_fields) {
        const DlgRow& row = *field.row;
        if (!row.ifId) continue;
        const int state = StateOf(row.ifId, bool(row.ifValue));
        const bool on = row.ifValue ? row.ifValue(state) : state == BST_CHECKED && m_host.GetDlgItem(row.ifId)->IsWindowEnabled();
        for (CWnd* control : field.controls) control->EnableWindow(on);
        if (CWnd* arrows = row.spin ? m_host.GetDlgItem(row.spin) : nullptr) arrows->EnableWindow(on);
    }
}

void DlgPanel::Changed(UINT id) {
    const Field* changed = FieldOf(id);
    for (const Field& field : m_fields)
        if (field.row->ifId && (field.row->ifId == id || (changed && changed == FieldOf(field.row->ifId)))) return UpdateEnabled();
}
