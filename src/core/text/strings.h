#pragma once

#include <QString>
#include <optional>

// Conversions between strings and the bytes in catalogs and other programs' files. A null string means "no
// text", which is different from an empty one.
QString PMRStringCreateUUID(); // upper case, 36 characters
bool PMRStringIsNumberString(const QString &s);
qsizetype PMRStringCountCharacter(const QString &s, QChar c);

QString PMRStringFromPString(const quint8 *lengthPrefixed);
QString PMRStringFromUTF8(QByteArrayView bytes); // tries UTF-8, then MacRoman; null for no bytes
QString PMRStringFromMacRoman(QByteArrayView bytes); // null for no bytes
QString PMRStringFromUTF16(const char16_t *units, qsizetype count);

// UTF-8 without a terminator, up to the first NUL character. A maximum length can cut through a character.
QByteArray PMRStringGetUTF8Bytes(const QString &s);
QByteArray PMRStringGetUTF8BytesMaxLength(const QString &s, qsizetype maximum);
QByteArray cutUtf8(const QByteArray &utf8, qsizetype maximum); // cuts only between characters
bool isValidUtf8(QByteArrayView bytes);

// In new code, use these to compare and search what people wrote. For keys, suffixes and other fixed text,
// use QString's own functions.
// Composed and decomposed letters are equal. Returns -1, 0 or 1; null comes before everything else.
int PMRStringCompare(const QString &a, const QString &b, bool caseSensitive);
qsizetype PMRStringPosition(const QString &s, const QString &pattern, qsizetype start, bool caseSensitive);
qsizetype PMRStringPositionUltraFast(const QString &s, const QString &pattern, qsizetype start);
bool PMRStringContains(const QString &s, const QString &pattern, bool caseSensitive);
bool PMRStringBeginsWith(const QString &s, const QString &prefix, bool caseSensitive);
bool PMRStringEndsWith(const QString &s, const QString &suffix, bool caseSensitive);
// Whether this character is part of the letter before it: an accent, a kana voicing mark or the rest of a
// Hangul syllable. Vowel signs and tone marks of other scripts count as letters of their own, because people
// search for them.
bool PMRStringContinuesLetter(QChar c);
bool PMRStringEndsWithEitherCString(const QString &s, const char *one, const char *other, int count);

QString PMRStringReplaceCharacter(const QString &s, char from, char to);

// The number at the beginning of a text from outside: optional spaces and sign, then digits. Empty if there
// is none. Never depends on the locale. In new code, use leadingNumber() and leadingDouble(); the PMR
// functions return 0 if there is no number.
std::optional<qint64> leadingNumber(QStringView text);
std::optional<double> leadingDouble(QStringView text);
qint32 PMRStringGetIntValue(const QString &s);
qint64 PMRStringGetLongLongValue(const QString &s);
double PMRStringGetDoubleValue(const QString &s);
// For numbers that people type: turns Arabic and all other digits into 0 to 9, and the Arabic decimal sign
// into a point.
QString withPlainDigits(QStringView typed);
