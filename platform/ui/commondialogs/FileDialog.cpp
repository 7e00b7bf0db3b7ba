#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/qt.h"
#include "platform/ui/dialogs/DlgPanel.h"
#include "platform/ui/dialogs/ToolkitDialog.h"
#include "platform/ui/include/CommonDialogs.h"
#include "platform/ui/include/DC.h"
#include "platform/ui/window/WindowPeer.h"

#include <QFileDialog>
#include <QFileSystemModel>
#include <QGridLayout>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMimeDatabase>
#include <QStandardPaths>
#include <QStyledItemDelegate>
#include <QTimer>
#include <QTreeView>
#include <QUrl>

#include <algorithm>

namespace {

// "text|*.ext;*.e2|...||" in the toolkit's form
QStringList ToFilters(const std::string& filters) {
    QStringList list;
    const std::vector<std::string> parts = Split(filters, '|');
    for (size_t i = 0; i + 1 < parts.size() && !parts[i].empty(); i += 2) {
        QString patterns = ToQt(parts[i + 1]).replace(QLatin1Char(';'), QLatin1Char(' '));
        if (patterns == QLatin1String("*.*")) patterns = QStringLiteral("*");
        list << QStringLiteral("%1 (%2)").arg(ToQt(parts[i]).section(QLatin1Char('('), 0, 0).trimmed(), patterns);
    }
    return list;
}

// The suite's own folders are hidden, so the user's are one click away.
QList<QUrl> UsersFolders() {
    QList<QUrl> folders{QUrl(QStringLiteral("file:"))}; // the whole computer
    for (const auto kind : {QStandardPaths::HomeLocation, QStandardPaths::DesktopLocation, QStandardPaths::DocumentsLocation,
                            QStandardPaths::PicturesLocation}) {
        const QUrl folder = QUrl::fromLocalFile(QStandardPaths::writableLocation(kind));
        if (QFileInfo(folder.toLocalFile()).isDir() && !folders.contains(folder)) folders << folder;
    }
    return folders;
}

// The field over a file's name. It closes before the file is renamed, since a message about the new name would stand over it.
class NameEditing : public QStyledItemDelegate {
public:
    using Rename = std::function<void(QAbstractItemModel& files, const QModelIndex& file, const QString& typed)>;
    NameEditing(QObject* parent, Rename rename) : QStyledItemDelegate(parent), m_rename(std::move(rename)) {}
    void setModelData(QWidget* field, QAbstractItemModel* files, const QModelIndex& index) const override {
        const QString typed = static_cast<QLineEdit*>(field)->text().trimmed();
        QTimer::singleShot(0, this, [=, this, file = QPersistentModelIndex(index)] {
            if (file.isValid()) m_rename(*files, file, typed);
        });
    }

private:
    const Rename m_rename;
};

// The rows of options below the files.
class OptionPanel : public CWnd {
public:
    bool Create(std::span<const DlgRow> rows, void* record, CWnd* parent) {
        if (!CWnd::Create("FileDialogPanel", "", WS_POPUP, {}, parent)) return false;
        m_panel = std::make_unique<DlgPanel>(*this, rows, record);
        m_panel->Make();
        Exchange(false);
        return true;
    }
    bool Exchange(bool save) {
        CDataExchange dx(*this, save);
        m_panel->Exchange(dx);
        if (!save) m_panel->UpdateEnabled();
        return !dx.failed;
    }
    BOOL OnCommandNotice(UINT id, int code, CWnd* control) override {
        if (m_panel && control) m_panel->Changed(id);
        return CWnd::OnCommandNotice(id, code, control);
    }
    void OnSize(UINT kind, int cx, int cy) override {
        CWnd::OnSize(kind, cx, cy);
        if (m_panel) m_panel->Arrange({cx, cy});
    }
    BOOL OnEraseBkgnd(CDC& dc) override {
        dc.FillSolidRect(GetClientRect(), GetSysColor(COLOR_BTNFACE));
        return TRUE;
    }
    CSize NaturalSize() { return m_panel->NaturalSize(); }

private:
    std::unique_ptr<DlgPanel> m_panel;
};

} // namespace

