#pragma once

#include "core/base/pool.h"
#include "vision/taggingplugin.h"

#include <QPluginLoader>
#include <atomic>

// A plug-in that tags pictures: the folder NAME.Augurelle, loaded.
class EngineBundle {
public:
    // By its name and by what the library says of itself. None of its code runs.
    static bool isBundle(const QString &folder);

    // Loads its code, which then stays: a new version under the same path is run from the next start on.
    explicit EngineBundle(const QString &folder);
    EngineBundle(const EngineBundle &) = delete;

    bool isLoaded() const { return m_plugin; }
    QString errorString() const { return m_loader.errorString(); }

    // Threads never share an engine. The answer is an empty one when it throws.
    template <typename Use>
    std::invoke_result_t<Use, TavrolindAIProtocol &> with(const Use &use)
    {
        try {
            return m_engines.with([&](PreparedEngine &prepared) { return use(*prepared.engine); });
        } catch (const std::exception &error) {
            logFailure(error.what());
        } catch (...) {
            logFailure("unknown exception");
        }
        return {};
    }

private:
    struct PreparedEngine {
        explicit PreparedEngine(const TaggingPlugin &plugin);
        ~PreparedEngine();
        std::unique_ptr<TavrolindAIProtocol> engine;
    };

    void logFailure(const char *reason);

    QPluginLoader m_loader;
    TaggingPlugin *const m_plugin;
    Pool<PreparedEngine> m_engines;
    std::atomic<bool> m_hasFailed = false;
};
