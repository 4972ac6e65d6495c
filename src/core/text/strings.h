#pragma once

#include <QString>
#include <optional>

// Text between strings and the bytes of catalogues and foreign files. A null string means "no text" and
// differs from an empty one.
QString PMRStringCreateUUID(); // upper case, 36 characters
bool PMRStringIsNumberString(const QString &s);
qsizetype PMRStringCountCharacter(const QString &s, QChar c);

QString PMRStringFromPString(const quint8 *lengthPrefixed);
QString PMRStringFromUTF8(QByteArrayView bytes); // UTF-8, else MacRoman; null for no bytes
QString PMRStringFromMacRoman(QByteArrayView bytes); // null for no bytes
QString PMRStringFromUTF16(const char16_t *units, qsizetype count);

// UTF-8 without terminator, ending at the first NUL character. With a maximum a character may be cut.
QByteArray PMRStringGetUTF8Bytes(const QString &s);
QByteArray PMRStringGetUTF8BytesMaxLength(const QString &s, qsizetype maximum);
QByteArray cutUtf8(const QByteArray &utf8, qsizetype maximum); // at a whole character
bool isValidUtf8(QByteArrayView bytes);

// New code compares and searches what people wrote with these, and keys, suffixes and other literal text with
// QString's own functions.
// Non-literal: composed and decomposed letters compare equal. -1, 0 or 1; null before everything.
int PMRStringCompare(const QString &a, const QString &b, bool caseSensitive);
qsizetype PMRStringPosition(const QString &s, const QString &pattern, qsizetype start, bool caseSensitive);
qsizetype PMRStringPositionUltraFast(const QString &s, const QString &pattern, qsizetype start);
bool PMRStringContains(const QString &s, const QString &pattern, bool caseSensitive);
bool PMRStringBeginsWith(const QString &s, const QString &prefix, bool caseSensitive);
bool PMRStringEndsWith(const QString &s, const QString &suffix, bool caseSensitive);
// Whether this character belongs to the letter before it: an accent, a kana voicing mark or the rest of
// a Hangul syllable. The vowel signs and tone marks of other scripts are letters to those who search.
bool PMRStringContinuesLetter(QChar c);
bool PMRStringEndsWithEitherCString(const QString &s, const char *one, const char *other, int count);

QString PMRStringReplaceCharacter(const QString &s, char from, char to);

// The number that outside text begins with: blanks, a sign, digits; empty when there is none. The locale
// never counts. New code uses leadingNumber() and leadingDouble(); the PMR functions answer 0 for none.
std::optional<qint64> leadingNumber(QStringView text);
std::optional<double> leadingDouble(QStringView text);
qint32 PMRStringGetIntValue(const QString &s);
qint64 PMRStringGetLongLongValue(const QString &s);
double PMRStringGetDoubleValue(const QString &s);
