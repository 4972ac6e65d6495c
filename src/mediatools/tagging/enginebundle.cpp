/*
 * Finds the library in a plug-in folder, loads it and makes the engines that with() lends out. The
 * library's metadata is compared with the interface ID first, and its code is loaded only in the
 * constructor. The pool's factory then has the plug-in make an engine and prepares it. What these
 * steps throw ends up in with(), which logs it through logFailure().
 */
#include "mediatools/tagging/enginebundle.h"

#include "core/base/log.h"

#include <QDir>
#include <QJsonObject>
#include <stdexcept>

static QString libraryIn(const QString &folder)
{
    // Ignore links, which may be broken after the folder is copied.
    for (const QFileInfo &file : QDir(folder).entryInfoList({"*.so"}, QDir::Files | QDir::NoSymLinks)) {
        const QJsonObject description = QPluginLoader(file.filePath()).metaData();
        if (description["IID"].toString() == qobject_interface_iid<TaggingPlugin *>())
            return file.filePath();
    }
    return {};
}

bool EngineBundle::isBundle(const QString &folder)
{
    return QDir::cleanPath(folder).endsWith(".Augurelle", Qt::CaseInsensitive) && !libraryIn(folder).isNull();
}

EngineBundle::PreparedEngine::PreparedEngine(const TaggingPlugin &plugin)
    : engine(plugin.newEngine())
{
    // After a throw here the destructor doesn't run, so an engine whose setup failed isn't shut
    // down.
    if (!engine || engine->setupEngine() != 0)
        throw std::runtime_error("it could not be set up");
    engine->prepareTagList();
    engine->prepareDetectionEngine();
}

EngineBundle::PreparedEngine::~PreparedEngine()
{
    // An exception that left a destructor would end the program.
    try {
        engine->shutDownDetectorEngine();
    } catch (...) { // the engine isn't used again
    }
}

// The factory dereferences m_plugin, which is null if loading failed, so check isLoaded() before
// using with().
EngineBundle::EngineBundle(const QString &folder)
    : m_loader(libraryIn(folder))
    , m_plugin(qobject_cast<TaggingPlugin *>(m_loader.instance()))
    , m_engines([this] { return std::make_unique<PreparedEngine>(*m_plugin); })
{
}

void EngineBundle::logFailure(const char *reason)
{
    if (!m_hasFailed.exchange(true)) // log only the first error, because the others are probably the same
        TavLog("the tagging engine " + m_loader.fileName() + " failed: " + QString::fromUtf8(reason));
}
