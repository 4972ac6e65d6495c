#pragma once

#include <QString>

// Whether sizes use steps of 1000 (KB, MB) or 1024 (KiB, MiB). pmrStringInitString() sets this from the
// preferences.
void setKiloIs1000(bool decimal);

QString PMRStringMakeUInt64String(quint64 n);
QString PMRStringMakeGroupedNumberString(quint64 n);
QString PMRStringMakeByteCountString(quint64 n);
QString PMRStringMakeFullSizeString(quint64 n);
QString PMRStringMakeSizeString(quint64 n);
QString PMRStringMakeSizeWithByteCountString(quint64 n);
QString makeSmallSizeString(quint64 n);
QString PMRStringMakeDurationString(quint32 seconds);

QString PMRStringCreateURLEscaped(const QString &s);
QString PMRStringCreateURLUnescaped(const QString &s);

QString PMRStringStripExtension(const QString &name);
QString PMRStringGetItemPath(const QString &text, QChar separator);
QString PMRStringGetItemName(const QString &text, QChar separator);
