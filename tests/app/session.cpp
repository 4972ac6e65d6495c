/*
 * Runs the program under test in a world of its own, with a private home folder, settings and
 * D-Bus daemon. The constructor starts the daemon and subscribes to the scripting signals before
 * start launches the program, so early signals are not missed. Requests go out through ask, and
 * answer turns replies and errors into plain values. Signals gather in m_heard until nextSignal
 * removes them.
 */
#include "session.h"

#include "support/quietsettings.h"

#include "app/busobject.h"

#include <QCoreApplication>
#include <QDBusConnectionInterface>
#include <QDir>
#include <QTest>
#include <csignal>
#include <gtest/gtest.h>

static constexpr int patience = 120'000; // milliseconds
static const QString properties = "org.freedesktop.DBus.Properties.";

// The wait keeps the event loop running, which is what lets D-Bus signals arrive meanwhile. It
// returns false on timeout and leaves the failure to the caller.
bool eventually(const std::function<bool()> &condition)
{
    return QTest::qWaitFor(condition, patience);
}

static void write(const QString &path, const QByteArray &content)
{
    QDir().mkpath(QFileInfo(path).path());
    QFile file(path);
    EXPECT_TRUE(file.open(QFile::WriteOnly)) << qPrintable(path);
    file.write(content);
}

// QDBusConnection has no default constructor, so m_bus starts with an unconnected name and gets
// the real connection below.
Session::Session()
    : m_bus("none")
{
    writeQuietSettings(path("config"));
    // Without the machine's own services, which this bus would start.
    write(path("bus.conf"),
        "<busconfig><type>session</type><listen>unix:path=" + path("session-bus").toUtf8()
            + "</listen><policy context='default'><allow send_destination='*'/><allow receive_sender='*'/>"
              "<allow own='*'/></policy></busconfig>");
    m_daemon.start("dbus-daemon", {"--nofork", "--print-address", "--config-file", path("bus.conf")});
    // The daemon prints its address once it is listening, so its first output means that
    // connecting will work.
    EXPECT_TRUE(m_daemon.waitForReadyRead(patience));
    // The home folder's path names the connection, which keeps sessions in the same process apart.
    m_bus = QDBusConnection::connectToBus("unix:path=" + path("session-bus"), m_home.path());
    // The empty service and signal names match any sender and every signal of the interface.
    m_bus.connect({}, Bus::Path, Bus::Scripting, {}, this, SLOT(hear(QDBusMessage)));
}

Session::~Session()
{
    QDBusConnection::disconnectFromBus(m_home.path());
    for (QProcess *process : {&m_program, &m_daemon}) {
        process->kill();
        process->waitForFinished();
    }
}

// Adds to a folder that already exists. Each file contains its own relative path, so tests can
// tell its size: "a/one.txt" has 9 bytes.
QString Session::makeFolder(const QString &name, const QStringList &files) const
{
    QDir().mkpath(path(name));
    for (const QString &file : files)
        write(path(name + '/' + file), file.toUtf8());
    return path(name);
}

QString Session::programPath()
{
    return QCoreApplication::applicationDirPath() + "/tavrolind";
}

QProcessEnvironment Session::environment() const
{
    QProcessEnvironment variables = QProcessEnvironment::systemEnvironment();
    variables.insert("HOME", m_home.path());
    variables.insert("XDG_RUNTIME_DIR", m_home.path());
    variables.insert("XDG_DATA_HOME", path("data"));
    variables.insert("XDG_CONFIG_HOME", path("config"));
    variables.insert("XDG_CACHE_HOME", path("cache"));
    variables.insert("DBUS_SESSION_BUS_ADDRESS", "unix:path=" + path("session-bus"));
    variables.insert("QT_QPA_PLATFORM", "offscreen");
    return variables;
}

void Session::start(const QStringList &arguments, bool waitForDatabase)
{
    // Signals from an earlier run must not satisfy a wait in this one.
    m_heard.clear();
    m_program.setProcessEnvironment(environment());
    m_program.setProcessChannelMode(QProcess::ForwardedChannels);
    m_program.start(programPath(), QStringList("--unattended") + arguments);
    ASSERT_TRUE(eventually([this] { return m_bus.interface()->isServiceRegistered(Bus::Service).value(); }));
    if (waitForDatabase)
        nextSignal("DatabaseLoaded");
}

