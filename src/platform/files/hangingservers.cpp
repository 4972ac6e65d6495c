#include "platform/files/hangingservers.h"

#include "platform/files/patientquestions.h"
#include "platform/mounts/mountinfo.h"
#include "platform/mounts/volumetable.h"

#include <QAbstractEventDispatcher>
#include <QDir>
#include <QFile>
#include <QPointer>
#include <QThread>
#include <algorithm>
#include <cerrno>
#include <climits>
#include <fcntl.h>
#include <map>
#include <mutex>
#include <poll.h>
#include <unistd.h>
#include <utility>

namespace platform {

class ServerNews : public QObject {
    Q_OBJECT
Q_SIGNALS:
    void answersAgain();
};

namespace {

using Clock = std::chrono::steady_clock;

// Where shares are mounted. The desktop's file manager mounts all of its shares in a single place.
class Shares {
public:
    // Null for a local file.
    QByteArray shareOf(const QByteArray &path)
    {
        update();
        if (m_mounts.isEmpty())
            return {};
        const QByteArray folder = path.first(std::max<qsizetype>(path.lastIndexOf('/'), 0));
        if (folder != m_lastFolder) {
            m_lastFolder = folder;
            m_lastShare = find(folder, 0);
        }
        return m_lastShare.isNull() ? find(path, folder.size()) : m_lastShare;
    }

private:
    struct Share {
        QByteArray path;
        bool holdsShares = false;
    };

    // The kernel reports an exceptional condition for this file when the mounts change.
    void update()
    {
        pollfd changes = {m_file, POLLPRI, 0};
        const bool isTable = !volumeTablePath().isEmpty();
        if (!isTable && m_isKnown && ::poll(&changes, 1, 0) == 0)
            return;
        m_isKnown = !isTable;
        m_lastFolder = m_lastShare = {};
        m_mounts.clear();
        for (const Volume &volume : volumeTable().value_or(QList<Volume>())) {
            if (volume.network)
                m_mounts.append({QFile::encodeName(volume.mountPath)});
        }
        for (const Mount &mount : isTable ? QList<Mount>() : currentMounts()) {
            if (holdsShares(mount) || isNetworkFileSystem(mount))
                m_mounts.append({mount.path, holdsShares(mount)});
        }
    }

    QByteArray shareAt(const QByteArray &path) const
    {
        for (const Share &share : m_mounts) {
            if (share.holdsShares ? path.startsWith(share.path + '/') : path == share.path)
                return path;
        }
        return {};
    }

    // Goes down the path step by step and follows links, but never asks a share. The path up to `checked` is
    // known to be local.
    QByteArray find(QByteArray path, qsizetype checked) const
    {
        constexpr int mostLinks = 40;
        int links = 0;
        for (qsizetype end = path.indexOf('/', checked + 1); !path.isEmpty();
             end = path.indexOf('/', end + 1)) {
            const QByteArray above = path.first(end < 0 ? path.size() : end);
            if (const QByteArray share = shareAt(above); !share.isNull())
                return share;
            char target[PATH_MAX];
            const ssize_t length = ::readlink(above.constData(), target, sizeof target);
            if (length > 0 && ++links <= mostLinks) {
                const QByteArray link(target, length), rest = path.sliced(above.size());
                const QByteArray folder = above.first(above.lastIndexOf('/') + 1);
                path = QFile::encodeName(
                    QDir::cleanPath(QFile::decodeName((link.startsWith('/') ? link : folder + link) + rest)));
                end = 0;
            } else if (end < 0) {
                break;
            }
        }
        return {};
    }

