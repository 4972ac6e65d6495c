/*
 * Logs results other than Ok, and ties Busy to the platform's errno value.
 */
#include "core/base/results.h"

#include "core/base/log.h"

#include <cerrno>

static_assert(Result::Busy == EBUSY);

void Result::logFailure(const char *doing) const
{
    if (m_number != Ok)
        TavLog(QString::fromUtf8(doing) + " failed (" + QString::number(m_number) + ')');
}
