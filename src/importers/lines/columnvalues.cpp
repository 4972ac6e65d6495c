#include "importers/lines/columnvalues.h"

#include "core/values/conversions.h"

quint64 listedSize(QStringView text)
{
    bool isPlain = false;
    const quint64 bytes = text.toULongLong(&isPlain);
    return isPlain ? bytes : convGetSizeFromStringWithUnit(text.toString());
}

TMTime listedDate(QStringView text, NumericDate order)
{
    return convCFDateRefToTamblorTime(writtenDate(text, order));
}

static QStringView withoutLastSlash(QStringView path)
{
    while (path.endsWith('/'))
        path.chop(1);
    return path;
}

QStringView folderInPath(QStringView path)
{
    const QStringView item = withoutLastSlash(path);
    return item.first(item.lastIndexOf('/') + 1);
}

QStringView nameInPath(QStringView path)
{
    const QStringView item = withoutLastSlash(path);
    return item.sliced(item.lastIndexOf('/') + 1);
}
