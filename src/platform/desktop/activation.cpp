/*
 * Moves activation tokens between this program's environment, the Wayland module and programs
 * about to start. Taking a token also removes it from the environment, so that it isn't used
 * twice. The functions that pass on or use a token rely on that.
 */
#include "platform/desktop/activation.h"

#include "platform/system/modules.h"
#include "platform/wayland/waylandcalls.h"

#include <QCoreApplication>
#include <QProcess>
#include <QThread>

namespace platform {
// Qt reads this when it activates a window.
static constexpr char activationVariable[] = "XDG_ACTIVATION_TOKEN";

static bool isOnWayland()
{
    // Without a graphical application object this property doesn't exist, and the name is empty.
    const QCoreApplication *program = QCoreApplication::instance();
    return program && program->property("platformName").toString().startsWith("wayland")
        && QThread::currentThread() == program->thread();
}

QString takeActivationToken()
{
    const QString given = qEnvironmentVariable(activationVariable);
    qunsetenv(activationVariable);
    if (!given.isEmpty() || !isOnWayland())
        return given;
    static WaylandCalls *const calls = callsOfModule<WaylandCalls>("tavrolind-wayland");
    return calls ? calls->activationToken() : QString();
}

void passActivationToken(QProcess &process)
{
    const QString token = takeActivationToken();
    if (token.isEmpty())
        return;
    // This replaces the whole environment of the new program, so it starts from a copy of ours.
    // Our own variable stays unset.
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert(activationVariable, token);
    process.setProcessEnvironment(environment);
}

void useActivationToken(const QString &token)
{
    if (isOnWayland())
        qputenv(activationVariable, (token.isEmpty() ? takeActivationToken() : token).toUtf8());
}
}
