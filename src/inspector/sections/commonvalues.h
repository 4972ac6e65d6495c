#pragma once

#include "catalog/items/itemref.h"
#include "inspector/sections/inspectorfields.h"

#include <QMap>
#include <QStringList>
#include <functional>

// A text that is the same for all items or differs.
struct CommonText {
    QString text; // the text of the first item
    bool isMixed = false;
    bool isKnown = false; // true if at least one item was read

    void add(const QString &next, Qt::CaseSensitivity sensitivity);
    void add(const CommonText &next, Qt::CaseSensitivity sensitivity);
};

// What the selected items have in common. Each item is read only once.
struct CommonValues {
    quint64 size = 0; // total size
    qint64 duration = 0; // in seconds
    quint16 labels = 0; // one bit for each label that occurs
    bool allAreEditable = true, someAreEditable = false;
    bool someAreOnline = false, someTakeXmp = false; // only counts files that aren't in archives
    CommonText comment;
    QMap<VXInspectorFieldTag, CommonText> texts; // texts of XMP fields and of catalogs
    QMap<QString, CommonText> annotations; // by their names in the database
    // The first different values, as suggestions while people type.
    QMap<QString, QStringList> annotationValues;
    QStringList tags, keywords, people; // without repetitions
};

// Uses all cores. Can be called from any thread. If it's interrupted, it returns what it has so far.
CommonValues commonValues(
    const ItemList &items, const QStringList &annotationNames, const std::function<bool()> &isWanted);
