#include "cataloging/update/scansource.h"

#include "cataloging/request/catalogingprefs.h"
#include "core/files/fileengine.h"
#include "platform/volumes.h"

#include <QFileInfo>
#include <algorithm>
#include <thread>

ScanSource::ScanSource(const catSettingsBlock &request)
    : settings(request)
    , database(databaseSettings())
    , walker(Prefs::walkAsTree.get() ? Walker::Tree : Walker::List)
    , opensCdrImages(Prefs::cdrDiskImages.get())
    , path(fileSystemPath(QFileInfo(request.sourcePath).canonicalFilePath()))
    , root(request.sourceFile)
{
}

bool ScanSource::isStillThere() const
{
    platform::FileId now;
    return platform::currentFileId(path, &now) == 0 && now.sameFile(root) && now.mount == root.mount;
}

unsigned ScanSource::threads() const
{
    const std::optional<platform::Volume> volume = platform::volumeOf(settings.volumePath);
    return volume && volume->optical ? 1 : std::clamp(std::thread::hardware_concurrency(), 4u, 8u);
}

bool ScanSource::opensFoldersAt(quint32 level) const
{
    return settings.depth == 0 || (walker == Walker::Tree ? level <= settings.depth : level < settings.depth);
}

bool ScanSource::opensArchivesAt(quint32 level) const
{
    const bool wantsAny = settings.diskImages || settings.zipArchives || settings.stuffItArchives
        || settings.rarArchives || settings.tarArchives;
    return wantsAny && (settings.depth == 0 || level < settings.depth);
}
