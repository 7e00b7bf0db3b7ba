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
#include <functional>
#include <optional>

namespace {

QDate ToQt(const std::chrono::year_month_day& date) { return {int(date.year()), int(unsigned(date.month())), int(unsigned(date.day()))}; }

// The toolkit's sections take digits, and go on to the next one when one is full. A date with marks or letters is shown as it is typed, and
// read as a whole: the marks tell its order, and what is none stays there until it is mended.
class SectionEdit : public QDateTimeEdit {
public:
    SectionEdit(const QDateTime& time, QWidget* around) : QDateTimeEdit(time, around) { lineEdit()->installEventFilter(this); }

    bool IsRefused() const { return ShowsTyped() && !Read().isValid(); }
    void EndSection() { // a single digit counts, too
        if (!ShowsTyped()) interpretText();
    }

protected:
    // A click chooses the whole section, so that digits replace it. Beside a full one they would be refused.
    bool eventFilter(QObject* watched, QEvent* event) override {
        if (watched == lineEdit() && event->type() == QEvent::MouseButtonRelease && !lineEdit()->hasSelectedText())
            ShowsTyped() ? selectAll() : setSelectedSection(currentSection());
        if (event->type() == QEvent::MouseButtonPress) LeaveTyped(), m_hour = QString();
        return QDateTimeEdit::eventFilter(watched, event);
    }
    void focusInEvent(QFocusEvent* event) override {
        m_hour = QString();
        LeaveTyped([&] { QDateTimeEdit::focusInEvent(event); });
    }
    void focusOutEvent(QFocusEvent* event) override {
        LeaveTyped([&] { QDateTimeEdit::focusOutEvent(event); });
    }
    QValidator::State validate(QString& text, int& at) const override {
        return !m_typed.isEmpty() && text == m_typed ? QValidator::Acceptable : QDateTimeEdit::validate(text, at);
    }
    void keyPressEvent(QKeyEvent* event) override {
        if (event->key() == Qt::Key_Shift) return QDateTimeEdit::keyPressEvent(event);
        const QChar typed = event->text().isEmpty() ? QChar() : event->text().front();
        const bool mark = IsMark(typed), all = lineEdit()->selectedText() == text();
        if (typed.isDigit() && all) m_hour = QString();
        if (!(displayedSections() & YearSection) && (TakesHour(typed.toLower()) || TakesHalfOfDay(typed.toLower()))) return;
        const bool letter =
            (typed.isLetter() || typed == u':') && (displayedSections() & YearSection) && !(event->modifiers() & ~Qt::ShiftModifier);
        if (ShowsTyped()) {
            if (!all && (mark || letter || typed.isDigit())) return ShowTyped(m_typed + typed);
            if (!all && event->key() == Qt::Key_Backspace && m_typed.size() > 1) return ShowTyped(m_typed.chopped(1));
            if (event->matches(QKeySequence::SelectAll)) return selectAll();
            ShowDate();
        }
        if (letter) { // else "Nov 5" would pass for the fifth month
            if (m_typed.isEmpty() || all) m_before = date(), m_typed.clear();
            return ShowTyped(m_typed + typed);
        }
        if (event->key() == Qt::Key_Home || event->key() == Qt::Key_End) return ChooseEnd(event->key() == Qt::Key_Home);
        if (!typed.isDigit() && !mark) m_typed.clear();
        if (std::exchange(m_wentOn, false) && (typed.isPunct() || typed == u' ') && !EndsFirstPart(typed)) return;
        if (mark && EndsFirstPart(typed)) return ShowTyped(m_typed + typed);
        if (typed.isDigit() && all) setSelectedSection(sectionAt(0)); // else the toolkit drops the digit
        const int section = currentSectionIndex(), caret = lineEdit()->cursorPosition();
        if (typed.isDigit() && (displayedSections() & YearSection) && (section == 0 || !m_typed.isEmpty())) {
            if (m_typed.isEmpty()) m_before = date();
            m_typed += typed;
        }
        QDateTimeEdit::keyPressEvent(event);
        m_wentOn = typed.isDigit() && currentSectionIndex() != section;
        const bool dropped = !m_wentOn && lineEdit()->cursorPosition() == caret;
        if (!m_typed.isEmpty() && (dropped || (m_typed.size() == kDigitsOfDate && Read() != date()))) ShowTyped(m_typed);
    }

private:
    static constexpr int kDigitsOfDate = 8; // without marks

    static bool IsMark(QChar c) { return c == u'/' || c == u'.' || c == u'-' || c == u' '; }
    bool ShowsTyped() const { return !m_typed.isEmpty() && text() == m_typed; }

    // Beside a full section its digits would be refused, as beside a click.
    void ChooseEnd(bool first) {
        m_typed.clear();
        m_hour = QString();
        interpretText();
        setSelectedSection(sectionAt(first ? 0 : sectionCount() - 1));
    }

