#include "app/sample/landscapes.h"
#include "catalog/database/database.h"
#include "catalog/storage/catalogstorage.h"
#include "cataloging/handover.h"
#include "cataloging/modelservices.h"
#include "core/base/bytes.h"
#include "core/base/runloop.h"
#include "core/feedback/job.h"
#include "core/files/fileengine.h"
#include "core/preferences/textsetup.h"

#include <QCoreApplication>
#include <QDir>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <cmath>
#include <cstdio>

// make_sample SCRATCH CATALOG SOUND: the build runs this to make the sample catalog and the short sound. It
// needs no display. It writes only these two files and the scratch folder, which it removes at the end.

[[noreturn]] static void fail(const char *what)
{
    std::fprintf(stderr, "make_sample: %s\n", what);
    std::_Exit(EXIT_FAILURE);
}

static void save(const QString &path, const QByteArray &content)
{
    if (feSaveFile(path, content) != 0)
        fail(qPrintable("cannot write " + path));
}

// A small bell: a tone and its fifth, fading out. WAV, mono, 16 bits.
static QByteArray shortBeep()
{
    constexpr quint32 rate = 44'100, frames = rate * 3 / 10, bytesPerFrame = 2, size = frames * bytesPerFrame;
    constexpr quint16 pcm = 1, channels = 1;
    ByteWriter samples;
    for (quint32 frame = 0; frame < frames; ++frame) {
        const double time = double(frame) / rate, turn = 2 * M_PI * 880 * time;
        const double loudness = 9000 * std::min(time / 0.004, 1.0) * std::exp(-time * 22);
        samples.u16(quint16(qint16(loudness * (std::sin(turn) + 0.4 * std::sin(turn * 1.5)))));
    }
    ByteWriter format;
    format.u32(16).u16(pcm).u16(channels).u32(rate).u32(rate * bytesPerFrame).u16(bytesPerFrame).u16(16);
    const QByteArray chunks =
        "WAVEfmt " + format.result() + "data" + ByteWriter().u32(size).result() + samples.result();
    return "RIFF" + ByteWriter().u32(quint32(chunks.size())).result() + chunks;
}

// Hides the settings and volumes of the computer that runs the build. The only volume is a made-up memory
// card.
static void keepToScratch(const QString &scratch, const QString &card)
{
    if (!QDir(scratch).removeRecursively() || !QDir().mkpath(card) || !QDir().mkpath(scratch + "/database"))
        fail("cannot make the scratch folder");
    QFile::setPermissions(scratch, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    for (const char *name :
        {"HOME", "TMPDIR", "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME", "XDG_RUNTIME_DIR"})
        qputenv(name, QFile::encodeName(scratch));
    for (const char *name : {"DBUS_SESSION_BUS_ADDRESS", "DBUS_SYSTEM_BUS_ADDRESS"})
        qputenv(name, "disabled:");
    qunsetenv("TAVROLIND_HELPER");
    const QJsonObject volume = {{"mountPath", card}, {"name", "Sample Catalog"}, {"fileSystem", "fat32"},
        {"totalBytes", 8'000'000}, {"freeBytes", 7'000'000}, {"birth", 1'700'000'000},
        {"modified", 1'700'000'000}, {"readOnly", true}};
    save(scratch + "/volumes.json", QJsonDocument(QJsonArray{volume}).toJson());
    qputenv("TAVROLIND_VOLUMES", QFile::encodeName(scratch + "/volumes.json"));
}

// Catalogs the card as usual, but gives the volume no identity and leaves out the computer's name.
static CatalogRef catalogOf(const QString &card)
{
    catSettingsBlock request;
    request.sourcePath = card;
    setupCatalogingPrefs(request);
    request.photoThumbSize = 512;
    if (platform::fileId(fileSystemPath(card), &request.sourceFile, true) != 0
        || feGetVolumeInfo(request.volumePath, &request.volumeInfo) != 0)
        fail("cannot see the card");
    UnseenProgress progress;
    ScanResult scan;
    if (runJob(progress, [&](Progress &) { return (scan = scanSource(request, progress)).result; }) != 0)
        fail("cannot catalog the pictures");
    scan.catalog.fields.remove(CatalogField::MoreText);
    quint32 id = 0;
    if (catalogAddNewCatalog(scan, progress, request.people, &id) != 0)
        fail("cannot save the catalog");
    return CatalogList::singleton().find(id);
}

static int countThumbnails(const CatalogRef &catalog)
{
    ItemData data;
    if (catalog->load(&data) != 0)
        return 0;
    int count = 0;
    for (quint64 index = 0; index < data.count(); ++index) {
        QByteArray thumbnail;
        dbGetBlock(catalog->id(), data.recordAt(index)->id, BlockType::Thumbnail, &thumbnail);
        count += !thumbnail.isEmpty();
    }
    return count;
}

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    const QStringList arguments = QCoreApplication::arguments();
    if (arguments.size() != 4 || !QDir().mkpath(arguments[1]))
        fail("usage: make_sample SCRATCH CATALOG SOUND");
    const QString scratch = QDir(arguments[1]).canonicalPath(), card = scratch + "/card";
    keepToScratch(scratch, card);
    const int pictures = writeLandscapes(card);

    feInitialize();
    pmrStringInitString();
    VXCoreDatabase database;
    const ModelServices services;
    if (pictures == 0 || database.initWithPath(scratch + "/database", true) != 0)
        fail("cannot write into the scratch folder");
    while (!database.doneLoading())
        RunLoop::runFor(0.01);
    const CatalogRef catalog = catalogOf(card);
    QByteArray content;
    if (countThumbnails(catalog) != pictures || feLoadFile(catalog->path(), &content) != 0)
        fail("the catalog lacks thumbnails");

    save(arguments[2], content);
    save(arguments[3], shortBeep());
    QDir(scratch).removeRecursively();
    std::_Exit(EXIT_SUCCESS); // as the main program does, without joining the model's threads
}
