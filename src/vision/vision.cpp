/*
 * Loads the vision library when vision() is first called and keeps its engine until the process
 * ends. If that fails, a NoVision takes its place, so callers always get an engine and need no
 * check for null.
 */
#include "vision/vision.h"

#include "core/base/log.h"
#include "core/files/bundledfile.h"

#include <QFile>
#include <QLibrary>
#include <dlfcn.h>

class NoVision : public VisionEngine {
    bool can(Skill) override { return false; }
    std::optional<QList<QRect>> faces(const QImage &) override { return {}; }
    std::optional<QList<PictureLabel>> labels(const QImage &) override { return {}; }
    std::optional<QStringList> text(const QImage &, float) override { return {}; }
    std::optional<QList<float>> features(const QImage &) override { return {}; }
    void freeMemory() override { }
};

static QString libraryPath()
{
    return bundledFilePath("libtavrolind-vision.so");
}

static VisionEngine &loadVision()
{
    // Destroying a QLibrary doesn't unload the library, so the engine stays valid after this
    // function.
    QLibrary library(libraryPath());
    if (const auto engine = reinterpret_cast<VisionEngine *(*)()>(library.resolve("tavrolindVision")))
        return *engine();
    TavLog("pictures cannot be analyzed: " + library.errorString());
    static NoVision none;
    return none;
}

VisionEngine &vision()
{
    static VisionEngine &engine = loadVision();
    return engine;
}

void freeVisionMemory()
{
    // RTLD_NOLOAD returns a handle only if the library is already loaded, so freeing memory
    // doesn't load it. The handle counts as one more use, which dlclose() gives back.
    if (void *loaded = ::dlopen(QFile::encodeName(libraryPath()).constData(), RTLD_LAZY | RTLD_NOLOAD)) {
        ::dlclose(loaded);
        vision().freeMemory();
    }
}