struct FileDialogWindow : QFileDialog {
    explicit FileDialogWindow(CFileDialog& dialog) : m_dialog(dialog) {
        setOption(DontUseNativeDialog);
        setOption(DontConfirmOverwrite); // our own question takes no keys that were typed before anybody can have read it
        setOption(HideNameFilterDetails, false);
        setSidebarUrls(UsersFolders());
        setAcceptMode(dialog.m_open ? AcceptOpen : AcceptSave);
        setFileMode(dialog.m_open && dialog.m_flags & OFN_FILEMUSTEXIST ? ExistingFile : AnyFile);
        if (!dialog.m_title.empty()) setWindowTitle(ToQt(dialog.m_title));
        setDefaultSuffix(ToQt(dialog.m_defaultExt));
        const QStringList filters = ToFilters(dialog.m_filters);
        if (!filters.isEmpty()) {
            setNameFilters(filters);
            selectNameFilter(filters.value(std::clamp(dialog.m_filterIndex, 1, filters.size()) - 1));
        }
        if (!dialog.m_folder.empty()) setDirectory(QString::fromStdString(NativePath(dialog.m_folder)));
        if (!dialog.m_name.empty()) selectFile(ToQt(dialog.m_name));
        if (auto* files = findChild<QTreeView*>(QStringLiteral("treeView"))) { // the toolkit's widths cut the dates in the middle
            files->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
            files->header()->setSectionResizeMode(0, QHeaderView::Stretch);
            constexpr int kWidth = 760; // room for long names beside them
            resize(kWidth, height());
        }
        for (const auto& name : {QStringLiteral("listView"), QStringLiteral("treeView")})
            if (auto* files = findChild<QAbstractItemView*>(name)) files->installEventFilter(this);
        if (auto* places = findChild<QAbstractItemView*>(QStringLiteral("sidebar"))) { // whole names
            constexpr int kWidest = 200;
            places->setMinimumWidth(std::min(places->sizeHintForColumn(0) + 2 * places->frameWidth(), kWidest));
        }
        setItemDelegate(new NameEditing(this, [this](auto& files, auto& file, auto& typed) { Rename(files, file, typed); }));
        connect(this, &QFileDialog::filterSelected, this, [this](const QString& filter) {
            m_dialog.m_filterIndex = int(nameFilters().indexOf(filter)) + 1;
            FollowType(filter);
            m_dialog.OnTypeChange();
        });
        if (!dialog.m_open && NameField()) NameField()->setCompleter(nullptr); // the click that closes its proposals would be lost
        if (!dialog.m_rows.empty() && panel.Create(dialog.m_rows, dialog.m_record, dialog.m_parent)) {
            QWidget* widget = panel.Peer()->Widget();
            widget->setParent(this);
            widget->setWindowFlags(Qt::Widget);
            widget->setMinimumSize(panel.NaturalSize().cx, panel.NaturalSize().cy);
            auto* grid = qobject_cast<QGridLayout*>(layout());
            if (grid) grid->addWidget(widget, grid->rowCount(), 0, 1, grid->columnCount());
            constexpr int kFilesHeight = 220; // the options don't take it from the list of files
            if (auto* files = findChild<QWidget*>(QStringLiteral("splitter"))) files->setMinimumHeight(kFilesHeight);
            panel.ShowWindow(SW_SHOW);
        }
    }
    ~FileDialogWindow() override {
        if (panel.m_hWnd) panel.DestroyWindow();
    }
    // Behind a click beside the files none of them has the keys, and their list would swallow Enter.
    bool eventFilter(QObject* object, QEvent* event) override {
        const auto* files = qobject_cast<QAbstractItemView*>(object);
        auto* key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event) : nullptr;
        const bool isEnter = key && (key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter);
        if (!isEnter || !files || files->currentIndex().isValid()) return QFileDialog::eventFilter(object, event);
        keyPressEvent(key);
        return true;
    }
    QLineEdit* NameField() const { return findChild<QLineEdit*>(QStringLiteral("fileNameEdit")); }
    // The name, and one that is typed without an extension, get the first extension of the chosen type.
    void FollowType(const QString& filter) {
        const QString extension = filter.section(QLatin1String("(*."), 1).section(u' ', 0, 0).section(u')', 0, 0);
        if (extension.isEmpty()) return;
        setDefaultSuffix(extension);
        QString name = NameField() ? NameField()->text() : QString();
        if (name.isEmpty()) name = ToQt(PathTail(m_dialog.m_name));
        if (const int dot = name.lastIndexOf(u'.'); dot > name.lastIndexOf(u'/') + 1) name.truncate(dot);
        if (!name.isEmpty() && NameField() && !m_dialog.m_open) NameField()->setText(name + u'.' + extension);
    }
    // The file that this name means, with its own capitals: the programs find it whatever is typed. Empty when there is none.
    QString Existing(const QString& name) const {
        const QString path = QString::fromStdString(NativePath(FromQt(directory().filePath(name))));
        return QFileInfo(path).isFile() || IsUnsaved(path) ? path : QString();
    }
    bool IsUnsaved(const QString& path) const {
        return !m_dialog.m_unsaved.empty() && CompareNoCase(FromQt(path), m_dialog.m_unsaved) == 0;
    }
    void Rename(QAbstractItemModel& files, const QModelIndex& file, const QString& typed) {
        const QString old = file.data(QFileSystemModel::FileNameRole).toString(),
                      path = file.data(QFileSystemModel::FilePathRole).toString();
        const QString folder = path.chopped(old.size()), name = QFileInfo(path).isFile() ? WithEnding(typed, old) : typed;
        if (typed.isEmpty() || name == old) return;
        const QString taken = QString::fromStdString(NativePath(FromQt(folder + name)));
        if (taken != path && QFileInfo::exists(taken)) {
            AfxMessageBox(FromQt(QFileInfo(taken).fileName()) + " already exists.", MB_ICONEXCLAMATION);
            return;
        }
        if (!files.setData(file, name)) return;
        if (NameField() && NameField()->text() == old) NameField()->setText(name);
        if (m_dialog.m_onRenamed) m_dialog.m_onRenamed(FromQt(path), FromQt(folder + name));
    }
    // No list would show a file without it.
    QString WithEnding(const QString& name, const QString& old) const {
        const QString ending = u'.' + old.section(u'.', -1);
        return IsOffered(ending) && !IsOffered(u'.' + name.section(u'.', -1)) ? name + ending : name;
    }
    bool IsOffered(const QString& ending) const {
        const QString offered = nameFilters().join(u' ') + QStringLiteral("*.") + defaultSuffix();
        return offered.contains(u'*' + ending, Qt::CaseInsensitive);
    }
    // The toolkit adds the extension to names without a dot only, and also to those of files that have none.
    void FitExtension() {
        QLineEdit* const field = NameField();
        if (!field) return;
        QString name = field->text().trimmed();
        const bool isQuoted = name.startsWith(u'"') && name.indexOf(u'"', 1) == name.size() - 1;
        if (!m_dialog.m_open && !isQuoted) name.replace(u'"', u'\''); // the toolkit would take only what stands between two
        const QString ending = name.section(u'.', -1);
        if (name != field->text()) field->setText(name);
        const bool isForeign = !m_dialog.m_hasOwnFormat && !QMimeDatabase().suffixForFileName(name).isEmpty();
        const bool hasOwn = !ending.isEmpty() && (IsOffered(u'.' + ending) || isForeign);
        const QString whole =
            defaultSuffix().isEmpty() ? name : name + (ending.isEmpty() ? QString() : QStringLiteral(".")) + defaultSuffix();
        if (m_dialog.m_open) {
            const QString file = Existing(name).isEmpty() ? Existing(whole) : Existing(name);
            if (file.isEmpty()) return;
            setDefaultSuffix({});
            field->setText(file);
        } else if (name.contains(u'.') && !hasOwn) // "Monday 28.12." and "Ideas.new" have dots of their own
            field->setText(whole);
    }
    bool MayReplace() const {
        const QString file = Existing(selectedFiles().value(0));
        return m_dialog.m_open || !(m_dialog.m_flags & OFN_OVERWRITEPROMPT) || file.isEmpty()
               || AfxMessageBox(Format("%s already exists.\nDo you want to replace it?", FromQt(QFileInfo(file).fileName())),
                                MB_YESNO | MB_ICONEXCLAMATION | MB_DEFBUTTON2)
                      == IDYES;
    }
    void ChooseName() { // the next one takes its place
        NameField()->setFocus();
        NameField()->selectAll();
    }
    void TakeOver() { m_dialog.m_path = FromQt(selectedFiles().value(0)); }
    void accept() override {
        if (NameField() && NameField()->text() == QLatin1String("..")) return QFileDialog::accept(); // the folder above
        FitExtension();
        TakeOver();
        if (const std::string folder = m_dialog.GetFolderPath(); !m_dialog.m_open && !folder.empty() && !IsFolder(folder)) {
            AfxMessageBox("This folder does not exist:\n" + folder, MB_ICONEXCLAMATION);
            return ChooseName();
        }
        if (m_dialog.m_hasOwnFormat && !m_dialog.m_open && m_dialog.GetFileName().starts_with('.')) {
            AfxMessageBox("Files whose names begin with a dot are hidden: you would not find this one again.", MB_ICONEXCLAMATION);
            return ChooseName();
        }
        if (panel.m_hWnd && !panel.Exchange(true)) return;
        if (m_dialog.OnFileNameOK()) return;
        if (!MayReplace()) return ChooseName();
        if (IsUnsaved(ToQt(m_dialog.m_path))) return QDialog::accept(); // the toolkit would miss its file
        QFileDialog::accept();
    }

    OptionPanel panel;

