#pragma once

#include <QStringList>

// Remembers what people have typed into each field, so it can complete their typing. The latest text comes
// first. Fields are named by MetadataField::getter, or by the name of an annotation. Main thread.
class TavTaggerCache {
public:
    static TavTaggerCache &sharedController();

    void setNewFieldValue(const QString &text, const QString &field); // ignores texts with a single character
    QStringList copyFieldValues(const QString &field) const;
    // Texts that contain `typed`.
    QStringList copyCompletions(const QString &typed, const QString &field) const;
};
