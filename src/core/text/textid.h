#pragma once

#include "core/base/format.h"

#include <QStringView>

// A text that people see. Write it as a line in the NAME.texts file of the room that shows it (texttable.h
// explains the format). The build turns each line into a constant in "NAME.texts.h":
//    DeleteItemsQuestion "Delete %'i items?"     Text::DeleteItemsQuestion(count)
//    1100:12 Name "Name"                         Text::Name(), Text::Name.withColon()
// Use a TextID as the type in tables and parameters, and call it to get the text.
class TextID {
public:
    constexpr TextID() = default; // no text: words() is null
    constexpr explicit TextID(const char16_t *key)
        : m_key(key)
    {
    }

    QString operator()() const { return words(); }
    template <typename... Values>
    QString operator()(const Values &...values) const
    {
        return formatText(words(), {QVariant(values)...});
    }
    QString withColon() const;
    QString withEllipsis() const;
    QString words() const; // with unfilled placeholders

    constexpr explicit operator bool() const { return m_key; }
    bool operator==(const TextID &other) const { return QStringView(m_key) == QStringView(other.m_key); }

private:
    const char16_t *m_key = nullptr;
};

// The type of the generated constants. Passing the wrong number of values doesn't compile.
template <int placeholders>
class TextTaking : public TextID {
public:
    using TextID::TextID;

    template <typename... Values>
    QString operator()(const Values &...values) const requires(sizeof...(values) == placeholders)
    {
        return TextID::operator()(values...);
    }
};

// Numbered texts from which a stored code selects one. The first text has code 0:
//    1102:1-32 MediaNames                        Text::MediaNames[code]
class TextRun {
public:
    constexpr TextRun(quint32 table, quint32 first, quint32 last)
        : m_table(table)
        , m_first(first)
        , m_size(last - first + 1)
    {
    }

    constexpr quint32 size() const { return m_size; }
    QString operator[](qint64 code) const; // null outside the run

private:
    quint32 m_table, m_first, m_size;
};
