/*
 * Expands percent placeholders in one pass from left to right. formatText() copies ordinary
 * characters and has readPlaceholder() parse what follows a percent sign. valueText() then turns
 * the next argument into text, and padded() brings it to the width. Finished text is not scanned
 * again, so percent signs inside values stay as they are. Surplus arguments are ignored.
 */
#include "core/base/format.h"

#include "core/base/userlocale.h"

// A placeholder in a text: %[-][0]['][width][.precision][length]conversion
struct Placeholder {
    bool left = false;
    bool zeros = false;
    bool asPeopleWrite = false; // "'": in people's locale
    int width = 0;
    int precision = -1;
    char16_t conversion = 0;
    qsizetype length = 0; // includes the percent sign; 0: there is no placeholder here
};

static constexpr int maxWidth = 99;

// Leaves `at` on the first character that isn't a digit; without digits the result is 0. The limit
// applies at each step, so long numbers can't overflow: "250" gives 2, 25, 99.
static int readNumber(QStringView text, qsizetype &at)
{
    int number = 0;
    for (; at < text.size() && text[at] >= u'0' && text[at] <= u'9'; ++at)
        number = qMin(maxWidth, number * 10 + text[at].unicode() - '0');
    return number;
}

// For "%02i" this gives zeros, width 2, conversion 'i' and length 4.
static Placeholder readPlaceholder(QStringView text) // `text` begins with the percent sign
{
    Placeholder found;
    qsizetype at = 1;
    for (; at < text.size() && QStringView(u"-0'").contains(text[at]); ++at)
        (text[at] == u'-' ? found.left : text[at] == u'0' ? found.zeros : found.asPeopleWrite) = true;
    found.width = readNumber(text, at);
    if (at < text.size() && text[at] == u'.')
        found.precision = readNumber(text, ++at);
    // Length letters have no effect, because the QVariant knows the size of its number.
    while (at < text.size() && QStringView(u"hlq").contains(text[at]))
        ++at;
    if (at == text.size() || !QStringView(u"@diuxXcfs").contains(text[at]))
        return {};
    found.conversion = text[at].unicode();
    found.length = at + 1;
    return found;
}

static bool isUnsigned(const QVariant &value)
{
    const int type = value.typeId();
    return type == QMetaType::UInt || type == QMetaType::ULongLong;
}

static QString wholeNumber(const QVariant &value, const QLocale &locale)
{
    // Large unsigned 64-bit values don't fit in a signed number and would come out negative.
    return isUnsigned(value) ? locale.toString(value.toULongLong()) : locale.toString(value.toLongLong());
}

static QString hexadecimal(const QVariant &value)
{
    // Keeps a negative int at 32 bits: -1 gives "ffffffff", not sixteen digits.
    const bool isInt = value.typeId() == QMetaType::Int;
    return QString::number(isInt ? quint64(value.toUInt()) : value.toULongLong(), 16);
}

static QString character(const QVariant &value)
{
    if (value.typeId() == QMetaType::QChar || value.typeId() == QMetaType::QString)
        return value.toString().left(1);
    const char32_t code = value.toUInt();
    return QString::fromUcs4(&code, 1);
}

static QString valueText(const Placeholder &placeholder, const QVariant &value)
{
    const QLocale locale = placeholder.asPeopleWrite ? userLocale() : QLocale::c();
    switch (placeholder.conversion) {
    case u'@':
    case u's':
        return value.toString();
    case u'c':
        return character(value);
    case u'x':
        return hexadecimal(value);
    case u'X':
        return hexadecimal(value).toUpper();
    case u'f':
        return locale.toString(value.toDouble(), 'f', placeholder.precision < 0 ? 6 : placeholder.precision);
    default:
        return wholeNumber(value, locale);
    }
}

static QString padded(QString text, const Placeholder &placeholder)
{
    // Text that is longer than the width is not cut.
    const qsizetype missing = placeholder.width - text.size();
    if (missing <= 0)
        return text;
    if (placeholder.left)
        return text + QString(missing, u' ');
    // Zeros go after a minus sign: "-5" with width 4 becomes "-005".
    if (placeholder.zeros)
        return text.insert(text.startsWith(u'-') ? 1 : 0, QString(missing, u'0'));
    return QString(missing, u' ') + text;
}

QString formatText(const QString &format, std::initializer_list<QVariant> arguments)
{
    QString result;
    auto argument = arguments.begin();
    const QStringView text(format);
    for (qsizetype at = 0; at < text.size();) {
        if (text[at] != u'%') {
            result += text[at++];
            continue;
        }
        // Must come before readPlaceholder(), or the second sign of "%%i" would begin a
        // placeholder and use up an argument.
        if (text.sliced(at).startsWith(u"%%")) {
            result += u'%';
            at += 2;
            continue;
        }
        const Placeholder placeholder = readPlaceholder(text.sliced(at));
        // Copies just the percent sign. The rest follows as ordinary text, and no argument is used
        // up.
        if (placeholder.length == 0 || argument == arguments.end()) {
            result += text[at++];
            continue;
        }
        result += padded(valueText(placeholder, *argument++), placeholder);
        at += placeholder.length;
    }
    return result;
}
