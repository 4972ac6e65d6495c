#pragma once

#include <QString>

// The names that stored searches use instead of numbers. Numbers without a name return null. Upper and lower
// case don't matter in names, and unknown names return 0.
QString findQueryGetStringFromKind(quint16 kind);
quint16 findQueryGetKindFromString(const QString &name);
QString findQueryGetStringFromComparison(quint16 kind, quint16 comparison);
quint16 findQueryGetComparisonFromString(quint16 kind, const QString &name);
QString findQueryGetSourceSeletionAsString(qint16 source);
qint16 findQueryGetSelectionFromString(const QString &name);
QString findQueryGetStringFromFindKind(qint16 fileKind);
qint16 findQueryGetFindKindFromString(const QString &name);
QString findQueryGetStringFromValueClass(quint16 valueClass);
quint16 findQueryGetValueClassFromString(const QString &name);
