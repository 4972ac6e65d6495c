/*
 * Connects the typed read and write overloads of a preference to the shared settings, where the
 * key is the only link to the value. Most overloads go through the preferences manager, which
 * converts stored text; bytes are read directly from the user defaults, as are presence, removal
 * and observation. Each read falls back to the default passed in, so a missing value is never
 * written back.
 */
#include "core/preferences/pref.h"

#include "core/preferences/preferences.h"

static VXPrefsManager &manager()
{
    return VXPrefsManager::singleton();
}

// Registered defaults don't count here, unlike in hasValueForKey().
bool AnyPref::isStored() const
{
    return UserDefaults::standard().hasStored(m_key);
}

void AnyPref::reset() const
{
    UserDefaults::standard().remove(m_key);
}

void AnyPref::observe(QObject *owner, std::function<void()> changed) const
{
    UserDefaults::standard().observe(m_key, owner, std::move(changed));
}

bool AnyPref::read(bool byDefault) const
{
    return manager().prefGetBOOL(m_key, byDefault);
}

void AnyPref::write(bool value) const
{
    manager().prefSetBOOL(value, m_key);
}

int AnyPref::read(int byDefault) const
{
    return manager().prefGetNumber(m_key, byDefault);
}

void AnyPref::write(int value) const
{
    // The cast keeps the bits: -1 is stored as 4294967295, and prefGetNumber() turns it back into
    // -1.
    manager().prefSetNumber(quint32(value), m_key);
}

double AnyPref::read(double byDefault) const
{
    return manager().prefGetDouble(m_key, byDefault);
}

void AnyPref::write(double value) const
{
    manager().prefSetDouble(value, m_key);
}

QString AnyPref::read(const QString &byDefault) const
{
    const QString text = manager().getStringForKey(m_key);
    // Null means missing, while an empty text is a real value and must not be replaced by the
    // default.
    return text.isNull() ? byDefault : text;
}

void AnyPref::write(const QString &value) const
{
    // setString() ignores null, which would leave the old value in place, so null is stored as an
    // empty text.
    manager().setString(value.isNull() ? QString("") : value, m_key);
}

QByteArray AnyPref::read(const QByteArray &byDefault) const
{
    const QVariant stored = UserDefaults::standard().value(m_key);
    // No conversion from text here: a value of another type gives the default.
    return stored.typeId() == QMetaType::QByteArray ? stored.toByteArray() : byDefault;
}

void AnyPref::write(const QByteArray &value) const
{
    manager().setValue(value, m_key);
}

QStringList AnyPref::read(const QStringList &byDefault) const
{
    // Checking for the key first keeps a stored empty list distinct from a missing one, which
    // gives the default.
    return manager().hasValueForKey(m_key) ? QVariant(manager().copyArrayForKey(m_key)).toStringList()
                                           : byDefault;
}

void AnyPref::write(const QStringList &value) const
{
    manager().setValue(value, m_key);
}

QVariantList AnyPref::read(const QVariantList &byDefault) const
{
    return manager().hasValueForKey(m_key) ? manager().copyArrayForKey(m_key) : byDefault;
}

void AnyPref::write(const QVariantList &value) const
{
    manager().setValue(value, m_key);
}

QVariantMap AnyPref::read(const QVariantMap &byDefault) const
{
    return manager().hasValueForKey(m_key) ? manager().dictForKey(m_key) : byDefault;
}

void AnyPref::write(const QVariantMap &value) const
{
    manager().setValue(value, m_key);
}

RgbColor AnyPref::read(const RgbColor &byDefault) const
{
    // The default also replaces a stored text that can't be parsed as a color.
    return manager().prefGetColor(m_key).value_or(byDefault);
}

void AnyPref::write(const RgbColor &value) const
{
    manager().prefSetColor(value, m_key);
}
