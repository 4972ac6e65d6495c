/*
 * Shows the window where people choose a format and then the files or folders to import. The
 * format box holds pointers to the formats, and the current one decides which options are enabled,
 * what the file dialog offers and where it starts. After a choice, the catalog folder is found or
 * created, each path goes to the import manager with that folder and format, and the window
 * closes. If the file dialog is cancelled, the window stays open. The last format, the file filter
 * and the window's position are remembered.
 */
#include "importers/windows/importwindow.h"

#include "catalog/library/catalognames.h"
#include "catalog/library/folderactions.h"
#include "catalog/library/folderdata.h"
#include "catalog/storage/announce.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/dialogs/folderdialog.h"
#include "controls/dialogs/windowposition.h"
#include "controls/look/tintedicon.h"
#include "controls/settings/bindings.h"
#include "core/files/fileengine.h"
#include "importers/importers.texts.h"
#include "importers/importersprefs.h"
#include "importers/importmanager.h"
#include "importers/windows/windows.texts.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFileDialog>
#include <QLineEdit>

namespace {
// A format that is added or moved in the list changes what a stored index selects.
const Pref<int> lastFormat{"LastUsedImporterIndexKey", 0}; // the index includes separators
const Pref<bool> showsAllFiles{"ImportSelectAllFiles", false};
const QString positionKey = "importGUI";

class ImportWindow : public QDialog {
public:
    explicit ImportWindow(QWidget *parent);
    ~ImportWindow() override { saveWindowPos(this, positionKey); }

private:
    void fillFormats();
    const ImportFormat &format() const;
    void importerMenuHasChanged();
    void okButtonHit();
    quint32 targetFolder() const;

    QComboBox *const m_formats;
    QAbstractButton *const m_ignoresInvisible;
    QCheckBox *const m_usesFolder;
    QLineEdit *const m_folderName;
};
}

ImportWindow::ImportWindow(QWidget *parent)
    : QDialog(parent)
    , m_formats(new QComboBox)
    , m_ignoresInvisible(bound(new QCheckBox(Text::IgnoreInvisibleImports()), Prefs::importIgnoresInvisibles))
    , m_usesFolder(new QCheckBox(Text::PlaceImportsInFolder()))
    , m_folderName(new QLineEdit)
{
    setWindowTitle(Text::ImportTitle());
    // Must come before the box's signal is connected. Adding the first item makes it the current
    // one, and the slot would then overwrite the stored index before it is read.
    fillFormats();
    auto *formatTitle = new QLabel(Text::ImportFormat());
    formatTitle->setBuddy(m_formats);
    m_folderName->setAccessibleName(Text::NameOfImportFolder());
    m_folderName->setPlaceholderText(Text::NameOfImportFolder());
    m_folderName->setEnabled(false);
    auto *buttons = new QDialogButtonBox;
    buttons->addButton(Text::ChooseImportFiles(), QDialogButtonBox::AcceptRole);
    addDialogButton(buttons, Text::Cancel, QDialogButtonBox::RejectRole);

    QVBoxLayout *column = windowColumn(this);
    column->addLayout(
        dialogHeading(tintedIcon("CatalogFolder"), Text::ImportTitle(), Text::ImportExplained()));
    for (QWidget *part : std::initializer_list<QWidget *>{
             formatTitle, m_formats, m_ignoresInvisible, m_usesFolder, m_folderName})
        column->addWidget(part);
    column->addWidget(buttons);
    column->setSizeConstraint(QLayout::SetFixedSize);

    // The name can be edited only while the box is checked, and gets the focus so that people can
    // type at once.
    connect(m_usesFolder, &QCheckBox::toggled, m_folderName, [this](bool isUsed) {
        m_folderName->setEnabled(isUsed);
        if (isUsed)
            m_folderName->setFocus();
    });
    connect(m_formats, &QComboBox::currentIndexChanged, this, &ImportWindow::importerMenuHasChanged);
    connect(buttons, &QDialogButtonBox::accepted, this, &ImportWindow::okButtonHit);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    // No signal has arrived for the initial format, so its options are set up here.
    importerMenuHasChanged();
    // Otherwise, the window gets its size only when it is shown, and then moves by the height of its title
    // bar.
    adjustSize();
    restoreWindowPos(this, positionKey);
}

void ImportWindow::fillFormats()
{
    for (const std::vector<ImportFormat> &group : importFormats()) {
        // Separators go only between groups, never above the first item. They count as items in
        // the stored index.
        if (m_formats->count() && !group.empty())
            m_formats->insertSeparator(m_formats->count());
        for (const ImportFormat &format : group) {
            // Formats without a name function aren't offered. The item keeps the address of the
            // format, so the lists must stay in place as long as the window exists.
            if (format.name)
                m_formats->addItem(format.name(), QVariant::fromValue<const void *>(&format));
        }
    }
    m_formats->setMaxVisibleItems(m_formats->count());
    // A separator has no data, and neither has an index beyond the end. In both cases, the box
    // keeps its first item.
    if (m_formats->itemData(lastFormat.get()).isValid())
        m_formats->setCurrentIndex(lastFormat.get());
}

