#pragma once

#include "core/values/rgbcolor.h"

#include <QObject>
#include <QStringList>
#include <QVariant>
#include <functional>
#include <limits>
#include <type_traits>

// The part of a preference that doesn't depend on the type of its value. Safe on any thread.
class AnyPref {
public:
    const QString &key() const { return m_key; }
    bool isStored() const; // false while the default is used
    void reset() const; // back to the default
    // Calls `changed` after this program changed the value, on the thread that changed it, until the owner is
    // deleted.
    void observe(QObject *owner, std::function<void()> changed) const;

protected:
    explicit AnyPref(QString key)
        : m_key(std::move(key))
    {
    }

    // A pair of functions for each type that can be stored.
    bool read(bool byDefault) const;
    void write(bool value) const;
    int read(int byDefault) const;
    void write(int value) const;
    double read(double byDefault) const;
    void write(double value) const;
    QString read(const QString &byDefault) const;
    void write(const QString &value) const;
    QByteArray read(const QByteArray &byDefault) const;
    void write(const QByteArray &value) const;
    QStringList read(const QStringList &byDefault) const;
    void write(const QStringList &value) const;
    QVariantList read(const QVariantList &byDefault) const;
    void write(const QVariantList &value) const;
    QVariantMap read(const QVariantMap &byDefault) const;
    void write(const QVariantMap &value) const;
    RgbColor read(const RgbColor &byDefault) const;
    void write(const RgbColor &value) const;

private:
    QString m_key;
};

// A preference: its key, its default and, for a number or an enum, the allowed range. Declare each preference
// once, in the folder that owns it. The object doesn't contain the value, so you can copy it freely.
//
//     inline const Pref<int> viewTextSize{"gViewTextSize", 13, {6, 96}};
template <typename T>
class Pref : public AnyPref {
    static constexpr bool isWhole = std::is_same_v<T, int> || std::is_enum_v<T>;
    using Stored = std::conditional_t<isWhole, int, T>;
    using Limit = std::conditional_t<isWhole, T, int>;

public:
    struct Range {
        Limit least, most;
    };

    explicit Pref(QString key, T byDefault = {})
        : AnyPref(std::move(key))
        , m_default(std::move(byDefault))
    {
    }
    Pref(QString key, T byDefault, Range range) requires isWhole : AnyPref(std::move(key)),
                                                                   m_default(byDefault),
                                                                   m_least(int(range.least)),
                                                                   m_most(int(range.most))
    {
    }

    // Returns the default if the stored number is outside the range.
    T get() const
    {
        Stored value = read(Stored(m_default));
        if constexpr (isWhole) {
            if (value < m_least || value > m_most)
                return m_default;
        }
        return T(std::move(value));
    }
    void set(const T &value) const { write(Stored(value)); }

    // Calls `use` with the value, now and after each change.
    void follow(QObject *owner, std::function<void(T)> use) const
    {
        use(get());
        observe(owner, [pref = *this, use = std::move(use)] { use(pref.get()); });
    }

    const T &byDefault() const { return m_default; }
    Range range() const requires isWhole { return {T(m_least), T(m_most)}; }

private:
    T m_default;
    int m_least = std::numeric_limits<int>::min();
    int m_most = std::numeric_limits<int>::max();
};
