/*
 * Turns a scheme number and a day into a relative folder path, using a table of date formats
 * indexed by that number.
 */
#include "mediatools/ingest/datedfolders.h"

#include <QLocale>
#include <array>

static constexpr std::array<const char *, DatedFolders::Year + 1> formats = {nullptr, nullptr, "yyyy/MM/dd",
    "yyyy/MM-dd", "yyyy/yyyy-MM-dd", "yyyy/yyyy-MM/yyyy-MM-dd", "MM/dd", "MM-dd", "yyyy"};

QString DatedFolders::pathFor(int scheme, const QDate &day)
{
    // Schemes 0 and 1 have null formats, so they give no subfolder.
    const bool isScheme = scheme >= 0 && scheme < int(formats.size()) && formats[size_t(scheme)];
    return isScheme && day.isValid() ? QLocale::c().toString(day, formats[size_t(scheme)]) : QString();
}