private:
    CFileDialog& m_dialog;
};

CFileDialog::CFileDialog(BOOL open, const std::string& defaultExt, const std::string& name, UINT flags, const std::string& filters,
                         CWnd* parent)
    : m_filters(filters), m_defaultExt(defaultExt), m_name(name), m_flags(flags), m_open(open), m_parent(parent) {}

CFileDialog::~CFileDialog() = default;

void CFileDialog::SetPanel(std::span<const DlgRow> rows, void* record) {
    m_rows = rows;
    m_record = record;
}

int CFileDialog::DoModal() {
    FileDialogWindow window(*this);
    m_window = &window;
    OnInitDone();
    const bool accepted = RunToolkitDialog(window, m_parent) == QDialog::Accepted;
    if (accepted)
        window.TakeOver();
    else
        m_path.clear();
    m_window = nullptr;
    return accepted ? IDOK : IDCANCEL;
}

std::string CFileDialog::GetFileName() const { return PathTail(GetPathName()); }
std::string CFileDialog::GetFolderPath() const { return PathFolder(GetPathName()); }
std::string CFileDialog::GetFileExt() const {
    const std::string name = GetFileName();
    const size_t dot = name.rfind('.');
    return dot == std::string::npos ? "" : name.substr(dot + 1);
}

void CFileDialog::SetFileNameText(const std::string& text) {
    if (QLineEdit* field = m_window ? m_window->NameField() : nullptr) field->setText(ToQt(text));
}
std::string CFileDialog::GetFileNameText() const {
    const QLineEdit* field = m_window ? m_window->NameField() : nullptr;
    return field ? FromQt(field->text()) : "";
}
void CFileDialog::SetDefExt(const std::string& extension) {
    m_defaultExt = extension;
    if (m_window) m_window->setDefaultSuffix(ToQt(extension));
}
CWnd* CFileDialog::Panel() const { return m_window && m_window->panel.m_hWnd ? &m_window->panel : nullptr; }