// Returns the exit code, or -1 if the program doesn't start, crashes or takes too long. The given
// changes override the session's own variables.
int Session::runToEnd(const QString &program, const QStringList &arguments, QByteArray *output,
    const QProcessEnvironment &changes) const
{
    QProcessEnvironment variables = environment();
    variables.insert(changes);
    QProcess process;
    process.setProcessEnvironment(variables);
    process.setWorkingDirectory(m_home.path());
    process.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    process.start(program, arguments);
    const bool ended = process.waitForFinished(patience) && process.exitStatus() == QProcess::NormalExit;
    if (output)
        *output = process.readAll();
    return ended ? process.exitCode() : -1;
}

void Session::signalProgram(int signal)
{
    // The process id is 0 when nothing runs, and kill with 0 would signal the test's own process
    // group.
    ASSERT_GT(m_program.processId(), 0);
    ::kill(m_program.processId(), signal);
}

int Session::waitForEnd()
{
    const bool ended = eventually([this] { return hasEnded(); });
    return ended && m_program.exitStatus() == QProcess::NormalExit ? m_program.exitCode() : -1;
}

QList<qint64> Session::processes() const
{
    QList<qint64> found;
    for (const QString &pid : QDir("/proc").entryList({"[0-9]*"}, QDir::Dirs)) {
        QFile variables("/proc/" + pid + "/environ");
        // The text matches the end of XDG_DATA_HOME=, which environment sets to this session's
        // data folder. Processes that inherit it are found; the daemon, started without it, is
        // not.
        if (variables.open(QFile::ReadOnly) && variables.readAll().contains("HOME=" + path("data").toUtf8()))
            found << pid.toLongLong();
    }
    return found;
}

QDBusPendingCall Session::ask(const QString &method, const QVariantList &arguments) const
{
    // A dotted name brings its own interface: "org.freedesktop.Application.Open" calls Open on
    // org.freedesktop.Application. A plain name such as "Quit" belongs to the scripting interface.
    const QString interface = method.contains('.') ? method.section('.', 0, -2) : Bus::Scripting;
    QDBusMessage message =
        QDBusMessage::createMethodCall(Bus::Service, Bus::Path, interface, method.section('.', -1));
    message.setArguments(arguments);
    return m_bus.asyncCall(message, patience);
}

// Gives the last part of the error's name on failure, an invalid QVariant for an empty reply, and
// otherwise the first value, unwrapped if it came as a variant.
QVariant Session::answer(QDBusPendingCall call)
{
    call.waitForFinished();
    if (call.isError())
        return call.error().name().section('.', -1);
    const QVariant result = call.reply().arguments().value(0);
    return result.canConvert<QDBusVariant>() ? result.value<QDBusVariant>().variant() : result;
}

QVariant Session::get(const QString &property) const
{
    return call(properties + "Get", {Bus::Scripting, property});
}

QVariant Session::set(const QString &property, const QVariant &value) const
{
    return call(properties + "Set", {Bus::Scripting, property, QVariant::fromValue(QDBusVariant(value))});
}

QStringList Session::elements(const QString &id, const QString &key, uint first, uint count) const
{
    return call("Elements", {id, key, first, count}).toStringList();
}

QStringList Session::names(const QStringList &ids) const
{
    QStringList list;
    for (const QString &id : ids)
        list << call("GetValue", {id, "name"}).toString();
    list.sort();
    return list;
}

// Takes the oldest signal of this name and leaves the others in their order.
std::optional<QVariantList> Session::heardSignal(const QString &name)
{
    const auto heard = std::ranges::find(m_heard, name, &QDBusMessage::member);
    if (heard == m_heard.end())
        return {};
    return m_heard.takeAt(heard - m_heard.begin()).arguments();
}

QVariantList Session::nextSignal(const QString &name)
{
    std::optional<QVariantList> arguments;
    // Once arguments is set it is not asked for again, so a repeated check can't take a second
    // signal.
    if (!eventually([&] { return arguments || (arguments = heardSignal(name)); }))
        ADD_FAILURE() << "no signal " << qPrintable(name);
    return arguments.value_or(QVariantList());
}

// Returns the id of the last catalog in the list, which is taken to be the new one. It also uses
// up the CatalogingDone signal.
QString Session::catalog(const QString &folder)
{
    EXPECT_EQ(call("CatalogDisk", {folder}), QVariant(0));
    EXPECT_EQ(nextSignal("CatalogingDone").value(1), QVariant(0));
    return get("catalogList").toStringList().value(get("numCatalogs").toInt() - 1);
}
