// Exports 200 photos as a KMZ file, compared with a program that only makes their previews, with one process
// per core.
#include "../cataloging/runs.h"
#include "../manyphotos.h"

#include "catalog/items/vextalitem.h"
#include "cataloging/modelservices.h"
#include "export/kmz/kmzexport.h"

#include <cstdio>

int main(int argc, char **argv)
{
    // The services are declared after the database and therefore destroyed before it.
    const BenchDatabase bench(argc, argv);
    const ModelServices services;
    const QString folder = QFileInfo(manyPhotos().first()).path();
    // Writes the same position, 52° north and 13° east, into all photos. This has to come before
    // the cataloging below, so that the catalog can take the position from the files.
    platform::runChild("exiftool",
        {"-q", "-overwrite_original", "-GPSLatitude=52", "-GPSLatitudeRef=N", "-GPSLongitude=13",
            "-GPSLongitudeRef=E", folder},
        600'000);
    catSettingsBlock request = requestFor(folder);
    const quint32 catalog = waitForCatalog(caPBCatalog(request), photoCount);
    const ItemList photos = VextalItem::itemWithCatalog(catalog)->subNodes();
    const QTemporaryDir target;
    const KmzExport settings{.path = target.filePath("photos.kmz")};
    // Uses the preview size of the export settings, so both sides scale to the same size.
    // vipsthumbnail replaces %s with the name of each photo.
    const double previews = bestOf([&] {
        if (!runVipsthumbnail(
                {"--size", QString::number(settings.previewSize), "-o", target.path() + "/%s.jpg"}))
            qFatal("vipsthumbnail is not installed");
    });
    const double kmz = bestOf([&] {
        if (!gpsExportToKMZ(photos, settings))
            qFatal("the photos were not exported");
    });
    // Shifting by 10 divides the size by 1024: a file of 2,048,000 bytes is shown as 2000 KB.
    std::printf("vipsthumbnail %6.2f s\nKMZ           %6.2f s  %.2f of it (target 1), %lld KB\n", previews,
        kmz, kmz / previews, QFileInfo(settings.path).size() >> 10);
}
