/*
 * Collects simple messages while a queue is at work and shows them as one alert when the last
 * QueueAtWork is destroyed. An alert is held only while a PatientMessages exists for the event
 * loop that is running now.
 */
#include "core/feedback/patientmessages.h"

#include "core/feedback/alerts.h"
#include "core/feedback/feedback.texts.h"
#include "core/text/common.texts.h"

#include <QThread>
#include <algorithm>
#include <utility>

static int queuesAtWork = 0;
static int patientLevel = -1; // the event loop whose messages are patient; dialogs have their own
static QList<Alert> waitingMessages;

static int currentLevel()
{
    return QThread::currentThread()->loopLevel();
}

PatientMessages::PatientMessages()
    : m_outerLevel(std::exchange(patientLevel, currentLevel()))
{
}

PatientMessages::~PatientMessages()
{
    // Restores the level of the enclosing object, so nested ones must be destroyed in reverse
    // order.
    patientLevel = m_outerLevel;
}

bool holdMessage(const Alert &alert)
{
    const bool isMessage = alert.buttons.isEmpty() || alert.buttons == QStringList(Text::OK());
    if (queuesAtWork == 0 || !isMessage || patientLevel != currentLevel())
        return false;
    waitingMessages << alert;
    return true;
}

static void showTogether(const QList<Alert> &messages)
{
    QStringList texts;
    AlertStyle style = AlertStyle::Informational;
    for (const Alert &alert : messages) {
        // Relies on AlertStyle listing its values from mild to severe.
        style = std::max(style, alert.style);
        texts << (alert.message + '\n' + alert.information).trimmed().replace("\n\n", "\n");
    }
    texts.removeDuplicates();
    if (texts.size() == 1)
        runAlert(messages.first());
    else
        runAlert({Text::MessagesMeanwhile(texts.size()), texts.join("\n\n"), {}, style});
}

QueueAtWork::QueueAtWork()
{
    ++queuesAtWork;
}

QueueAtWork::~QueueAtWork()
{
    // The count is already 0, so holdMessage() lets the combined alert through instead of storing
    // it again.
    if (--queuesAtWork == 0 && !waitingMessages.isEmpty())
        showTogether(std::exchange(waitingMessages, {}));
}
