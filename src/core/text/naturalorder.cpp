// Sorts names as people expect: 2 before 10, and upper case next to lower case.
#include "core/base/userlocale.h"
#include "core/text/stringutils.h"

#include <unicode/ucol.h>

static QLocale sortingLocale()
{
    const QLocale locale = userLocale();
    const QLocale sorting = locale.collation();
    // Without a language, the collator ignores the values of numbers, and accents.
    return sorting.language() == QLocale::C ? locale : sorting;
}

// Uses ICU directly, because QCollator doesn't give access to the bytes of its keys, and each thread would
// need its own.
static const UCollator *collator()
{
    static const UCollator *const forAllThreads = [] {
        UErrorCode error = U_ZERO_ERROR;
        UCollator *made = ucol_open(sortingLocale().bcp47Name().toLatin1().constData(), &error);
        ucol_setAttribute(made, UCOL_NORMALIZATION_MODE, UCOL_ON, &error);
        ucol_setAttribute(made, UCOL_NUMERIC_COLLATION, UCOL_ON, &error);
        ucol_setAttribute(made, UCOL_ALTERNATE_HANDLING, UCOL_NON_IGNORABLE, &error); // Thai skips blanks
        return made;
    }();
    return forAllThreads;
}

int compareNaturalOrder(const QString &a, const QString &b)
{
    return ucol_strcoll(
        collator(), QStringView(a).utf16(), int(a.size()), QStringView(b).utf16(), int(b.size()));
}

QByteArray naturalSortKey(const QString &s)
{
    const auto write = [&](QByteArray &key) {
        return ucol_getSortKey(collator(), QStringView(s).utf16(), int(s.size()),
            reinterpret_cast<uint8_t *>(key.data()), int(key.size()));
    };
    QByteArray key(2 * s.size() + 16, Qt::Uninitialized); // enough for most texts
    const int size = write(key);
    const bool hadRoom = size <= key.size();
    key.resize(size);
    if (!hadRoom)
        write(key);
    key.chop(1); // the 0 at its end
    return key;
}
