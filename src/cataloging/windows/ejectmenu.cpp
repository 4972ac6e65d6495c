/*
 * Fills a menu with the volumes that can be ejected, anew before each opening, so that it needn't
 * watch for volumes that come and go.
 */
#include "cataloging/windows/ejectmenu.h"

#include "cataloging/windows/volumemenu.h"
#include "cataloging/windows/windows.texts.h"
#include "core/desktop/fileinfo.h"
#include "platform/volumes/volumes.h"

VXEjectMenuController::VXEjectMenuController(QWidget *parent)
    : QMenu(Text::Eject(), parent)
{
    connect(this, &QMenu::aboutToShow, this, &VXEjectMenuController::menuNeedsUpdate);
}

void VXEjectMenuController::menuNeedsUpdate()
{
    clear();
    for (const platform::Volume &volume : platform::mountedVolumes()) {
        if (!canBeEjected(volume))
            continue;
        // A single & would mark a shortcut key, so "R&D" is passed as "R&&D". The path is copied
        // because the volume is gone after the loop.
        addAction(iconOfVolume(volume), QString(volume.name).replace('&', "&&"),
            [path = volume.mountPath] { feEjectVolume(path, true).ignore("it tells people itself"); });
    }
    if (!isEmpty())
        return;
    addAction(Text::NothingToEject())->setEnabled(false);
    addAction(Text::ConnectADrive())->setEnabled(false);
}
