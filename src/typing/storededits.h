#pragma once

#include "core/base/results.h"

#include <QStringList>
#include <QVariant>

// What people typed and what may not be saved yet, as a file keeps it until the next start.
struct StoredEdit {
    QString kind; // EditKind::name
    QVariantList items; // see RememberedItems::toStore()
    QStringList before; // what each item said before
    QVariantList typed;
};

// Each database has its own files, because people may start with another one next time. Each run has one of
// them, so that it doesn't replace what an earlier one has left.
QString fileOfUnsavedEdits();
QStringList filesOfEarlierRuns();

Result saveEdits(const QString &path, const QList<StoredEdit> &edits); // without edits, there is no file
Result loadEdits(const QString &path, QList<StoredEdit> *edits); // fails if a kind isn't known
