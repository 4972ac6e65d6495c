/*
 * Writes numbers, file sizes and durations for people. For sizes, unitFor() picks a row from one
 * of two tables, and the callers divide by its bytes and add its name or letter. setKiloIs1000()
 * switches the table and the size of a kilobyte for all later calls. Grouped numbers and sizes
 * with a decimal follow the user's locale, whereas the short sizes and durations don't.
 */
#include "core/text/textformats.h"

#include "core/base/format.h"
#include "core/base/userlocale.h"
#include "core/text/text.texts.h"

#include <atomic>

namespace {

// A unit for sizes. It is used up to a thousand of it, based on whole kilobytes.
struct SizeUnit {
    quint64 bytes;
    // The lowest number of whole kilobytes for this unit. 1,000,999 bytes are 1,000 kilobytes and
    // still use the kilobyte row. From 1,001,000 bytes on, it is megabytes.
    quint64 fromKilobytes;
    TextID text; // if there is none: `name`
    const char *name;
    const char *letter;
};

// The order matters, because unitFor() takes the first row that fits. The last row starts at 0, so
// that the search always ends.
constexpr SizeUnit decimalUnits[] = {
    {1'000'000'000'000, 1'000'000'001, {}, " TB", "T"},
    {1'000'000'000, 1'000'001, Text::GigabyteUnit, "", "G"},
    {1'000'000, 1'001, Text::MegabyteUnit, "", "M"},
    {1'000, 0, Text::KilobyteUnit, "", "K"},
};

constexpr SizeUnit binaryUnits[] = {
    {quint64(1) << 40, (1 << 30) + 1, {}, " TiB", "T"},
    {quint64(1) << 30, (1 << 20) + 1, {}, " GiB", "G"},
    {quint64(1) << 20, (1 << 10) + 1, {}, " MiB", "M"},
    {quint64(1) << 10, 0, {}, " KiB", "K"},
};

std::atomic<bool> kiloIs1000 = true;

quint64 bytesOfKilo()
{
    return kiloIs1000 ? 1000 : 1024;
}

// Files that aren't empty count as at least one kilobyte.
quint64 kilobytes(quint64 n)
{
    return n == 0 ? 0 : qMax<quint64>(1, n / bytesOfKilo());
}

const SizeUnit &unitFor(quint64 n)
{
    const SizeUnit *unit = kiloIs1000 ? decimalUnits : binaryUnits;
    while (kilobytes(n) < unit->fromKilobytes)
        ++unit;
    return *unit;
}

QString twoDigits(quint32 n)
{
    return formatText("%02i", {n});
}

}

void setKiloIs1000(bool decimal)
{
    kiloIs1000 = decimal;
}

QString PMRStringMakeUInt64String(quint64 n)
{
    // Has no separators and doesn't depend on the locale.
    return QString::number(n);
}

QString PMRStringMakeGroupedNumberString(quint64 n)
{
    return userLocale().toString(n);
}

QString PMRStringMakeByteCountString(quint64 n)
{
    // Only 1 takes the singular, so 0 has the plural.
    return PMRStringMakeGroupedNumberString(n) + (n == 1 ? Text::ByteUnit() : Text::BytesUnit());
}

QString PMRStringMakeFullSizeString(quint64 n)
{
    return PMRStringMakeGroupedNumberString(n) + Text::BytesUnit();
}

QString PMRStringMakeSizeString(quint64 n)
{
    const SizeUnit &unit = unitFor(n);
    // Numbers stay below a thousand, except for terabytes, so they need no separators.
    QLocale locale = userLocale();
    locale.setNumberOptions(QLocale::OmitGroupSeparator);
    // 20 bytes would be rounded to 0.0 kilobytes, so they are shown as 0.1.
    const double least = n > 0 ? 0.1 : 0; // only empty files are shown as 0
    const QString value = locale.toString(std::max(double(n) / double(unit.bytes), least), 'f', 1);
    return value + (unit.text ? unit.text() : QString(unit.name));
}

QString PMRStringMakeSizeWithByteCountString(quint64 n)
{
    return PMRStringMakeSizeString(n) + " (" + PMRStringMakeFullSizeString(n) + ')';
}

QString makeSmallSizeString(quint64 n)
{
    const SizeUnit &unit = unitFor(n);
    // Counts in whole units and rounds down: 1,999,000 bytes are 1,999 kilobytes and give "1 M".
    // Thanks to kilobytes(), 20 bytes give "1 K" and not 0.
    const quint64 value = kilobytes(n) / (unit.bytes / bytesOfKilo());
    return QString::number(value) + ' ' + unit.letter;
}

QString PMRStringMakeDurationString(quint32 seconds)
{
    const QString rest = twoDigits(seconds % 60);
    // A full hour is still shown in minutes: 3600 gives "60:00", and 3601 gives "1:00:01".
    if (seconds <= 3600)
        return QString::number(seconds / 60) + ':' + rest;
    return QString::number(seconds / 3600) + ':' + twoDigits(seconds / 60 % 60) + ':' + rest;
}
