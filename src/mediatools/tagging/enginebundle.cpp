#include "mediatools/tagging/enginebundle.h"

#include <QDir>
#include <QJsonObject>

static QString libraryIn(const QString &folder)
{
    for (const QFileInfo &file : QDir(folder).entryInfoList({"*.so"}, QDir::Files)) {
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
    engine->setupEngine();
    engine->prepareTagList();
    engine->prepareDetectionEngine();
}

EngineBundle::PreparedEngine::~PreparedEngine()
{
    engine->shutDownDetectorEngine();
}

EngineBundle::EngineBundle(const QString &folder)
    : m_loader(libraryIn(folder))
    , m_plugin(qobject_cast<TaggingPlugin *>(m_loader.instance()))
    , m_engines([this] { return std::make_unique<PreparedEngine>(*m_plugin); })
{
}
