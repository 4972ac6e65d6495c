/*
 * Lists mounted volumes, and in the mode OnlyEjectables also disc drives without a disc, and
 * ejects the selected one. setupVolumeList() rebuilds all rows when volumes change, after a tray
 * was opened, and in OnlyEjectables when the window becomes active. The item data tell the two
 * kinds of rows apart: a volume stores its mount path, a drive its device and IsDriveRole.
 * doEject() chooses its way by that mark.
 */
#include "cataloging/windows/volumemenu.h"

#include "cataloging/windows/windows.texts.h"
#include "controls/look/colorview.h"
#include "controls/look/tintedicon.h"
#include "core/base/runloop.h"
#include "core/desktop/fileinfo.h"
#include "core/feedback/alerts.h"
#include "core/text/textformats.h"
#include "platform/mounts/opticaldrives.h"
#include "platform/volumes/volumes.h"

#include <QEvent>
#include <QPainter>
#include <QPointer>
#include <QThreadPool>

enum { PathRole = Qt::UserRole, EjectableRole, IsDriveRole };

bool canBeEjected(const platform::Volume &volume)
{
    // An internal disk that isn't removable still counts if it has a remountUrl. Without one, and
    // if it isn't ejectable either, the result is false.
    return volume.browsable
        && (volume.ejectable || volume.removable || !volume.internal || !volume.remountUrl.isEmpty());
}

QIcon iconOfVolume(const platform::Volume &volume)
{
    return tintedIcon(volume.network ? "DiskIconServer" : volume.optical ? "DiskIconCD" : "DiskIconHardDisk");
}

CVolumeMenu::CVolumeMenu(Mode mode, QWidget *parent)
    : QListWidget(parent)
    , m_mode(mode)
{
    setIconSize({32, 32});
    setSpacing(1);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setTextElideMode(Qt::ElideMiddle);
    setupVolumeList();
    platform::watchVolumes(this, [this](const QStringList &, const QStringList &) { setupVolumeList(); });
}

void CVolumeMenu::setupVolumeList()
{
    // Reads the item data directly instead of calling selectedPaths(), which would leave out a
    // selected drive.
    QStringList selected;
    for (const QListWidgetItem *row : selectedItems())
        selected.append(row->data(PathRole).toString());
    clear();
    const bool onlyEjectables = m_mode == Mode::OnlyEjectables;
    // Must come before the volumes, because addDiskBurners() takes an empty list to mean that
    // there are no empty drives.
    if (onlyEjectables)
        addDiskBurners();
    for (const platform::Volume &volume : platform::mountedVolumes()) {
        if (onlyEjectables ? !canBeEjected(volume) : !volume.browsable)
            continue;
        const QString size =
            volume.sizeUnknown ? QString() : PMRStringMakeSizeString(volume.totalBytes) + " · ";
        auto *row =
            new QListWidgetItem(iconOfVolume(volume), volume.name + '\n' + size + volume.mountPath, this);
        row->setData(PathRole, volume.mountPath);
        row->setData(EjectableRole, canBeEjected(volume));
    }
    for (int row = 0; row < count(); ++row)
        item(row)->setSelected(selected.contains(item(row)->data(PathRole).toString()));
    // Keeps a row selected when the previous one is gone. Row 0 is never the separator, which is
    // added only below at least one drive; in an empty list this does nothing.
    if (onlyEjectables && selectedItems().isEmpty())
        setCurrentRow(0);
}

void CVolumeMenu::addDiskBurners()
{
    for (const auto &[device, model] : platform::emptyOpticalDrives()) {
        auto *row = new QListWidgetItem(tintedIcon("DiskIconCD"), model + '\n' + Text::NoDiscInDrive(), this);
        row->setData(PathRole, device);
        row->setData(EjectableRole, true);
        row->setData(IsDriveRole, true);
    }
    if (count() == 0)
        return;
    auto *separator = new QListWidgetItem(this);
    // Without flags, the line can't be selected or become an ejectable choice.
    separator->setFlags(Qt::NoItemFlags);
    separator->setSizeHint({0, 1});
    setItemWidget(separator, KVColorView::horizontalLine());
}

QStringList CVolumeMenu::selectedPaths() const
{
    QStringList paths;
    for (int row = 0; row < count(); ++row) {
        // The path of a drive is a device and not a mount path, so callers must not get it.
        if (item(row)->isSelected() && !item(row)->data(IsDriveRole).toBool())
            paths.append(item(row)->data(PathRole).toString());
    }
    return paths;
}

bool CVolumeMenu::canEjectSelection() const
{
    const QList<QListWidgetItem *> rows = selectedItems();
    return rows.size() == 1 && rows.first()->data(EjectableRole).toBool();
}

void CVolumeMenu::doEject()
{
    if (!canEjectSelection())
        return;
    const QListWidgetItem *row = selectedItems().first();
    // A copy, since the next rebuild deletes the row while the thread may still be running.
    const QString path = row->data(PathRole).toString();
    if (!row->data(IsDriveRole).toBool())
        return feEjectVolume(path, true).ignore("it tells people itself");
    // Opening a tray can take a while, so it happens off the main thread. The list may be deleted
    // meanwhile; the pointer is therefore tested only back on the main thread, and an error is
    // reported either way.
    QThreadPool::globalInstance()->start([path, menu = QPointer(this)] {
        const int error = platform::openTray(path);
        const auto tell = [=] {
            if (menu)
                menu->setupVolumeList();
            if (error)
                ioErrorNameRef(Text::ToOpenDrive, error, path);
        };
        RunLoop::onMain(tell, false);
    });
}

// The system doesn't report when an empty tray closes, so the list is updated when the window becomes active.
void CVolumeMenu::changeEvent(QEvent *event)
{
    // The other mode shows no empty drives and has nothing to catch up on.
    if (event->type() == QEvent::ActivationChange && isActiveWindow() && m_mode == Mode::OnlyEjectables)
        setupVolumeList();
    QListWidget::changeEvent(event);
}

// On focus, a list makes its first row the current one, which looks selected but isn't.
void CVolumeMenu::focusInEvent(QFocusEvent *event)
{
    QAbstractScrollArea::focusInEvent(event);
}

void CVolumeMenu::paintEvent(QPaintEvent *event)
{
    QListWidget::paintEvent(event);
    // The hint is painted over the empty list and needs no row, so count() stays 0 and nothing can
    // be selected.
    if (count() > 0)
        return;
    QPainter painter(viewport());
    painter.setPen(palette().color(QPalette::PlaceholderText));
    painter.drawText(viewport()->rect(), Qt::AlignCenter, Text::ConnectADrive());
}