    int m_file = ::open("/proc/self/mountinfo", O_RDONLY | O_CLOEXEC);
    bool m_isKnown = false;
    QList<Share> m_mounts;
    QByteArray m_lastFolder, m_lastShare;
};

// A server that answers slowly, for instance over a bad connection, doesn't hang. So a server that was late
// the last time gets more time.
class Answers {
public:
    void add(const QByteArray &share, Clock::time_point asked)
    {
        const std::lock_guard lock(m_mutex);
        Answer &last = m_last[share];
        const Clock::duration took = Clock::now() - asked;
        // A server that was hanging may do so again, so an answer that came too late says nothing about the
        // next moment.
        const bool wasLate = took > patienceFor(last);
        last = {Clock::now(), took, wasLate ? shortest : std::clamp(took, shortest, most)};
    }
    bool isFresh(const QByteArray &share)
    {
        const std::lock_guard lock(m_mutex);
        const auto last = m_last.find(share);
        return last != m_last.end() && Clock::now() - last->second.time < last->second.isGoodFor;
    }
    std::chrono::milliseconds patience(const QByteArray &share)
    {
        const std::lock_guard lock(m_mutex);
        return std::chrono::duration_cast<std::chrono::milliseconds>(patienceFor(m_last[share]));
    }

private:
    static constexpr Clock::duration shortest = std::chrono::milliseconds(50), most = std::chrono::seconds(5);
    struct Answer {
        Clock::time_point time;
        Clock::duration took{}, isGoodFor{};
    };
    static Clock::duration patienceFor(const Answer &last)
    {
        return std::clamp<Clock::duration>(2 * last.took, std::chrono::seconds(1), most);
    }
    std::mutex m_mutex;
    std::map<QByteArray, Answer> m_last;
};

bool answersInTime(const QByteArray &share)
{
    static auto &questions = *new PatientQuestions;
    static auto &answers = *new Answers; // never deleted, because servers may answer while the program quits
    const auto ask = [share, asked = Clock::now()] {
        awaitAnswerOf(share);
        answers.add(share, asked);
    };
    return answers.isFresh(share)
        || questions.ask(share, ask, answers.patience(share), tellServerAnswersAgain);
}

// How the calls for a share go on until the current event ends. While an event waits for a dialog or panel,
// the event loop of that one handles others, so each level of event loops has its own events.
class CurrentEvents {
public:
    enum class Calls { Ask, Fail, Wait };

    Calls &callsFor(const QByteArray &share)
    {
        QAbstractEventDispatcher *loop = QAbstractEventDispatcher::instance();
        if (!loop || loop != m_loop)
            m_calls.clear();
        if (loop && loop != m_loop) {
            const auto end = [this] { endEvents(); };
            QObject::connect(loop, &QAbstractEventDispatcher::awake, end);
            QObject::connect(loop, &QAbstractEventDispatcher::aboutToBlock, end);
        }
        m_loop = loop;
        return m_calls[{QThread::currentThread()->loopLevel(), share}];
    }

    void endEvents()
    {
        if (!m_calls.empty())
            m_calls.erase(m_calls.lower_bound({QThread::currentThread()->loopLevel(), {}}), m_calls.end());
    }

private:
    QPointer<QAbstractEventDispatcher> m_loop;
    std::map<std::pair<int, QByteArray>, Calls> m_calls;
};
using Calls = CurrentEvents::Calls;

thread_local bool neverWaits = false;

Shares &shares()
{
    static Shares shares;
    return shares;
}

CurrentEvents &currentEvents()
{
    static auto *events = new CurrentEvents; // never deleted, because the event loop may outlive it
    return *events;
}

bool mayCall(const char *path, bool changes)
{
    if (!neverWaits)
        return true;
    const int before = errno;
    bool may = true;
    if (const QByteArray share = shares().shareOf(path); !share.isNull()) {
        Calls &calls = currentEvents().callsFor(share);
        if (calls == Calls::Ask && !answersInTime(share))
            calls = Calls::Fail;
        else if (calls == Calls::Ask && changes)
            calls = Calls::Wait;
        may = calls != Calls::Fail;
    }
    errno = may ? before : ETIMEDOUT;
    return may;
}
}

void neverWait(bool never)
{
    neverWaits = never;
}

bool mayAskFor(const char *path)
{
    return mayCall(path, false);
}

bool mayAskFor(int folder, const char *name)
{
    if (!neverWaits)
        return true;
    char path[PATH_MAX + 1] = {};
    const ssize_t length =
        ::readlink(("/proc/self/fd/" + QByteArray::number(folder)).constData(), path, PATH_MAX);
    return length <= 0 || path[0] != '/' || mayAskFor(QByteArray(path, length) + '/' + name);
}

bool mayChange(const QByteArray &path)
{
    return mayCall(path.constData(), true);
}

void beginEvent()
{
    if (neverWaits)
        currentEvents().endEvents();
}

void askAgain(const QByteArray &path)
{
    const QByteArray share = neverWaits ? shares().shareOf(path) : QByteArray();
    if (share.isNull())
        return;
    if (Calls &calls = currentEvents().callsFor(share); calls == Calls::Fail)
        calls = Calls::Ask;
}

static ServerNews &news()
{
    static auto *news = new ServerNews; // never deleted, because servers may answer while the program quits
    return *news;
}

void watchServers(QObject *context, std::function<void()> answersAgain)
{
    const auto tell = [answersAgain = std::move(answersAgain)] {
        beginEvent();
        answersAgain();
    };
    QObject::connect(&news(), &ServerNews::answersAgain, context, tell, Qt::QueuedConnection);
}

void tellServerAnswersAgain()
{
    Q_EMIT news().answersAgain();
}
}

#include "hangingservers.moc"
