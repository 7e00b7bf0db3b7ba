#include "platform/core/include/TypedDate.h"
#include "platform/qt.h"
#include "platform/ui/controls/PeerOf.h"
#include "platform/ui/include/SmallCtrls.h"
#include "platform/ui/style/Colors.h"

#include <QCalendarWidget>
#include <QCheckBox>
#include <QDateTimeEdit>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLineEdit>

#include <algorithm>

namespace {

// The toolkit goes on to the next section when one is full, and once more for the slash or colon that a hand types then.
class SectionEdit : public QDateTimeEdit {
public:
    SectionEdit(const QDateTime& time, QWidget* around) : QDateTimeEdit(time, around) { lineEdit()->installEventFilter(this); }

protected:
    // A click chooses the whole section, so that digits replace it. Beside a full one they would be refused.
    bool eventFilter(QObject* watched, QEvent* event) override {
        if (watched == lineEdit() && event->type() == QEvent::MouseButtonRelease && !lineEdit()->hasSelectedText())
            setSelectedSection(currentSection());
        if (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::FocusIn) m_typed.clear();
        return QDateTimeEdit::eventFilter(watched, event);
    }
    void keyPressEvent(QKeyEvent* event) override {
        if (event->key() == Qt::Key_Shift) return QDateTimeEdit::keyPressEvent(event);
        const QChar typed = event->text().isEmpty() ? QChar() : event->text().front();
        if (TakesOtherOrder(typed)) return;
        if (std::exchange(m_wentOn, false) && (typed.isPunct() || typed == u' ')) return;
        if (typed.isDigit() && lineEdit()->selectedText() == text()) setSelectedSection(sectionAt(0)); // else the toolkit drops the digit
        const int section = currentSectionIndex();
        QDateTimeEdit::keyPressEvent(event);
        m_wentOn = typed.isDigit() && currentSectionIndex() != section;
    }

private:
    // Digits go to the American sections, until a mark behind the first ones tells that it is 23.12.2026 or 2026-12-23.
    bool TakesOtherOrder(QChar typed) {
        constexpr int kDayLength = 2, kYearLength = 4;
        if (!(displayedSections() & YearSection)) return false;
        const bool begins = m_typed.isEmpty() && (currentSectionIndex() == 0 || lineEdit()->selectedText() == text());
        if (!(typed.isDigit() || typed == u'.' || typed == u'-') || (m_typed.isEmpty() && !begins)) {
            m_typed.clear();
            return false;
        }
        if (begins) m_before = date();
        m_typed += typed;
        const int digits = int(std::find_if_not(m_typed.begin(), m_typed.end(), [](QChar c) { return c.isDigit(); }) - m_typed.begin());
        const QChar mark = digits == m_typed.size() ? QChar() : m_typed[digits];
        if (!(digits <= kDayLength && mark == u'.') && !(digits == kYearLength && mark == u'-')) return false;
        const bool lacksYear = digits <= kDayLength && m_typed.endsWith(u'.');
        const auto read = ReadDate(FromQt(lacksYear ? m_typed + QString::number(m_before.year()) : m_typed));
        setDate(read ? QDate(int(read->year()), int(unsigned(read->month())), int(unsigned(read->day()))) : m_before);
        return true;
    }

    bool m_wentOn = false;
    QString m_typed; // since the field got the keys or was clicked, as long as it may be a date
    QDate m_before;
};

// The date itself, behind a tick where "none" is possible.
class DatePeer : public ControlPeer {
public:
    using ControlPeer::ControlPeer;

    QWidget* MakeWidget(const CREATESTRUCT&, QWidget* around) override {
        QWidget* holder = style & DTS_SHOWNONE ? new QWidget(around) : nullptr;
        const bool time = (style & DTS_TIMEFORMAT) == DTS_TIMEFORMAT;
        m_edit = new SectionEdit(QDateTime::currentDateTime(), holder ? holder : around);
        m_edit->setDisplayFormat(time ? QStringLiteral("HH:mm:ss") : QStringLiteral("MM/dd/yyyy"));
        m_edit->setCalendarPopup(!time && !(style & DTS_UPDOWN));
        m_edit->setDateRange(QDate(1601, 1, 1), QDate(9999, 12, 31));
        if (QCalendarWidget* calendar = m_edit->calendarPopup() ? m_edit->calendarWidget() : nullptr)
            calendar->setVerticalHeaderFormat(QCalendarWidget::NoVerticalHeader);
        QObject::connect(m_edit.data(), &QDateTimeEdit::dateTimeChanged, [this] { Changed(); });
        if (!holder) return m_edit;
        auto* line = new QHBoxLayout(holder);
        line->setContentsMargins(0, 0, 0, 0);
        line->setSpacing(look::kRowGap);
        line->addWidget(m_tick = new QCheckBox(holder));
        line->addWidget(m_edit, 1);
        m_tick->setChecked(true);
        holder->setFocusProxy(m_edit);
        QObject::connect(m_tick.data(), &QCheckBox::toggled, [this](bool on) {
            m_edit->setEnabled(on);
            Changed();
        });
        return holder;
    }
    void Changed() {
        NMHDR notice;
        Notify(DTN_DATETIMECHANGE, notice);
    }
    LRESULT Default(UINT message, WPARAM wParam, LPARAM lParam) override {
        return message == WM_GETDLGCODE ? LRESULT(DLGC_WANTARROWS) : ControlPeer::Default(message, wParam, lParam);
    }
    QDateTimeEdit* Edit() const { return m_edit; }
    QCheckBox* Tick() const { return m_tick; }
    std::string Text() const override { return m_edit ? FromQt(m_edit->text()) : ""; }

private:
    QPointer<QDateTimeEdit> m_edit;
    QPointer<QCheckBox> m_tick;
};

QDateTime ToQt(const std::tm& tm) {
    return QDateTime(QDate(tm.tm_year + 1900, tm.tm_mon + 1, tm.tm_mday), QTime(tm.tm_hour, tm.tm_min, std::min(tm.tm_sec, 59)));
}

} // namespace

std::unique_ptr<WindowPeer> CDateTimeCtrl::MakePeer(const CREATESTRUCT&) { return std::make_unique<DatePeer>(*this); }
bool CDateTimeCtrl::Create(DWORD style, const CRect& rect, CWnd* parent, UINT id) {
    return CWnd::Create("SysDateTimePick32", "", style | WS_CHILD, rect, parent, id);
}

bool CDateTimeCtrl::GetTime(std::tm& out) const {
    auto* peer = PeerOf<DatePeer>(*this);
    if (!peer || (peer->Tick() && !peer->Tick()->isChecked())) return false;
    const QDate date = peer->Edit()->date();
    const QTime time = peer->Edit()->time();
    out = {};
    out.tm_year = date.year() - 1900, out.tm_mon = date.month() - 1, out.tm_mday = date.day();
    out.tm_hour = time.hour(), out.tm_min = time.minute(), out.tm_sec = time.second();
    out.tm_wday = date.dayOfWeek() % 7, out.tm_yday = date.dayOfYear() - 1, out.tm_isdst = -1;
    return true;
}

void CDateTimeCtrl::SetTime(const std::tm* time) {
    auto* peer = PeerOf<DatePeer>(*this);
    if (!peer) return;
    QuietChange quiet(*peer);
    if (peer->Tick()) peer->Tick()->setChecked(time);
    if (time && ToQt(*time).isValid()) peer->Edit()->setDateTime(ToQt(*time));
}
