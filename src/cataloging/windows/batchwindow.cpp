/*
 * Catalogs volumes one after the other as they are mounted while the window is visible. Reports of
 * mounted and unmounted volumes reach checkForVolumes(), which keeps the queue m_waiting.
 * catalogWaitingVolumes() takes one path from it in each round of the event loop and calls itself
 * until the queue is empty. It also stops while the database isn't loaded; databaseLoaded() then
 * sets it going again.
 */
#include "cataloging/windows/batchwindow.h"

#include "catalog/database/database.h"
#include "catalog/records/fields.texts.h"
#include "cataloging/cataloging.h"
#include "cataloging/volumes/reconnecting.h"
#include "cataloging/windows/foldermenu.h"
#include "cataloging/windows/volumemenu.h"
#include "cataloging/windows/windows.texts.h"
#include "controls/commands/popupmenus.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/look/tintedicon.h"
#include "controls/settings/settingspane.h"
#include "controls/settings/settingswindow.h"
#include "core/base/runloop.h"
#include "core/text/common.texts.h"
#include "platform/volumes/volumes.h"

#include <QBoxLayout>
#include <QLineEdit>
#include <QPushButton>

static const Pref<bool> batchEjectAfterwards{"batchEjectAfterwards", true};

CBatchCatalogController::CBatchCatalogController()
    : ToolWindow(keys)
    , m_folder(new QSRFolderMenuController)
    , m_label(new QComboBox)
    , m_comment(new QLineEdit)
    , m_location(new QLineEdit)
{
    setWindowTitle(Text::BatchCataloging());
    auto *volumes = new CVolumeMenu(CVolumeMenu::Mode::OnlyEjectables);
    volumes->setAccessibleName(Text::CanBeEjected());
    volumes->setFixedHeight(8 * fontMetrics().height());
    volumes->setFrameShape(QFrame::NoFrame);
    volumes->viewport()->setAutoFillBackground(false);
    QPushButton *eject = plainButton(Text::Eject(), [volumes] { volumes->doEject(); });
    eject->setIcon(tintedIcon("MenuEject"));
    const auto validate = [=] { eject->setEnabled(volumes->canEjectSelection()); };
    // The signal comes only when the selection changes, so the first state has to be set by hand.
    validate();
    connect(volumes, &CVolumeMenu::itemSelectionChanged, eject, validate);

    QVBoxLayout *column = windowColumn(this);
    column->setSizeConstraint(QLayout::SetFixedSize);
    column->addStrut(56 * fontMetrics().horizontalAdvance('0'));
    column->addLayout(
        dialogHeading(tintedIcon("DiskIconHardDisk"), Text::ReadyForVolumes(), Text::BatchExplanation()));
    column->addWidget(choices());
    column->addWidget(settingsPane({{{Text::CanBeEjected, {{volumes}}}}}));
    column->addLayout(buttonLine({eject}, {plainButton(Text::BatchDone(), [this] { close(); })}));
    platform::watchVolumes(this, std::bind_front(&CBatchCatalogController::checkForVolumes, this));
}

QWidget *CBatchCatalogController::choices()
{
    setupLabelMenuForButton(m_label);
    for (QWidget *control : std::initializer_list<QWidget *>{m_folder, m_label, m_comment, m_location})
        control->setFixedWidth(38 * fontMetrics().horizontalAdvance('0'));
    return settingsPane({{{Text::NewCatalogs,
        {
            SettingRow::titled(Text::CatalogFolderToFill(), m_folder),
            SettingRow::titled(Text::Label(), m_label),
            SettingRow::titled(Text::Comment(), m_comment),
            SettingRow::titled(Text::Location(), m_location),
            SettingRow::checkBox(Text::EjectEachVolume, batchEjectAfterwards),
        }}}});
}

// Unmounted paths go first. If a path is in both lists because the disc was changed, its old entry
// is removed and the new one is added, so it waits once. Paths are removed even while the window
// is hidden, but added only while it is visible.
void CBatchCatalogController::checkForVolumes(const QStringList &mounted, const QStringList &unmounted)
{
    for (const QString &path : unmounted)
        m_waiting.removeAll(path);
    for (const QString &path : mounted) {
        if (isVisible() && catalogingIsSuitableVolume(path) && !wasJustMountedForACatalog(path))
            m_waiting.append(path);
    }
    catalogWaitingVolumes();
}

// Returns at once; the work starts from the event loop and not inside the report of a mounted
// volume. The path leaves the queue before it is cataloged, so a call that comes meanwhile can't
// take it again. The options are read for each volume, so changes in the window apply to those
// still waiting.
void CBatchCatalogController::catalogWaitingVolumes()
{
    RunLoop::after(0, this, [this] {
        if (m_waiting.isEmpty() || !VXCoreDatabase::instance()->doneLoading())
            return;
        // After a volume has disappeared, its mount point can remain as an empty folder on another volume.
        const QString path = m_waiting.takeFirst();
        // If "/media/disc" is only a leftover folder, the volume found for it is mounted at "/",
        // the paths differ and it is skipped.
        if (const auto volume = platform::volumeOf(path); volume && volume->mountPath == path) {
            doCatalog(path, m_folder->selectedFolderID(), batchEjectAfterwards.get(),
                quint16(getLabelValueFromMenu(m_label)), m_comment->text(), m_location->text())
                .ignore("it tells people itself");
        }
        // Goes on whether the volume was cataloged, failed or was skipped, so one bad volume
        // doesn't hold up the rest.
        catalogWaitingVolumes();
    });
}

void CBatchCatalogController::databaseLoaded()
{
    catalogWaitingVolumes();
}

void CBatchCatalogController::closeEvent(QCloseEvent *)
{
    // Drops only what is still waiting.
    m_waiting.clear();
    // Called so that the menu remembers the folder; the result isn't needed.
    m_folder->selectedFolderID();
}

void CBatchCatalogController::appWillTerminate()
{
    // A window that is still open hasn't had its closeEvent(), so the folder is remembered here.
    if (isVisible())
        m_folder->selectedFolderID();
}
