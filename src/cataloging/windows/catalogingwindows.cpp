/*
 * Answers the questions of cataloging with modal dialogs, and offers two more for choosing the
 * disks or folders of new catalogs. The choosers share a folder menu for the target and the title
 * of their confirming button. Both return the chosen paths with the target's ID, which they read
 * while the panel that holds the menu still exists.
 */
#include "cataloging/windows/catalogingwindows.h"

#include "cataloging/windows/catalogingsettings.h"
#include "cataloging/windows/checkdoubles.h"
#include "cataloging/windows/foldermenu.h"
#include "cataloging/windows/pleaseinsert.h"
#include "cataloging/windows/volumemenu.h"
#include "cataloging/windows/windows.texts.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/dialogs/folderdialog.h"
#include "controls/settings/settingspane.h"
#include "core/text/common.texts.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QFileDialog>
#include <QGridLayout>
#include <QLabel>
#include <QPushButton>

QString QuestionsInWindows::insertVolume(quint32 catalog)
{
    // The dialog is a temporary object that is destroyed once its answer has been returned.
    return VXPleaseInsert(catalog, QApplication::activeWindow()).pleaseInsert();
}

DuplicateAnswer QuestionsInWindows::duplicate(const DuplicateQuestion &question)
{
    return VXCheckDoublesController(question, QApplication::activeWindow()).ask();
}

bool QuestionsInWindows::editSettings(catSettingsBlock &request)
{
    return catalogingSettings(request);
}

namespace {
// The menu takes the width that the label leaves, but keeps its height when the window grows.
QWidget *putInto(QSRFolderMenuController *folders)
{
    auto *label = new QLabel(Text::PutInto());
    label->setBuddy(folders);
    folders->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    return sideBySide({label, folders});
}

QString catalogButtonText()
{
    return Text::CatalogButton();
}
}

NewCatalogChoice chooseDisksToCatalog(QWidget *parent)
{
    QDialog panel(parent);
    panel.setWindowTitle(Text::NewCatalogTitle());
    auto *volumes = new CVolumeMenu;
    volumes->setSelectionMode(QAbstractItemView::ExtendedSelection);
    auto *message = new QLabel(Text::ChooseDisksToCatalog());
    message->setBuddy(volumes);
    volumes->setAccessibleName(message->text()); // screen readers don't read a list's buddy label
    auto *target = new QSRFolderMenuController;
    auto *buttons = new QDialogButtonBox;
    QPushButton *catalog = addAcceptAndCancel(buttons, panel, catalogButtonText());
    // Nothing is selected yet. The connection below enables the button as soon as the selection
    // yields a path.
    catalog->setEnabled(false);

    QVBoxLayout *column = windowColumn(&panel);
    // The list needs its type spelled out because the parts are pointers to different widget
    // classes.
    for (QWidget *part : std::initializer_list<QWidget *>{message, volumes, putInto(target), buttons})
        column->addWidget(part);
    panel.resize(480, 380);
    QObject::connect(volumes, &CVolumeMenu::itemSelectionChanged, catalog,
        [=] { catalog->setEnabled(!volumes->selectedPaths().isEmpty()); });
    // click() does nothing on a disabled button, so double-clicking an item without a path doesn't
    // confirm.
    QObject::connect(volumes, &CVolumeMenu::itemDoubleClicked, catalog, &QPushButton::click);
    const bool isConfirmed = panel.exec() == QDialog::Accepted;
    // selectedFolderID() is called after canceling too, so the target is remembered in either
    // case.
    return {isConfirmed ? volumes->selectedPaths() : QStringList(), target->selectedFolderID()};
}

// The desktop's own dialog can't choose several folders, and has no room for our menu.
NewCatalogChoice chooseFoldersToCatalog(QWidget *parent)
{
    QFileDialog panel(parent, Text::ChooseFoldersToCatalog());
    letChooseSeveralFolders(panel);
    auto *target = new QSRFolderMenuController;
    // Rows count from 0, so rowCount() is the first free row: with 4 rows, the menu goes into row
    // 4, across all columns. A layout of another class just gets it at its end.
    if (auto *grid = qobject_cast<QGridLayout *>(panel.layout()))
        grid->addWidget(putInto(target), grid->rowCount(), 0, 1, grid->columnCount());
    else
        panel.layout()->addWidget(putInto(target));
    const QStringList folders = askForFolders(panel, catalogButtonText());
    return {folders, target->selectedFolderID()};
}
