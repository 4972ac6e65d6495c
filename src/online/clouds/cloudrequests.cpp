#include "online/clouds/cloudrequests.h"

#include "core/feedback/progress.h"
#include "online/clouds/arrivingfile.h"

#include <QDeadlineTimer>
#include <QNetworkAccessManager>
#include <QThread>

using namespace std::chrono_literals;

// The header can also contain a date, but none of our services sends one.
static std::optional<std::chrono::seconds> wantedPause(const WebAnswer &answer)
{
    bool isNumber = false;
    const int seconds = answer.headers.value("retry-after").toInt(&isNumber);
    return isNumber && seconds >= 0 ? std::optional(std::chrono::seconds(seconds)) : std::nullopt;
}

static void pause(std::chrono::milliseconds time, const Progress &progress)
{
    for (const QDeadlineTimer end(time); !end.hasExpired() && !progress.isCancelled();)
        QThread::msleep(std::min<qint64>(50, end.remainingTime()));
}

WebAnswer askPatiently(WebRequest request, Progress &progress, ArrivingFile *target)
{
    constexpr int mostAttempts = 5;
    constexpr std::chrono::seconds longestPause = 5min; // give up if the service asks for more
    static thread_local QNetworkAccessManager connections; // reuses connections within one task
    request.network = &connections;
    std::chrono::seconds next = 1s;
    if (target)
        request.sink = [target](QByteArrayView bytes) { return target->add(bytes); };
    for (int attempt = 1;; ++attempt) {
        if (target)
            target->beginAnew();
        const WebAnswer answer = waitForWeb(request, [&] { return !progress.isCancelled(); });
        const std::chrono::seconds wait = wantedPause(answer).value_or(next);
        if (!answer.mayPass || attempt == mostAttempts || wait > longestPause || progress.isCancelled())
            return answer;
        pause(wait, progress);
        next *= 2;
    }
}
