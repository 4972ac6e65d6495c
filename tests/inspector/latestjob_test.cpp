/*
 * Starts jobs whose answers wait in the event queue, then replaces or stops the job before the
 * queue is processed, and checks that outdated or stopped answers are dropped on delivery.
 */
#include "core/base/latestjob.h"

#include <QCoreApplication>
#include <QSemaphore>
#include <gtest/gtest.h>

TEST(LatestJob, DropsAnOutdatedAnswerEvenIfItWasAlreadySent)
{
    QStringList answers;
    QSemaphore sent;
    LatestJob job;
    const auto run = [&](const QString &name) {
        // The work is released only after its answer was sent.
        job.start([&answers, name, guard = std::make_shared<QSemaphoreReleaser>(sent)](
                      const LatestJob::IsWanted &) { return [&answers, name] { answers << name; }; });
        sent.acquire();
    };
    run("old");
    run("new");
    // Both answers are already queued here, so dropping "old" must happen at delivery.
    QCoreApplication::sendPostedEvents();
    EXPECT_EQ(answers, QStringList{"new"});

    run("stopped");
    job.stop();
    QCoreApplication::sendPostedEvents();
    EXPECT_EQ(answers, QStringList{"new"});
}
