/*
 * Handles what the readers of these databases have in common: loading the file, passing its bytes
 * to the given reader, and completing the disks that it adds to the volumes.
 */
#include "importers/binary/binary.h"

#include "core/feedback/resulttext.h"
#include "core/files/fileengine.h"
#include "importers/binary/macrecord.h"

#include <QFileInfo>

ImportOutcome readDatabase(
    ReadDatabase read, const ImportRequest &request, ListedVolumes &volumes, Progress &progress)
{
    QByteArray bytes;
    if (const int error = feLoadFile(request.path, &bytes))
        return {ImportOutcome::Trouble, resultText(error)};
    const ImportOutcome outcome = read(bytes, request, volumes, progress);
    constexpr quint32 macOSStandard = 0; // the usual format of disks at that time
    // Done after reading, because the disks don't exist before, and whatever the outcome, so that
    // disks from a partly read file get it too.
    for (const auto &disk : volumes.all())
        disk->block().mFSType = macOSStandard;
    return outcome;
}

ListedCatalog &addOnlyDisk(
    const ImportRequest &request, ListedVolumes &volumes, QByteArrayView volumeName, const QString &comment)
{
    ListedCatalog &disk = volumes.add();
    disk.setText(CatalogField::Name, QFileInfo(request.path).fileName());
    disk.setText(CatalogField::VolumeName, macText(volumeName));
    disk.setText(CatalogField::Comment, comment);
    return disk;
}
