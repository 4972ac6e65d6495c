#pragma once

#include <QString>

// The names under which searches are stored: smart folders and preferences hold them. A number without a name
// answers null. Names are read without regard to letter case; an unknown one reads as 0.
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
