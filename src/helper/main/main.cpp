#include "core/base/log.h"
#include "core/base/logrotation.h"
#include "core/files/fileengine.h"
#include "core/files/sidecars.h"
#include "helper/commandloop.h"
#include "helper/process.h"
#include "platform/system/childprocess.h"
#include "platform/system/confinement.h"
#include "platform/system/decimalpoint.h"
#include "platform/system/memory.h"

#include <QFile>
#include <QGuiApplication>
#include <QLoggingCategory>

// Several helpers run at the same time as the main program.
static quint64 memoryLimit()
{
    constexpr quint64 most = 9001ull << 20;
    return qMin(most, platform::physicalMemory() / 8);
}

namespace {
class SidecarsOfCatalog : public Sidecars {
public:
    explicit SidecarsOfCatalog(QString folder)
        : m_folder(std::move(folder))
    {
    }
    QString catalogedFolderOf(const QString &) override { return m_folder; }

private:
    const QString m_folder;
};
}

// The arguments are the folder for temporary files and, optionally, the folder that is being cataloged.
int main(int argc, char **argv)
{
    const ClientPipes client = ClientPipes::takeStandardFiles();
    platform::endUsFirstWhenMemoryIsShort(); // must come first, because it writes to /proc
    // A malicious file may take over a decoder or a tool. So neither may use the network, or write outside of
    // the temporary folder.
    const QByteArray temporaryFolder = argc > 1 ? argv[1] : "";
    qputenv("TMPDIR", temporaryFolder);
    const bool isOffline = platform::denyNetwork(platform::Sockets::None);
    platform::denyWritingExceptTo({temporaryFolder, QFile::encodeName(tavLogFilePath())});
    endQuietlyOnFatalErrors();
    endWithReaderOf(client.output);
    platform::ChildProcess::keepToolsInOurGroup();

    qputenv("QT_QPA_PLATFORM", "offscreen"); // drawing text needs fonts, but no screen
    QGuiApplication application(argc, argv);
    platform::keepDecimalPoint();
    QGuiApplication::setApplicationName("Glintwick");
    const Installed<SidecarsOfCatalog> sidecars(argc > 2 && *argv[2] ? fileNameText(argv[2]) : QString());
    QLoggingCategory::setFilterRules("qt.gui.imageio*=false"); // don't log damaged pictures
    tavLogSetActive(true);
    tavLogSetRotates(false);
    if (!isOffline)
        TavLog("This system cannot keep Glintwick from the network");
    return CommandLoop(client, allProducers(), memoryLimit()).run();
}
