#pragma once

#include "core/base/pool.h"
#include "vision/taggingplugin.h"

#include <QPluginLoader>
#include <atomic>

// A plug-in that tags pictures, loaded from the folder NAME.Augurelle.
class EngineBundle {
public:
    // Checks the folder's name and the library's metadata without running any of its code.
    static bool isBundle(const QString &folder);

    // Loads the plug-in's code, which stays in memory. A new version at the same path is used after a
    // restart.
    explicit EngineBundle(const QString &folder);
    EngineBundle(const EngineBundle &) = delete;

    bool isLoaded() const { return m_plugin; }
    QString errorString() const { return m_loader.errorString(); }

    // Calls `use` with an engine that no other thread is using. Returns an empty value if the engine throws.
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
