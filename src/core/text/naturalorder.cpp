// The order in which people expect names: 2 before 10, capitals beside small letters.
#include "core/base/userlocale.h"
#include "core/text/stringutils.h"

static QLocale sortingLocale()
{
    const QLocale locale = userLocale();
    const QLocale sorting = locale.collation();
    // Without a language the collator counts neither numbers nor accents.
    return sorting.language() == QLocale::C ? locale : sorting;
}

static const QCollator &collator()
{
    static thread_local const QCollator ofThread = [] { // a collator serves one thread only
        QCollator made(sortingLocale());
        made.setNumericMode(true);
        return made;
    }();
    return ofThread;
}

int compareNaturalOrder(const QString &a, const QString &b)
{
    const int order = collator().compare(a, b);
    return (order > 0) - (order < 0);
}

QCollatorSortKey naturalSortKey(const QString &s)
{
    return collator().sortKey(s);
}
