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

static const Pref<QString> lastFolderTitle{"selectedFolderName"};

QSRFolderMenuController::QSRFolderMenuController(QWidget *parent)
    : QComboBox(parent)
    , m_chosenTitle(lastFolderTitle.get())
{
    setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
    updateFolderList(0);
    connect(this, &QComboBox::currentIndexChanged, this,
        [this](int index) { m_chosenTitle = index > 0 ? currentText() : QString(); });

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
    const QSignalBlocker notByPeople(this);
    clear();
    addItem(tintedIcon("CatalogFolder"), Text::Library(), 0u);
    addAllFoldersInFolder(0, 0);
    setEnabled(count() > 1);
    if (count() > 1)
        insertSeparator(1);
    selectFolder(chosen);
    if (currentIndex() > 0)
        m_chosenTitle = currentText();
    for (int index = 2; index < count() && currentIndex() == 0; ++index) {
        if (itemText(index) == m_chosenTitle)
            setCurrentIndex(index);
    }
}

void QSRFolderMenuController::addAllFoldersInFolder(quint32 parent, int level)
{
    std::vector<std::pair<QString, quint32>> folders;
    for (const quint32 id : CatalogFolders::singleton().inFolder(parent))
        folders.emplace_back(CatalogFolders::singleton().find(id).value_or(dbCatFolderRecord()).name, id);
    std::ranges::sort(
        folders, [](const auto &a, const auto &b) { return PMRStringCompare(a.first, b.first, false) < 0; });
    for (const auto &[name, id] : folders) {
        addItem(tintedIcon("CatalogFolder"), QString(2 * level, ' ') + name, id);
        addAllFoldersInFolder(id, level + 1);
    }
}

void QSRFolderMenuController::selectFolder(quint32 folder)
{
    if (const int index = findData(folder); index >= 0)
        setCurrentIndex(index);
}

quint32 QSRFolderMenuController::selectedFolderID() const
{
    const quint32 folder = currentData().toUInt();
    lastFolderTitle.set(folder ? currentText() : QString());
    return folder;
}
