/*
 * Lists the database folders as an indented tree in a combo box and keeps the choice when the list
 * is rebuilt. A folder is known by its ID while the database stays loaded, and otherwise by the
 * path of names above it or just its title. updateFolderList() tries these in this order. Changes
 * to folders start a timer that rebuilds the list, and selectedFolderID() stores path and title
 * for the next menu.
 */
#include "cataloging/windows/foldermenu.h"

#include "catalog/storage/catalogfolders.h"
#include "catalog/storage/token.h"
#include "cataloging/windows/windows.texts.h"
#include "controls/look/tintedicon.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/preferences/pref.h"
#include "core/text/strings.h"

#include <QTimer>

// Older versions only know the title.
static const Pref<QString> lastFolderTitle{"selectedFolderName"}, lastFolderPath{"selectedFolderPath"};

static constexpr int pathRole = Qt::UserRole + 1; // the names of the folder and those above it, one per line

// Each level above the folder adds two spaces: "Work\nPhotos" becomes "  Photos". An empty path
// gives an empty title.
static QString titleOf(const QString &path)
{
    return QString(2 * path.count('\n'), ' ') + path.section('\n', -1);
}

QSRFolderMenuController::QSRFolderMenuController(QWidget *parent)
    : QComboBox(parent)
    , m_chosenTitle(lastFolderTitle.get())
{
    // Path and title are stored together, so a path that doesn't fit the title belongs to an
    // earlier choice and is ignored.
    if (const QString path = lastFolderPath.get(); titleOf(path) == m_chosenTitle)
        m_chosenPath = path;
    setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
    updateFolderList(0);
    connect(this, &QComboBox::currentIndexChanged, this, &QSRFolderMenuController::noteChoice);

    auto *soon = new QTimer(this); // once for many changes, and after a deleted folder is gone
    soon->setSingleShot(true);
    soon->callOnTimeout(this, [this] { updateFolderList(currentData().toUInt()); });
    Notifications &center = Notifications::center();
    center.observe({Notify::DatabaseCleared, Notify::DatabaseLoaded}, this, [this] { updateFolderList(0); });
    for (const auto &name :
        {Notify::ItemRenamed, Notify::ItemDeleted, Notify::ItemMoved, Notify::ItemAdded}) {
        center.observe(name, this, [soon](const pmrToken &item) {
            if (item.theClass == ItemClass::CatalogFolder)
                soon->start();
        });
    }
}

void QSRFolderMenuController::updateFolderList(quint32 chosen)
{
    // Clearing and filling change the current index. Without the blocker, noteChoice() would
    // overwrite the remembered choice before it can be selected again.
    const QSignalBlocker notByPeople(this);
    clear();
    addItem(tintedIcon("CatalogFolder"), Text::Library(), 0u);
    addAllFoldersInFolder(0, {});
    setEnabled(count() > 1);
    // Row 0 is the database and row 1 the separator, so folders start at row 2, as the loop below
    // expects.
    if (count() > 1)
        insertSeparator(1);
    selectFolder(chosen);
    // The folder was found by its ID, but may have been renamed or moved, so its path is noted
    // again. Otherwise the remembered path is tried.
    if (currentIndex() > 0)
        noteChoice();
    else if (const int index = findData(m_chosenPath, pathRole); index > 0)
        setCurrentIndex(index);
    // As a last resort the first folder with the same title wins. The title includes the
    // indentation, so only folders at the same depth match.
    for (int index = 2; index < count() && currentIndex() == 0; ++index) {
        if (itemText(index) == m_chosenTitle)
            setCurrentIndex(index);
    }
}

void QSRFolderMenuController::noteChoice()
{
    m_chosenPath = currentData(pathRole).toString();
    m_chosenTitle = titleOf(m_chosenPath);
}

void QSRFolderMenuController::addAllFoldersInFolder(quint32 parent, const QString &path)
{
    std::vector<std::pair<QString, quint32>> folders;
    for (const quint32 id : CatalogFolders::singleton().inFolder(parent))
        folders.emplace_back(CatalogFolders::singleton().find(id).value_or(dbCatFolderRecord()).name, id);
    std::ranges::sort(
        folders, [](const auto &a, const auto &b) { return PMRStringCompare(a.first, b.first, false) < 0; });
    // Adding the subfolders right after their folder puts them below it, while sorting affects
    // only folders with the same parent.
    for (const auto &[name, id] : folders) {
        const QString pathOfFolder = path.isEmpty() ? name : path + '\n' + name;
        addItem(tintedIcon("CatalogFolder"), titleOf(pathOfFolder), id);
        setItemData(count() - 1, pathOfFolder, pathRole);
        addAllFoldersInFolder(id, pathOfFolder);
    }
}

void QSRFolderMenuController::selectFolder(quint32 folder)
{
    if (const int index = findData(folder); index >= 0)
        setCurrentIndex(index);
}

quint32 QSRFolderMenuController::selectedFolderID() const
{
    // The database itself has no path, so choosing it stores an empty path and title.
    const QString path = currentData(pathRole).toString();
    lastFolderPath.set(path);
    lastFolderTitle.set(titleOf(path));
    return currentData().toUInt();
}