const ImportFormat &ImportWindow::format() const
{
    // Needs a current item that is a format, because the pointer is used without a check.
    return *static_cast<const ImportFormat *>(m_formats->currentData().value<const void *>());
}

void ImportWindow::importerMenuHasChanged()
{
    lastFormat.set(m_formats->currentIndex());
    // Disabling the box doesn't change whether it is checked, so the choice returns with the next
    // format that supports it.
    m_ignoresInvisible->setEnabled(format().canIgnoreInvisible);
}

// Returns 0 if the imports shouldn't go into a folder of their own, which includes a name of only
// spaces. May create the folder, so it should be called only when there is something to import.
quint32 ImportWindow::targetFolder() const
{
    constexpr quint32 unknown = ~quint32(0);
    const QString name = m_folderName->text().trimmed();
    if (!m_usesFolder->isChecked() || name.isEmpty())
        return 0;
    // A folder that already has this name is used again, so repeated imports are collected in one
    // place.
    quint32 folder = dbGetCatFolderIDFromName(0, safeFileName(name));
    if (folder == unknown)
        folder = lsCreateNewCatalogFolder(0, name);
    if (folder)
        announce(Notify::OpenInLibrary, dbGetCatFolderToken(folder));
    return folder;
}

// Returns the folder where the dialog for this format should start, or null if it doesn't exist on
// this computer. A leading "~" becomes the home folder.
static QString startOf(const ImportFormat &format)
{
    QString folder = QString::fromUtf8(format.folder);
    if (folder.startsWith('~'))
        folder.replace(0, 1, QDir::homePath());
    return feLeadsToFolder(folder) ? folder : QString();
}

// On some desktops, these patterns are case-sensitive.
static QString patternsOf(const ImportFormat &format)
{
    QStringList patterns;
    // The suffixes "xml" and "csv" give "*.xml *.XML *.csv *.CSV". Mixed case, such as "Xml", is
    // matched only where patterns ignore case.
    for (const QString &suffix : format.suffixes)
        patterns << "*." + suffix << "*." + suffix.toUpper();
    return patterns.join(' ');
}

static QStringList selectImportItems(QWidget *parent, const ImportFormat &format)
{
    QFileDialog panel(parent, Text::ImportTitle());
    if (format.choice == ImportFormat::Choice::Folders) {
        // Folders need no name filters, so this path ends here and leaves the filter preference
        // alone.
        letChooseSeveralFolders(panel);
        return askForFolders(panel, Text::ChooseImports(), startOf(format));
    }
    const QString allFiles = Text::AllForeignFiles();
    QStringList filters(allFiles);
    // The format's own filter comes first, which makes it the default below. Formats without
    // suffixes offer only the filter for all files.
    if (!format.suffixes.isEmpty())
        filters.prepend(Text::ForeignFiles(format.name(), patternsOf(format)));
    panel.setFileMode(format.choice == ImportFormat::Choice::OneFile ? QFileDialog::ExistingFile
                                                                     : QFileDialog::ExistingFiles);
    panel.setNameFilters(filters);
    panel.selectNameFilter(showsAllFiles.get() ? allFiles : filters.first());
    panel.setLabelText(QFileDialog::Accept, Text::ChooseImports());
    // Without a start folder, the dialog keeps its own default.
    if (const QString start = startOf(format); !start.isNull())
        panel.setDirectory(start);
    const bool isChosen = panel.exec() == QDialog::Accepted;
    // With a single filter, people had no choice, and saving it would switch all other formats to
    // showing all files. The choice is kept even if the dialog was cancelled.
    if (filters.size() > 1)
        showsAllFiles.set(panel.selectedNameFilter() == allFiles);
    return isChosen ? panel.selectedFiles() : QStringList();
}

void ImportWindow::okButtonHit()
{
    const QStringList paths = selectImportItems(this, format());
    if (paths.isEmpty()) // return before an empty catalog folder is created
        return;
    const quint32 folder = targetFolder();
    // All paths of one choice share the folder and the format.
    for (const QString &path : paths)
        VXImportManager::singleton().importFile(path, folder, &format());
    accept();
}

void runImportGUI(QWidget *parent)
{
    // Blocks until the window closes. The temporary is destroyed at the end of this statement,
    // which saves its position.
    ImportWindow(parent).exec();
}
