/*
 * Reads and writes settings by key, converting whatever type is stored to the type asked for, and
 * builds labels, extra fields and serial numbers on top of that. Getters fetch a variant from the
 * shared user defaults and pass it through the conversion helpers; setters store directly. Label
 * and serial number functions use the declared preferences instead, whose reads and writes come
 * back through the manager's key functions. A lock guards only the handing out of serial numbers.
 */
#include "core/preferences/preferences.h"

#include "core/preferences/coreprefs.h"
#include "core/preferences/preferencevalues.h"

#include <QStandardPaths>

static UserDefaults &defaults()
{
    return UserDefaults::standard();
}

// Numbers have 32 bits: -1 is stored as 4294967295 and read as -1. Larger numbers are limited.
static qint32 narrowed(qint64 number)
{
    // Only numbers above 4294967295 are limited, to 2147483647. Those from 2147483648 up to that
    // bound pass on to the cast below and become negative, which restores stored negative numbers.
    if (number > qint64(std::numeric_limits<quint32>::max()))
        return std::numeric_limits<qint32>::max();
    return qint32(std::max(number, qint64(std::numeric_limits<qint32>::min())));
}

// Keeps "empty" apart from "missing", since callers test for null.
static QString notNull(const QString &text)
{
    return text.isNull() ? QString("") : text;
}

VXPrefsManager &VXPrefsManager::singleton()
{
    static auto *manager = new VXPrefsManager; // never freed: threads may ask during exit
    return *manager;
}

bool VXPrefsManager::hasValueForKey(const QString &key) const
{
    return defaults().value(key).isValid();
}

void VXPrefsManager::savePrefs()
{
    defaults().synchronize();
}

QString VXPrefsManager::usersDocumentsFolder() const
{
    return QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation);
}

qint32 VXPrefsManager::prefGetNumber(const QString &key, qint32 defaultValue) const
{
    const std::optional<qint64> number = integerOf(defaults().value(key));
    return number ? narrowed(*number) : defaultValue;
}

// The comparison is unsigned, so with a range of 6 to 96 a stored -1 becomes 4294967295 and gives
// the default. Both limits must therefore be zero or more. The default itself may lie outside the
// range.
qint32 VXPrefsManager::prefGetNumber(
    const QString &key, qint32 defaultValue, qint32 minValue, qint32 maxValue) const
{
    const auto number = quint32(prefGetNumber(key, defaultValue));
    return number >= quint32(minValue) && number <= quint32(maxValue) ? qint32(number) : defaultValue;
}

quint64 VXPrefsManager::prefGetUInt64(const QString &key) const
{
    return quint64(integerOf(defaults().value(key)).value_or(0));
}

double VXPrefsManager::prefGetDouble(const QString &key, double defaultValue) const
{
    return doubleOf(defaults().value(key)).value_or(defaultValue);
}

bool VXPrefsManager::prefGetBOOL(const QString &key, bool defaultValue) const
{
    const QVariant value = defaults().value(key);
    // The default applies only if there is no value at all: a stored "NO" gives false even when
    // the default is true.
    return value.isValid() ? truthOf(value) : defaultValue;
}

QString VXPrefsManager::getStringForKey(const QString &key) const
{
    const QVariant value = defaults().value(key);
    return value.isValid() ? notNull(value.toString()) : QString();
}

QString VXPrefsManager::getStringForKeyNotNULL(const QString &key) const
{
    return notNull(getStringForKey(key));
}

QVariantList VXPrefsManager::copyArrayForKey(const QString &key) const
{
    return defaults().value(key).toList();
}

QVariantMap VXPrefsManager::dictForKey(const QString &key) const
{
    return defaults().value(key).toMap();
}

std::optional<RgbColor> VXPrefsManager::prefGetColor(const QString &key) const
{
    return RgbColor::fromText(getStringForKey(key));
}

void VXPrefsManager::prefSetNumber(quint32 value, const QString &key)
{
    // Widened from unsigned, so the settings hold a positive number that narrowed() can map back.
    defaults().set(key, quint64(value));
}

void VXPrefsManager::prefSetDouble(double value, const QString &key)
{
    defaults().set(key, value);
}

void VXPrefsManager::prefSetBOOL(bool value, const QString &key)
{
    defaults().set(key, value);
}

void VXPrefsManager::setString(const QString &text, const QString &key)
{
    // Null leaves the stored value untouched; an empty text replaces it.
    if (!text.isNull())
        defaults().set(key, text);
}

void VXPrefsManager::setValue(const QVariant &value, const QString &key)
{
    defaults().set(key, value);
}

void VXPrefsManager::prefSetColor(const RgbColor &color, const QString &key)
{
    defaults().set(key, color.toText());
}

QString VXPrefsManager::getLabelName(int index) const
{
    return index == 0 ? "-" : Prefs::labelName(index).get();
}

void VXPrefsManager::setLabelName(const QString &name, int index)
{
    if (!name.isNull())
        Prefs::labelName(index).set(name);
}

std::optional<RgbColor> VXPrefsManager::labelColor(int index) const
{
    // Label 0 and numbers out of range have no color, so the preference is never asked for one.
    if (index < 1 || index > Prefs::labelCount)
        return {};
    return Prefs::labelColor(index).get();
}

// Unlike labelColor(), this doesn't check the index, so pass 1 to 15.
void VXPrefsManager::setLabelColor(const RgbColor &color, int index)
{
    Prefs::labelColor(index).set(color);
}

QColor VXPrefsManager::labelColorForIndex(int index) const
{
    if (!Prefs::useColorLabels.get())
        return {};
    const std::optional<RgbColor> color = labelColor(index);
    return color ? color->toQColor() : QColor();
}

QString VXPrefsManager::getExtraFieldName(int index) const
{
    return Prefs::extraFieldName(index).get();
}

QString VXPrefsManager::prefCopyNewCatalogSerialNumber(const IsTaken &isTaken)
{
    // Held from reading the next number until storing its successor, so two threads can't get the
    // same one. `isTaken` runs under this lock and must not ask for a serial number itself,
    // because the mutex isn't recursive.
    std::lock_guard lock(m_serialNumbers);
    qint32 number = Prefs::nextSerial.get();
    if (number == 0)
        return "";
    QString text;
    do {
        text = Prefs::serialPrefix.get() + QString::number(number) + Prefs::serialSuffix.get();
        // Counts on even when the number is taken: starting at 41 with 41 taken, this returns 42
        // and stores 43. The unsigned addition avoids signed overflow at 2147483647.
        number = qint32(quint32(number) + 1);
    } while (isTaken && isTaken(text));
    Prefs::nextSerial.set(number);
    return text;
}

QString prefGetLabelName(int index)
{
    return VXPrefsManager::singleton().getLabelName(index);
}

void prefSetLabelName(int index, const QString &name)
{
    // The method takes its arguments in the opposite order.
    VXPrefsManager::singleton().setLabelName(name, index);
}

QString prefGetExtraFieldName(int index)
{
    return VXPrefsManager::singleton().getExtraFieldName(index);
}

QString prefCopyNewCatalogSerialNumber(const VXPrefsManager::IsTaken &isTaken)
{
    return VXPrefsManager::singleton().prefCopyNewCatalogSerialNumber(isTaken);
}
