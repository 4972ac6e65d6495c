/*
 * Escapes text for URLs and turns it back, by way of UTF-8 in both directions. Unescaping collects
 * all bytes before it decodes them, because one character can take several escapes: "%C3%B6" is a
 * single "ö".
 */
#include "core/text/strings.h"
#include "core/text/textformats.h"

#include <QUrl>
#include <charconv>
#include <optional>

QString PMRStringCreateURLEscaped(const QString &s)
{
    // Letters, digits, "-._~" and the signs given here stay. A slash becomes %2F, so this suits
    // parts of a URL, not a whole one.
    return QUrl::toPercentEncoding(s, "!*'()");
}

static std::optional<char> escapedByte(QByteArrayView text) // `text` begins with the percent sign
{
    if (text.size() < 3)
        return {};
    quint8 byte = 0;
    const auto read = std::from_chars(text.data() + 1, text.data() + 3, byte, 16);
    // Both digits must have been read. For "%4G", reading stops after the 4.
    return read.ptr == text.data() + 3 ? std::optional(char(byte)) : std::nullopt;
}

// A percent sign that isn't followed by two digits stays as it is.
QString PMRStringCreateURLUnescaped(const QString &s)
{
    if (!s.contains('%'))
        return s;
    const QByteArray escaped = s.toUtf8();
    QByteArray bytes;
    bytes.reserve(escaped.size());
    for (qsizetype at = 0; at < escaped.size(); ++at) {
        const auto byte = escaped[at] == '%' ? escapedByte(QByteArrayView(escaped).sliced(at)) : std::nullopt;
        bytes.append(byte.value_or(escaped[at]));
        // The loop adds 1 more, which makes 3 for an escape. Results aren't unescaped again:
        // "%2541" gives "%41".
        at += byte ? 2 : 0;
    }
    return PMRStringFromUTF8(bytes);
}
