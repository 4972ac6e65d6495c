#pragma once

#include <QChar>
#include <QString>
#include <QStringList>

// Tests, searches and conversions of texts. Searches return -1 if nothing is found.
// In new code, use PMRStringBeginsWith() and similar functions (core/text/strings.h) for "begins with", "ends
// with" and "contains". These here call them. Use QString::startsWith() instead of
// stringBeginsWithExactlyFAST().
bool stringBeginsWith(const QString &s, const QString &prefix, bool caseSensitive);
bool stringBeginsWithExactlyFAST(const QString &s, const QString &prefix);
bool stringContains(const QString &s, const QString &text, bool caseSensitive);
bool isEqualToString(const QString &s, const QString &text, bool caseSensitive);
bool reallySameName(const QString &s, const QString &text);
bool stringEndsWith(const QString &s, const QString &suffix, bool caseSensitive);
int compareNaturalOrder(const QString &a, const QString &b);
// For sorting long lists. Comparing these keys byte by byte gives the same order as compareNaturalOrder(),
// but much faster. Keys never contain a 0 byte.
QByteArray naturalSortKey(const QString &s);
bool grep(const QString &s, const QString &pattern);
bool isStringNumeric(const QString &s);

int hexValue(const QString &s);
QString stringFromOSType(quint32 code); // the first character is in the lowest byte
QString sha1FromData(QByteArrayView data);
QString stringFromNumberWithThousands(quint32 number);
QString numString(quint32 number, int digits);
QString timeStringForTime(quint64 tenthsOfSeconds);
quint32 secondsFromString(const QString &s);
QString firstWord(const QString &s);
QString stringNoBlanks(const QString &s);
QString searchTagStringNoBlanks(const QString &s);
QString justTheDigits(const QString &s);
QString stringByReplacingReturnsWith(const QString &s, const QString &replacement);
QString stringByRemovingLeadingAndTrailingBlanks(const QString &s);
QString stringByRemovingSingleQuotes(const QString &s);
QString webSearchStringWithBaseURL(const QString &s, const QString &baseURL);
QString annotationFieldName(const QString &s);
QString annotationFieldValue(const QString &s);
int countOccurencesOfString(const QString &s, const QString &text);
QString ratingString(int rating);

QStringList componentLines(const QString &s); // skips empty lines
// For fields in which people can't type line breaks. A QLineEdit keeps those of pasted text.
QString textInOneLine(const QString &text);
QStringList nonEmptyComponentsSeparatedByChar(const QString &s, QChar separator);
QStringList safeArrayFromCommaValues(const QString &s);
QStringList arrayWithNoDuplicateStrings(const QStringList &list);

// A "/" in a displayed name is stored as ":" on disk.
QString feColonNameForString(const QString &shownName);
QString feDisplayStringForColonName(const QString &diskName);

bool isGPSGeotagString(const QString &s);
double getGPSLatitude(const QString &s);
double getGPSLongitude(const QString &s);
