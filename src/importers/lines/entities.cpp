/*
 * Replaces XML entities by their characters in one pass from left to right. An ampersand that
 * begins no known entity stays in the text. Decoded text isn't searched again, so "&amp;lt;"
 * becomes "&lt;" and not "<".
 */
#include "importers/lines/entities.h"

static QString characterOf(QStringView entity)
{
    static constexpr struct {
        QStringView name;
        char16_t character;
    } named[] = {{u"amp", u'&'}, {u"lt", u'<'}, {u"gt", u'>'}, {u"quot", u'"'}, {u"apos", u'\''}};
    for (const auto &[name, character] : named) {
        if (entity == name)
            return QChar(character);
    }
    if (!entity.startsWith('#'))
        return {};
    const bool isHex = entity.startsWith(u"#x");
    bool isNumber = false;
    const char32_t code = entity.sliced(isHex ? 2 : 1).toUInt(&isNumber, isHex ? 16 : 10);
    // The null string returned for 0, surrogates and numbers that are too large makes the caller
    // keep the written text.
    const bool isCharacter =
        isNumber && code > 0 && code <= QChar::LastValidCodePoint && !QChar::isSurrogate(code);
    return isCharacter ? QString::fromUcs4(&code, 1) : QString();
}

QString withoutEntities(const QString &value)
{
    // Counts the ampersand and the semicolon: "&#1114111;" and "&#x10FFFF;", the highest code
    // point, have 10 characters.
    constexpr qsizetype longestEntity = 10;
    qsizetype at = value.indexOf('&');
    if (at < 0)
        return value;
    QString text;
    qsizetype copied = 0;
    for (; at >= 0; at = value.indexOf('&', at + 1)) {
        const qsizetype end =
            QStringView(value).sliced(at).first(qMin(longestEntity, value.size() - at)).indexOf(';');
        const QString character =
            end < 0 ? QString() : characterOf(QStringView(value).sliced(at + 1, end - 1));
        if (character.isNull())
            continue;
        text.append(QStringView(value).sliced(copied, at - copied)).append(character);
        copied = at + end + 1;
    }
    return text.append(QStringView(value).sliced(copied));
}
