// The order in which people expect names: 2 before 10, capitals beside small letters.
#include "core/base/userlocale.h"
#include "core/text/stringutils.h"

#include <unicode/ucol.h>

static QLocale sortingLocale()
{
    const QLocale locale = userLocale();
    const QLocale sorting = locale.collation();
    // Without a language the collator counts neither numbers nor accents.
    return sorting.language() == QLocale::C ? locale : sorting;
}

// ICU's own, since QCollator keeps the bytes of its keys to itself, and would need one for each thread.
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
    QByteArray key(2 * s.size() + 16, Qt::Uninitialized); // enough for most
    const int size = write(key);
    const bool hadRoom = size <= key.size();
    key.resize(size);
    if (!hadRoom)
        write(key);
    key.chop(1); // the 0 behind it
    return key;
}
