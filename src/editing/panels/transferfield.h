#pragma once

#include "catalog/changes/itemchange.h"

// A text or list whose value people can transfer to another field.
class TransferField {
public:
    enum class Kind { Text, List };

    static QList<TransferField> all(); // including the database's annotations

    // As used by TavTaggerCache: the name of the getter or annotation.
    const QString &name() const { return m_name; }
    const QString &title() const { return m_title; }
    bool canBeTarget() const; // false for the name, because changing it means renaming the file
    bool liesBesideMetadata() const; // tags and comments are written separately, after everything else
    bool isWrittenWhole() const { return m_kind == Kind::Text; }

    // A text is returned as a single entry; empty if there is no value.
    QStringList value(const VextalItem &item) const;
    // Returns the value in the form that `target` needs. For a list, a text is split into entries.
    QStringList valueFor(const TransferField &target, const VextalItem &item) const;
    // Lists keep entries that were added meanwhile. Only those in `former` are removed.
    void put(const QStringList &value, const QStringList &former, ItemChange &change) const;
    QStringList combined(const QStringList &former, const QStringList &added, bool replaces) const;

    bool holds(const VextalItem &item, const QStringList &value) const;

private:
    TransferField(const QString &name, const QString &title, Kind kind, int code = -1);
    ListChange *listIn(ItemChange &change) const;

    QString m_name, m_title;
    Kind m_kind;
    int m_code; // MetadataField::code, or -1 if the field isn't in that table
};
