/*
 * Each start() or stop() raises a number that jobs copy. A job is wanted while its copy matches,
 * which is tested again in the object's own thread just before the answer runs.
 */
#include "core/base/latestjob.h"

LatestJob::LatestJob()
{
    m_thread.setMaxThreadCount(1);
}

LatestJob::~LatestJob()
{
    stop();
    m_thread.waitForDone();
}

void LatestJob::start(Work work)
{
    stop();
    const IsWanted isWanted = [this, number = m_number.load()] { return m_number == number; };
    m_thread.start([this, work = std::move(work), isWanted] {
        const auto deliver = [answer = work(isWanted), isWanted] {
            if (answer && isWanted())
                answer();
        };
        QMetaObject::invokeMethod(this, deliver, Qt::QueuedConnection);
    });
}

void LatestJob::stop()
{
    ++m_number;
    m_thread.clear();
}
