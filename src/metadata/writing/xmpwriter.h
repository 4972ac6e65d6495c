#pragma once

#include "core/base/results.h"
#include "core/values/dates.h"

#include <QStringList>
#include <optional>

// Single values for files that are in no catalogue: exports, and what comes from a camera. All of them are
// writeMetadata(); whoever changes several values calls that, which writes once.
// 0 is success; then the file holds the value.

// `field` is MetadataField::writerCode; -1 for a code that none has. Lists are texts with an entry a line.
Result addXMPFieldToFile(const QString &path, const QString &text, int field);
Result writeXMPPlaceInfoToFile(const QString &path, const std::optional<QString> &location,
    const std::optional<QString> &city, const std::optional<QString> &state,
    const std::optional<QString> &country);
Result setXMPRating(const QString &path, int rating);
Result setXMPCreationDate(const QString &path, const KVDateTimeRec &date); // all 0 removes it
Result xmpWriteMultiple(const QString &path, const QString &preset);

enum class ListEdit { Add = 2, Replace = 3, Remove = 4 };
// The file's keywords afterwards; empty on failure.
std::optional<QStringList> editXMPKeywords(
    const QString &path, const QStringList &keywords, QStringList *hierarchical, ListEdit edit);
std::optional<QStringList> editXMPPersons(const QString &path, const QStringList &people, ListEdit edit);
Result xmpSetPersonList(const QString &path, const QStringList &people);

// All annotations of the file afterwards, lines of a name, "=" and a value.
QString xmpWriterSetCustomField(
    const QString &path, const QString &name, const QString &value, Result *error);
// Only those whose names people use now. Main thread.
QString xmpWriterMergeAnnotations(const QString &path, const QString &lines, Result *error);
