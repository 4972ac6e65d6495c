#pragma once

#include "core/base/results.h"
#include "core/values/dates.h"

#include <QStringList>
#include <optional>

// Write individual values to files that are in no catalog: exports, and files from a camera. All of them call
// writeMetadata(). To change several values, call that yourself, because it writes the file only once. 0
// means success: the file then has the value.

// `field` is a MetadataField::writerCode; returns -1 if no field has that code. A list is a text with one
// entry per line.
Result addXMPFieldToFile(const QString &path, const QString &text, int field);
Result writeXMPPlaceInfoToFile(const QString &path, const std::optional<QString> &location,
    const std::optional<QString> &city, const std::optional<QString> &state,
    const std::optional<QString> &country);
Result setXMPRating(const QString &path, int rating);
// Removes the date if all its numbers are 0.
Result setXMPCreationDate(const QString &path, const KVDateTimeRec &date);
Result xmpWriteMultiple(const QString &path, const QString &preset);

enum class ListEdit { Add = 2, Replace = 3, Remove = 4 };
// Return the file's keywords or people after the edit; empty on failure.
std::optional<QStringList> editXMPKeywords(
    const QString &path, const QStringList &keywords, QStringList *hierarchical, ListEdit edit);
std::optional<QStringList> editXMPPersons(const QString &path, const QStringList &people, ListEdit edit);
Result xmpSetPersonList(const QString &path, const QStringList &people);

// Returns all annotations of the file after the edit, each line as name=value.
QString xmpWriterSetCustomField(
    const QString &path, const QString &name, const QString &value, Result *error);
// Writes only annotations whose names people currently use. Main thread only.
QString xmpWriterMergeAnnotations(const QString &path, const QString &lines, Result *error);
