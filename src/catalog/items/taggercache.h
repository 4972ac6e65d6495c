#pragma once

#include <QStringList>

// What people typed into a field before, the latest first, to complete it the next time. A field is named by
// its MetadataField::getter, an annotation by its own name. Main thread.
class TavTaggerCache {
public:
    static TavTaggerCache &sharedController();

    void setNewFieldValue(const QString &text, const QString &field); // of two characters or more
    QStringList copyFieldValues(const QString &field) const;
    QStringList copyCompletions(const QString &typed, const QString &field) const; // those that contain it
};
