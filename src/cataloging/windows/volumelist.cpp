/*
 * Shows the browsable mounted volumes and rebuilds all rows whenever volumes come or go. Each row
 * carries its mount path and whether it can be ejected as item data, which the queries about the
 * selection read back. The mount path also identifies a row across a rebuild.
 */
#include "cataloging/windows/volumelist.h"

#include "controls/look/tintedicon.h"
#include "core/text/textformats.h"
#include "platform/volumes.h"

enum { PathRole = Qt::UserRole, EjectableRole };

VolumeList::VolumeList(QWidget *parent)
    : QListWidget(parent)
{
    setIconSize({32, 32});
    setSpacing(1);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setTextElideMode(Qt::ElideMiddle);
    refill();
    platform::watchVolumes(this, [this](const QStringList &, const QStringList &) { refill(); });
}

// A list would make its first row the current one, which looks selected without being so.
void VolumeList::focusInEvent(QFocusEvent *event)
{
    QAbstractScrollArea::focusInEvent(event);
}

void VolumeList::refill()
{
    // Must be read before clear(), which deletes the rows and their selection with them.
    const QStringList selected = selectedPaths();
    clear();
    for (const platform::Volume &volume : platform::mountedVolumes()) {
        if (!volume.browsable)
            continue;
        const char *icon = volume.network ? "DiskIconServer"
            : volume.optical              ? "DiskIconCD"
                                          : "DiskIconHardDisk";
        const QString facts = PMRStringMakeSizeString(volume.totalBytes) + " · " + volume.mountPath;
        auto *row = new QListWidgetItem(tintedIcon(icon), volume.name + '\n' + facts, this);
        row->setData(PathRole, volume.mountPath);
        row->setData(EjectableRole, volume.ejectable);
        // Works only because the constructor has already put the row into the list. A volume that
        // is gone simply drops out of the selection.
        row->setSelected(selected.contains(volume.mountPath));
    }
}

QStringList VolumeList::selectedPaths() const
{
    QStringList paths;
    // Goes through the rows itself to keep their order, which selectedItems() doesn't promise.
    for (int row = 0; row < count(); ++row) {
        if (item(row)->isSelected())
            paths.append(item(row)->data(PathRole).toString());
    }
    return paths;
}

bool VolumeList::canEjectSelection() const
{
    const QList<QListWidgetItem *> rows = selectedItems();
    return rows.size() == 1 && rows.first()->data(EjectableRole).toBool();
}
