/*
 * Converts stored variants to whole numbers, real numbers and truth values, accepting text as well
 * as native types. Text always gives a number, with 0 when it has no leading digits. The number
 * functions return nothing only for types such as lists, which lets the caller use its default;
 * the truth function has no such result and gives false.
 */
#include "core/preferences/preferencevalues.h"

#include "core/text/strings.h"

#include <limits>

static const QString storedTrue = "true"; // as written to the settings file

static bool isText(const QVariant &value)
{
    return value.typeId() == QMetaType::QString;
}

static bool isReal(const QVariant &value)
{
    return value.typeId() == QMetaType::Double || value.typeId() == QMetaType::Float;
}

static bool isWhole(const QVariant &value)
{
    switch (value.typeId()) {
    // Bool counts as a number, so true reads as 1.
    case QMetaType::Bool:
    case QMetaType::Int:
    case QMetaType::UInt:
    case QMetaType::LongLong:
    case QMetaType::ULongLong:
    case QMetaType::Long:
    case QMetaType::ULong:
    case QMetaType::Short:
    case QMetaType::UShort:
        return true;
    default:
        return false;
    }
}

// Cuts off the fraction. QVariant would round.
static qint64 wholePart(double number)
{
    // Slightly below the largest qint64, because converting a double outside that range is
    // undefined. NaN has no order and can't be bounded, so it becomes 0. Otherwise 2.9 gives 2 and
    // -2.9 gives -2.
    constexpr double limit = 9.2e18;
    return qIsNaN(number) ? 0 : qint64(qBound(-limit, number, limit));
}

std::optional<qint64> integerOf(const QVariant &value)
{
    // The exact text "true" is checked first because it has no digits and would otherwise read as
    // 0.
    if (isText(value))
        return value.toString() == storedTrue ? 1 : leadingNumber(value.toString()).value_or(0);
    if (isReal(value))
        return wholePart(value.toDouble());
    return isWhole(value) ? std::optional(value.toLongLong()) : std::nullopt;
}

std::optional<double> doubleOf(const QVariant &value)
{
    if (isText(value))
        return value.toString() == storedTrue ? 1 : leadingDouble(value.toString()).value_or(0);
    return isReal(value) || isWhole(value) ? std::optional(value.toDouble()) : std::nullopt;
}

bool truthOf(const QVariant &value)
{
    if (!isText(value))
        return doubleOf(value).value_or(0) != 0;
    const QString text = value.toString().trimmed();
    if (text.startsWith('y', Qt::CaseInsensitive) || text.startsWith('t', Qt::CaseInsensitive))
        return true;
    // Read as a real number, so "0.5" is true; a whole number would cut it to 0.
    return leadingDouble(text).value_or(0) != 0;
}
