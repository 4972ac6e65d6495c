/*
 * Edits lists of names and suffixes from the settings file of a database, one page for each list.
 * open() reads the file into the pages and keeps a copy of the texts, which hasChanges() later
 * compares with the pages. Saving writes to the folder that the lists were read from. Cancel,
 * Escape and the close button all pass through closeEvent(), which asks about unsaved changes.
 */
#include "app/settings/ignorelisteditor.h"

#include "app/settings/settings.texts.h"
#include "catalog/storage/catalogfolders.h"
#include "cataloging/request/databasesettings.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/settings/settingspane.h"
#include "controls/settings/settingswindow.h"
#include "controls/settings/textlisteditor.h"
#include "core/base/log.h"
#include "core/feedback/alerts.h"
#include "core/text/common.texts.h"

#include <QBoxLayout>
#include <QCloseEvent>
#include <QListWidget>
#include <QPushButton>
#include <QStackedWidget>
#include <algorithm>

// One row for each page. The position of a row is also the index into m_lists and m_textsBefore,
// and the member pointer says which list of DatabaseSettings the page edits, so a further list
// needs only a row here.
static const struct {
    QStringList DatabaseSettings::*list;
    TextID title, note;
    TextID newRow; // text of a new row; if empty, newSuffix is used
    const char *newSuffix = nullptr;
} editedLists[] = {
    {&DatabaseSettings::ignoredFolders, Text::ListOfFolderNames, Text::ListOfFolderNamesNote,
        Text::NewFolderNameRow},
    {&DatabaseSettings::ignoredFolderSuffixes, Text::ListOfFolderSuffixes, Text::ListOfFolderSuffixesNote,
        Text::NewFolderSuffixRow},
    {&DatabaseSettings::ignoredFileSuffixes, Text::ListOfSkippedFiles, Text::ListOfSkippedFilesNote, {},
        ".gif"},
    {&DatabaseSettings::unreadFileSuffixes, Text::ListOfUnreadFiles, Text::ListOfUnreadFilesNote,
        Text::NewFileSuffixRow},
    {&DatabaseSettings::sequenceFileSuffixes, Text::ListOfSequences, Text::ListOfSequencesNote, {}, ".ari"},
    {&DatabaseSettings::quickLookSuffixes, Text::ListOfQuickLookFiles, Text::ListOfQuickLookFilesNote, {},
        ".band"},
    {&DatabaseSettings::textFileSuffixes, Text::ListOfTextFiles, Text::ListOfTextFilesNote, {}, ".text"},
};

IgnoreListEditor::IgnoreListEditor(QWidget *parent)
    : ToolWindow({}, parent)
{
    setWindowTitle(Text::IgnoreListsTitle());
    auto *titles = new QListWidget;
    titles->setAccessibleName(Text::IgnoreListsTitle());
    titles->setFrameShape(QFrame::NoFrame);
    titles->viewport()->setAutoFillBackground(false);
    auto *pages = new QStackedWidget;
    for (const auto &row : editedLists) {
        (new QListWidgetItem(row.title(), titles))->setSizeHint({0, fontMetrics().height() + 12});
        // Added in the same order as the titles, so that the row selected there is the index of
        // its page.
        m_lists.append(new TextListEditor(row.title, row.note, row.newRow ? row.newRow() : row.newSuffix));
        pages->addWidget(m_lists.last());
    }
    titles->setFixedWidth(24 * fontMetrics().horizontalAdvance('0'));
    connect(titles, &QListWidget::currentRowChanged, pages, &QStackedWidget::setCurrentIndex);
    titles->setCurrentRow(0);

    auto *across = new QHBoxLayout;
    across->setSpacing(betweenColumns);
    across->addWidget(titles);
    across->addWidget(pages, 1);
    auto *buttons = new QDialogButtonBox;
    addDialogButton(buttons, Text::Cancel, QDialogButtonBox::RejectRole);
    addDialogButton(buttons, Text::Save, QDialogButtonBox::AcceptRole);
    // Cancel closes the window and so gets the question in closeEvent(). Save only hides it, which
    // sends no close event, and if saving fails the window stays open with its texts.
    connect(buttons, &QDialogButtonBox::rejected, this, &QWidget::close);
    connect(buttons, &QDialogButtonBox::accepted, this, [this] {
        if (saveIgnoreFilesAndFoldersSettings())
            hide();
    });
    QVBoxLayout *column = windowColumn(this);
    column->addWidget(smallPrint(Text::IgnoreListsNote()));
    column->addLayout(across, 1);
    column->addLayout(buttonLine({helpButton(HelpTopic::IgnoreLists)}, {buttons}));
    resize(76 * fontMetrics().horizontalAdvance('0'), 26 * fontMetrics().height());
}