    // "14:30" and "2pm" begin with the hour, wherever the click has hit the time.
    bool TakesHour(QChar typed) {
        constexpr int kLength = 2;
        if (!m_hour) return false;
        if (typed.isDigit()) {
            if (m_hour->isEmpty()) m_timeBefore = time();
            *m_hour += typed;
            return false;
        }
        const QString hour = *std::exchange(m_hour, std::nullopt);
        const bool isHalf = typed == u'a' || typed == u'p';
        if (hour.isEmpty() || hour.size() > kLength || (typed != u':' && !isHalf)) return false;
        const QTime meant(hour.toInt(), isHalf ? 0 : m_timeBefore.minute(), isHalf ? 0 : m_timeBefore.second());
        if (!meant.isValid()) return false;
        setTime(meant);
        setSelectedSection(MinuteSection);
        m_wentOn = false;
        return !isHalf;
    }

    // "2:30pm", shown as 14:30.
    bool TakesHalfOfDay(QChar letter) {
        constexpr int kNoon = 12;
        if (letter != u'a' && letter != u'p') return false;
        interpretText();
        const int hour = time().hour(), meant = letter == u'p' && hour < kNoon ? hour + kNoon : letter == u'a' && hour == kNoon ? 0 : hour;
        const Section section = currentSection();
        setTime(QTime(meant, time().minute(), time().second()));
        setSelectedSection(section);
        return true;
    }

    // Of a month or a day, or of the year in 2026-12-23 and 2026/12/23.
    bool EndsFirstPart(QChar mark) const {
        constexpr int kDayLength = 2, kYearLength = 4;
        return !m_typed.isEmpty() && (m_typed.size() <= kDayLength || (m_typed.size() == kYearLength && mark != u' '));
    }

    // What is not typed yet stays as it was.
    QDate Read() const {
        constexpr int kParts = 3, kDayLength = 2, kYearLength = 4;
        const auto at = std::find_if(m_typed.begin(), m_typed.end(), IsMark);
        const QChar mark = at == m_typed.end() ? u'/' : *at;
        QStringList parts = m_typed.split(mark);
        if (parts.back().isEmpty()) parts.removeLast();
        const QString rest = m_before.toString(parts.value(0).size() == kYearLength ? QStringLiteral("yyyy/M/d")
                                               : mark == u'.'                       ? QStringLiteral("d/M/yyyy")
                                                                                    : QStringLiteral("M/d/yyyy"));
        if (parts.size() < kParts && (at != m_typed.end() || m_typed.size() <= kDayLength)) parts += rest.split(u'/').mid(parts.size());
        const auto date = ReadDate(FromQt(parts.join(mark)));
        return date ? ToQt(*date) : QDate();
    }

    void ShowTyped(const QString& typed) {
        m_typed = typed;
        const QDate read = Read();
        setDate(read.isValid() ? read : m_before);
        const QSignalBlocker quiet(lineEdit());
        lineEdit()->setText(m_typed);
    }
    void ShowDate() {
        m_typed.clear();
        setDate(date());
    }
    // Around what would replace the text by the date.
    void LeaveTyped(const std::function<void()>& step = [] {}) {
        const QString refused = IsRefused() ? m_typed : QString();
        if (ShowsTyped()) ShowDate();
        m_typed.clear();
        step();
        if (refused.isEmpty()) return;
        ShowTyped(refused);
        selectAll();
    }

    bool m_wentOn = false;
    QString m_typed; // since the field got the keys or was clicked, as long as it may be a date
    QDate m_before;
    std::optional<QString> m_hour; // typed since then, until something else is
    QTime m_timeBefore;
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
    SectionEdit* Edit() const { return m_edit; }
    QCheckBox* Tick() const { return m_tick; }
    std::string Text() const override { return m_edit ? FromQt(m_edit->text()) : ""; }

private:
    QPointer<SectionEdit> m_edit;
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
    peer->Edit()->EndSection();
    const QDate date = peer->Edit()->date();
    const QTime time = peer->Edit()->time();
    out = {};
    out.tm_year = date.year() - 1900, out.tm_mon = date.month() - 1, out.tm_mday = date.day();
    out.tm_hour = time.hour(), out.tm_min = time.minute(), out.tm_sec = time.second();
    out.tm_wday = date.dayOfWeek() % 7, out.tm_yday = date.dayOfYear() - 1, out.tm_isdst = -1;
    return true;
}

std::string CDateTimeCtrl::GetRefusedText() const {
    auto* peer = PeerOf<DatePeer>(*this);
    return peer && peer->Edit()->isEnabled() && peer->Edit()->IsRefused() ? peer->Text() : "";
}

void CDateTimeCtrl::SetTime(const std::tm* time) {
    auto* peer = PeerOf<DatePeer>(*this);
    if (!peer) return;
    QuietChange quiet(*peer);
    if (peer->Tick()) peer->Tick()->setChecked(time);
    if (time && ToQt(*time).isValid()) peer->Edit()->setDateTime(ToQt(*time));
}
