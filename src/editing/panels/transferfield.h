#pragma once

#include "catalog/items/itemchange.h"

// A text or a list of an item that people can transfer into another one.
class TransferField {
public:
    enum class Kind { Text, List };

    static QList<TransferField> all(); // with the annotations of the database

    // As TavTaggerCache calls it: by its getter, or an annotation by its name.
    const QString &name() const { return m_name; }
    const QString &title() const { return m_title; }
    bool canBeTarget() const; // renaming is another matter
    bool liesBesideMetadata() const; // tags and comments are written after all else
    bool isWrittenWhole() const { return m_kind == Kind::Text; }

    QStringList value(const VextalItem &item) const; // a text as one entry; empty without a value
    // As the other field takes it: a list gets the entries of a text, and those of another list as they are.
    QStringList valueFor(const TransferField &target, const VextalItem &item) const;
    // Lists keep what others have added since: `former` is what goes.
    void put(const QStringList &value, const QStringList &former, ItemChange &change) const;
    QStringList combined(const QStringList &former, const QStringList &added, bool replaces) const;

    bool holds(const VextalItem &item, const QStringList &value) const;

private:
    TransferField(const QString &name, const QString &title, Kind kind, int code = -1);
    ListChange *listIn(ItemChange &change) const;

    QString m_name, m_title;
    Kind m_kind;
    int m_code; // MetadataField::code; -1: none of the table
};
