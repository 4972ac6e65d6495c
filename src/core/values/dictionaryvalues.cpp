// Reads typed values from property lists and other dictionaries from outside, and numbers from texts.
#include "core/values/conversions.h"

#include "core/text/strings.h"

#include <algorithm>

// Compares the stored type instead of asking whether a conversion is possible. QVariant would also
// convert texts and booleans, but here "5" and true aren't numbers.
static bool isNumber(const QVariant &value)
{
    switch (value.typeId()) {
    case QMetaType::Int:
    case QMetaType::UInt:
    case QMetaType::LongLong:
    case QMetaType::ULongLong:
    case QMetaType::Double:
    case QMetaType::Float:
        return true;
    default:
        return false;
    }
}

// Cuts off the fraction of a number.
static qint64 wholeNumber(const QVariant &value)
{
    // Slightly below 2^63, since casting a larger double to qint64 is undefined. NaN fails both
    // comparisons below and gives 0 as well.
    static constexpr double limit = 9.2e18;
    if (!isNumber(value))
        return 0;
    // Integers take the unsigned way so that values from 2^63 up keep their bits. convGetUInt64()
    // casts them back to the original number.
    if (value.typeId() != QMetaType::Double && value.typeId() != QMetaType::Float)
        return qint64(value.toULongLong());
    const double number = value.toDouble();
    // The cast cuts towards zero: 2.9 becomes 2 and -2.9 becomes -2.
    return number > -limit && number < limit ? qint64(number) : 0;
}

quint16 convGetUInt16(const QVariantMap &dictionary, const QString &key)
{
    // Keeps the low 16 bits, so 65537 becomes 1 and -1 becomes 65535.
    return quint16(wholeNumber(dictionary.value(key)));
}

quint32 convGetUInt32(const QVariantMap &dictionary, const QString &key)
{
    return quint32(wholeNumber(dictionary.value(key)));
}

quint64 convGetUInt64(const QVariantMap &dictionary, const QString &key)
{
    return quint64(wholeNumber(dictionary.value(key)));
}

float convGetFloat(const QVariantMap &dictionary, const QString &key)
{
    return float(convGetDouble(dictionary, key));
}

double convGetDouble(const QVariantMap &dictionary, const QString &key)
{
    const QVariant value = dictionary.value(key);
    // A missing key gives an invalid QVariant, which isn't a number, and so 0.
    return isNumber(value) ? value.toDouble() : 0;
}

bool convGetBoolean(const QVariantMap &dictionary, const QString &key)
{
    const QVariant value = dictionary.value(key);
    // A number such as 1 doesn't count as true.
    return value.typeId() == QMetaType::Bool && value.toBool();
}

qint32 convGetNumberFromArray(const QVariantList &array, qsizetype index)
{
    // value() returns an invalid QVariant for an index outside the array, so the result is 0 and
    // not a crash.
    return qint32(wholeNumber(array.value(index)));
}

QString convCopyPMRStringRef(const QVariantMap &dictionary, const QString &key)
{
    const QVariant value = dictionary.value(key);
    if (value.typeId() == QMetaType::QString)
        return value.toString();
    // Numbers are written as unsigned 32-bit values, so -1 becomes "4294967295". Other types and
    // missing keys give a null string.
    return isNumber(value) ? QString::number(quint32(wholeNumber(value))) : QString();
}

QString convCopyPMRStringRefFromArrayOfStrings(const QVariantMap &dictionary, const QString &key)
{
    const QVariant value = dictionary.value(key);
    // Only a QVariantList is accepted, not a QStringList. Elements that aren't texts are skipped,
    // and the rest is joined with one text per line.
    if (value.typeId() != QMetaType::QVariantList)
        return {};
    QStringList texts;
    for (const QVariant &element : value.toList()) {
        if (element.typeId() == QMetaType::QString)
            texts += element.toString();
    }
    return texts.isEmpty() ? QString("") : texts.join('\n');
}

quint64 convGetUInt64FromDictString(const QVariantMap &dictionary, const QString &key)
{
    const QVariant value = dictionary.value(key);
    // The reverse of convGetUInt64(): the number must be stored as text, and a real number gives
    // 0.
    const qint64 number =
        value.typeId() == QMetaType::QString ? PMRStringGetLongLongValue(value.toString()) : 0;
    // Negative numbers are raised to 0 before the cast, which would turn them into huge sizes.
    return quint64(qMax(qint64(0), number));
}

double confGetSafeDoubleValue(const QString &text)
{
    // Takes a comma as the decimal sign, so "1,5" is 1.5. Signs between thousands are handled by
    // dividedNumber() instead.
    return PMRStringGetDoubleValue(QString(text).replace(',', '.'));
}

// Reads "1,234,567" and "1.234.567,5". A sign that appears twice separates thousands. So does a sign before
// exactly three digits, if the number can't have a fraction.
static double dividedNumber(QString number, bool mayHaveFraction)
{
    constexpr qsizetype group = 3;
    // Spaces and apostrophes can only separate thousands. This also removes the space between
    // number and unit that the caller leaves behind.
    number.removeIf([](QChar c) { return c.isSpace() || c == u'\'' || c == u'’'; });
    const qsizetype last = std::max(number.lastIndexOf('.'), number.lastIndexOf(','));
    if (last < 0)
        return PMRStringGetDoubleValue(number);
    // "1,234" is 1234 if the number must be whole, but 1.234 if it can have a fraction. In
    // "1,234,567" the last sign appears twice, so it isn't decimal in either case.
    const bool isDecimal =
        number.count(number[last]) == 1 && (mayHaveFraction || number.size() - last - 1 != group);
    // Signs before the last one separate thousands, so "1.234.567,5" becomes "1234567.5".
    const QString whole = number.first(last).remove('.').remove(',');
    return PMRStringGetDoubleValue(whole + (isDecimal ? "." : "") + number.sliced(last + 1));
}

quint64 convGetSizeFromStringWithUnit(const QString &text)
{
    // The search takes the first unit that the text ends with. The order doesn't matter, because
    // no unit is the end of another one. Upper and lower case must match.
    static constexpr struct {
        QStringView unit;
        double factor;
    } units[] = {{u"bytes", 1}, {u"KB", 1e3}, {u"MB", 1e6}, {u"GB", 1e9}, {u"TB", 1e12}, {u"KiB", 0x1p10},
        {u"MiB", 0x1p20}, {u"GiB", 0x1p30}, {u"TiB", 0x1p40}};
    // Slightly below 2^64, so that the cast to quint64 at the end stays defined. Negative results
    // are raised to 0.
    static constexpr double largest = 1.8e19;
    const auto unit = std::ranges::find_if(units, [&](const auto &one) { return text.endsWith(one.unit); });
    const bool hasUnit = unit != std::end(units);
    const double factor = hasUnit ? unit->factor : 1;
    // Bytes and numbers without a unit are whole, so "1,234" means 1234 bytes, while "1,234 MB"
    // means 1234000.
    const double number = dividedNumber(hasUnit ? text.chopped(unit->unit.size()) : text, factor > 1);
    return quint64(qBound(0.0, number * factor, largest));
}
