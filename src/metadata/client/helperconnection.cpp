#include "metadata/client/helperconnection.h"

#include "core/base/log.h"
#include "core/base/results.h"
#include "core/base/runloop.h"
#include "core/feedback/alerts.h"
#include "core/files/temporaryfolder.h"
#include "metadata/client/client.texts.h"
#include "metadata/client/metadataprefs.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QDir>
#include <QFileInfo>
#include <atomic>
#include <cerrno>
#include <mutex>

using namespace std::chrono_literals;

static constexpr auto cancelEvery = 50ms; // how often to check whether people have canceled
// Any request without a picture fits into the pipe's buffer, so writing it is fast.
static constexpr auto writeWithin = 5s, longestWrite = 3600s;
static constexpr qsizetype largestInPipe = 64 << 10;
static constexpr qint32 shortestTimeOut = 5; // seconds

QString crashGuardCopyHelperAppPath()
{
    const QDir programs(QCoreApplication::applicationDirPath());
    QStringList places = {
        programs.filePath("glintwick"), programs.filePath(TAVROLIND_HELPER_FOLDER "/glintwick")};
    if (qEnvironmentVariableIsSet("TAVROLIND_HELPER"))
        places = {qEnvironmentVariable("TAVROLIND_HELPER")};
    for (const QString &path : places) {
        if (QFileInfo(path).isExecutable())
            return QDir::cleanPath(path);
    }
    return {};
}

QString crashGuardTemporaryFolder()
{
    static std::mutex mutex;
    static std::optional<TemporaryFolder> folder;
    const std::lock_guard lock(mutex);
    // Many systems delete temporary folders that haven't been used for days.
    if (!folder || !QFileInfo(folder->path()).isDir())
        folder.emplace();
    return folder->path();
}

// Several workers may find at the same time that the helper is missing. None of them waits until people have
// read the message, because the main thread may be waiting for that worker.
static void quitWithoutHelper()
{
    static std::atomic<bool> isTold = false;
    if (!isTold.exchange(true))
        RunLoop::onMain([] { errorHandler(Text::HelperIsMissing, true); }, false);
}

crashGuardBlock::crashGuardBlock(std::function<bool()> userDidCancel, QString catalogedFolder)
    : m_userDidCancel(std::move(userDidCancel))
    , m_catalogedFolder(std::move(catalogedFolder))
{
    launchHelperApp();
}

void crashGuardBlock::setCatalogedFolder(const QString &folder)
{
    if (std::exchange(m_catalogedFolder, folder) != folder)
        endHelper();
}

void crashGuardBlock::launchHelperApp()
{
    endHelper();
    const qint32 seconds = Prefs::helperTimeOut.get();
    m_timeOut = Seconds(seconds < shortestTimeOut ? Prefs::helperTimeOut.byDefault() : seconds);
    const QString path = crashGuardCopyHelperAppPath();
    if (path.isNull())
        return quitWithoutHelper();
    using Child = platform::ChildProcess;
    m_folder = crashGuardTemporaryFolder();
    m_helper = Child::start(path, {m_folder, m_catalogedFolder}, Child::Input | Child::Output);
}

// Between two requests, a helper sends nothing. If there are bytes, the last reply was longer than it
// claimed. If the pipe has ended, the helper has, too.
bool crashGuardBlock::isReady()
{
    char byte;
    qsizetype done = 0;
    if (!m_helper || m_folder != crashGuardTemporaryFolder()
        || m_helper->read(&byte, 1, &done, 0) != ETIMEDOUT)
        launchHelperApp();
    return isRunning();
}

int crashGuardBlock::send(const QByteArray &request)
{
    if (userDidCancel())
        return Result::HelperStopped;
    // A helper that accepts no more requests has closed its input. Nothing is lost: the next helper gets the
    // request.
    for (int tries = 2; tries > 0; --tries) {
        if (!isReady()) {
            ++m_failures;
            return Result::HelperNotRunning;
        }
        const std::chrono::milliseconds within =
            request.size() > largestInPipe ? std::min(m_timeOut, longestWrite) : writeWithin;
        const int error = m_helper->write(request, int(within.count()));
        if (error == 0)
            return 0;
        endHelper();
        if (error != EPIPE)
            break;
    }
    ++m_failures;
    return Result::HelperCannotWrite;
}

int crashGuardBlock::waitForReply(char *bytes, qsizetype size, Seconds atMost)
{
    if (!m_helper)
        return Result::HelperStopped;
    const QDeadlineTimer deadline(atMost);
    for (;;) {
        qsizetype done = 0;
        const int error = m_helper->read(bytes, size, &done, int(cancelEvery.count()));
        if (error != ETIMEDOUT)
            return error ? fail(error) : 0;
        bytes += done;
        size -= done;
        if (userDidCancel())
            return fail(ECANCELED);
        if (deadline.hasExpired())
            return fail(ETIMEDOUT);
    }
}

int crashGuardBlock::readDataNonBlocking(quint32 size, QByteArray *data)
{
    data->resize(size);
    const int error = waitForReply(data->data(), size, m_timeOut);
    if (error)
        data->clear();
    return error;
}

int crashGuardBlock::fail(int error)
{
    endHelper();
    m_failures += error != ECANCELED;
    switch (error) {
    case EPIPE:
        TavLog("Glintwick not running anymore!");
        return Result::HelperStopped;
    case ETIMEDOUT:
        TavLog("timout, quit Glintwick");
        return Result::HelperTimeOut;
    case ECANCELED:
        return Result::HelperStopped;
    default:
        return error;
    }
}
