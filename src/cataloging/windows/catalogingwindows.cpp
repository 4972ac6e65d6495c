#include "cataloging/windows/catalogingwindows.h"

#include "catalog/storage/catalogfolders.h"
#include "cataloging/windows/checkdoubles.h"
#include "cataloging/windows/pleaseinsert.h"
#include "cataloging/windows/volumelist.h"
#include "cataloging/windows/windows.texts.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/dialogs/folderdialog.h"
#include "controls/look/tintedicon.h"
#include "core/preferences/pref.h"
#include "core/text/common.texts.h"
#include "core/text/strings.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QComboBox>
#include <QFileDialog>
#include <QGridLayout>
#include <QLabel>
#include <QPushButton>

QString QuestionsInWindows::insertVolume(quint32 catalog)
{
    return VXPleaseInsert(catalog, QApplication::activeWindow()).pleaseInsert();
}

DuplicateAnswer QuestionsInWindows::duplicate(const DuplicateQuestion &question)
{
    return VXCheckDoublesController(question, QApplication::activeWindow()).ask();
}

namespace {
// Into which folder of the database new catalogues go. It begins with the one that was chosen last.
class TargetFolderRow : public QWidget {
public:
    TargetFolderRow()
    {
        m_folders->addItem(tintedIcon("CatalogFolder"), Text::Library(), 0);
        addFoldersIn(0, 1);
        const QString last = lastChoice.get();
        m_folders->setCurrentIndex(qMax(0, m_folders->findData(last, NameRole)));
        m_folders->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
        auto *label = new QLabel(Text::PutInto());
        label->setBuddy(m_folders);
        auto *row = new QHBoxLayout(this);
        row->setContentsMargins({});
        row->addWidget(label);
        row->addWidget(m_folders, 1);
    }

    quint32 takeChoice() const
    {
        lastChoice.set(m_folders->currentData(NameRole).toString());
        return m_folders->currentData().toUInt();
    }

private:
    static inline const Pref<QString> lastChoice{"selectedFolderName"};
    enum { NameRole = Qt::UserRole + 1 };

    void addFoldersIn(quint32 parent, int level)
    {
        std::vector<std::pair<QString, quint32>> folders;
        for (const quint32 id : CatalogFolders::singleton().inFolder(parent))
            folders.emplace_back(CatalogFolders::singleton().find(id).value_or(dbCatFolderRecord()).name, id);
        std::sort(folders.begin(), folders.end(),
            [](const auto &a, const auto &b) { return PMRStringCompare(a.first, b.first, false) < 0; });
        for (const auto &[name, id] : folders) {
            m_folders->addItem(tintedIcon("CatalogFolder"), QString(4 * (level - 1), ' ') + name, id);
            m_folders->setItemData(m_folders->count() - 1, name, NameRole);
            addFoldersIn(id, level + 1);
        }
    }

    QComboBox *const m_folders = new QComboBox;
};

QString catalogButtonText()
{
    return Text::CatalogButton();
}
}

NewCatalogChoice chooseDisksToCatalog(QWidget *parent)
{
    QDialog panel(parent);
    panel.setWindowTitle(Text::NewCatalog());
    auto *volumes = new VolumeList;
    volumes->setSelectionMode(QAbstractItemView::ExtendedSelection);
    auto *message = new QLabel(Text::ChooseDisksToCatalog());
    message->setBuddy(volumes);
    auto *target = new TargetFolderRow;
    auto *buttons = new QDialogButtonBox;
    addDialogButton(buttons, Text::Cancel, QDialogButtonBox::RejectRole);
    QPushButton *catalog = buttons->addButton(catalogButtonText(), QDialogButtonBox::AcceptRole);
    catalog->setEnabled(false);

    auto *column = new QVBoxLayout(&panel);
    column->setContentsMargins(20, 18, 20, 16);
    column->setSpacing(10);
    for (QWidget *part : std::initializer_list<QWidget *>{message, volumes, target, buttons})
        column->addWidget(part);
    catalog->setDefault(true);
    panel.resize(480, 380);
    QObject::connect(volumes, &VolumeList::itemSelectionChanged, catalog,
        [=] { catalog->setEnabled(!volumes->selectedPaths().isEmpty()); });
    QObject::connect(volumes, &VolumeList::itemDoubleClicked, catalog, &QPushButton::click);
    QObject::connect(buttons, &QDialogButtonBox::accepted, &panel, &QDialog::accept);
    QObject::connect(buttons, &QDialogButtonBox::rejected, &panel, &QDialog::reject);
    if (panel.exec() != QDialog::Accepted)
        return {};
    return {volumes->selectedPaths(), target->takeChoice()};
}

// The desktop's own panel takes neither several folders nor a row of ours.
NewCatalogChoice chooseFoldersToCatalog(QWidget *parent)
{
    QFileDialog panel(parent, Text::ChooseFoldersToCatalog());
    panel.setOptions(QFileDialog::DontUseNativeDialog | QFileDialog::ReadOnly);
    panel.setFileMode(QFileDialog::Directory);
    for (const char *name : {"listView", "treeView"}) {
        if (auto *view = panel.findChild<QAbstractItemView *>(name))
            view->setSelectionMode(QAbstractItemView::ExtendedSelection);
    }
    auto *target = new TargetFolderRow;
    if (auto *grid = qobject_cast<QGridLayout *>(panel.layout()))
        grid->addWidget(target, grid->rowCount(), 0, 1, grid->columnCount());
    else
        panel.layout()->addWidget(target);
    const QStringList folders = askForFolders(panel, catalogButtonText());
    if (folders.isEmpty())
        return {};
    return {folders, target->takeChoice()};
}