void IgnoreListEditor::open()
{
    // Must be asked before showGUI() makes the window visible. If it was open already, unsaved
    // texts are kept.
    const bool wasOpen = isVisible();
    showGUI();
    if (!wasOpen)
        setupDatabaseSettings();
}

void IgnoreListEditor::setupDatabaseSettings()
{
    // Remembered for saving, and for databaseLoaded() to notice that another database is open.
    m_databaseFolder = CatalogFolders::singleton().databasePath();
    DatabaseSettings settings;
    const Result error = dbSettingsRead(m_databaseFolder, &settings);
    m_wasRead = !error;
    m_textsBefore.clear();
    for (qsizetype index = 0; index < m_lists.size(); ++index) {
        m_textsBefore << settings.*editedLists[index].list;
        m_lists[index]->setTexts(m_textsBefore.last());
    }
    if (error)
        ioErrorNameRef(Text::ToReadLists, error, databaseSettingsFileName);
}

bool IgnoreListEditor::hasChanges() const
{
    // Also true if only the order of the texts differs, or if one list has more of them: ".a"
    // before and ".a", ".b" now counts as a change.
    return !std::ranges::equal(m_lists, m_textsBefore, {}, &TextListEditor::finishedTexts);
}

void IgnoreListEditor::databaseLoaded()
{
    // A hidden window needs nothing, since open() reads the lists anyway. If the same database is
    // loaded again, unsaved texts stay.
    if (isVisible() && m_databaseFolder != CatalogFolders::singleton().databasePath())
        setupDatabaseSettings();
}

bool IgnoreListEditor::saveIgnoreFilesAndFoldersSettings()
{
    // If the file couldn't be read, people never saw its entries here and can't have meant to delete them.
    DatabaseSettings settings;
    Result error = m_wasRead ? Result(Result::Ok) : dbSettingsRead(m_databaseFolder, &settings);
    // After a good read, the pages are added to fresh settings. Otherwise they are added to what
    // the second read finds: ".a" in the file and ".c" typed here gives ".a", ".c". If that read
    // fails too, nothing is written.
    for (qsizetype index = 0; index < m_lists.size(); ++index)
        settings.*editedLists[index].list += m_lists[index]->finishedTexts();
    if (!error)
        error = dbSettingsWrite(m_databaseFolder, settings);
    if (error) {
        TavLog("Writing DatabaseSettings.xml failed, sorry");
        ioErrorNameRef(Text::ToSaveLists, error, databaseSettingsFileName);
        return false;
    }
    // Loads the settings of the database that is open now, while the file was written to the
    // remembered folder.
    dbSettingsLoadSettings(CatalogFolders::singleton().databasePath());
    return true;
}

void IgnoreListEditor::closeEvent(QCloseEvent *event)
{
    // Qt creates close events as accepted, so returning here lets the window close without a
    // question.
    if (!isVisible() || !hasChanges())
        return;
    const int answer =
        runAlert({Text::SaveListsQuestion(), {}, {Text::Save(), Text::DoNotSaveLists(), Text::Cancel()}});
    // With Save, the window closes only if saving worked. The second button drops the changes, and
    // the third keeps the window open.
    if (answer == AlertAnswer::FirstButton)
        event->setAccepted(saveIgnoreFilesAndFoldersSettings());
    else
        event->setAccepted(answer != AlertAnswer::ThirdButton);
}

void IgnoreListEditor::keyPressEvent(QKeyEvent *event)
{
    // Escape takes the same way as the close button, so it can't lose changes without the
    // question.
    if (event->matches(QKeySequence::Cancel))
        close();
    else
        ToolWindow::keyPressEvent(event);
}
