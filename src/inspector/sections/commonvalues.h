#pragma once

#include "catalog/items/itemref.h"
#include "inspector/sections/inspectorfields.h"

#include <QMap>
#include <QStringList>
#include <functional>

// A text that items have or have not in common.
struct CommonText {
    QString text; // of the first item
    bool isMixed = false;
    bool isKnown = false; // at least one item was looked at

    void add(const QString &next, Qt::CaseSensitivity sensitivity);
    void add(const CommonText &next, Qt::CaseSensitivity sensitivity);
};

// What the selected items say together, each of them read once.
struct CommonValues {
    quint64 size = 0; // of all
    qint64 duration = 0; // in seconds
    quint16 labels = 0; // a bit for each that is there
    bool allAreEditable = true, someAreEditable = false;
    bool someAreOnline = false, someTakeXmp = false; // files outside of archives
    CommonText comment;
    QMap<VXInspectorFieldTag, CommonText> texts; // of the XMP fields, and of catalogues
    QMap<QString, CommonText> annotations; // by the names of the database
    QMap<QString, QStringList> annotationValues; // the first different ones, to complete what is typed
    QStringList tags, keywords, people; // each once
};

// On all cores; any thread. What it has by the time that nobody wants it any more.
CommonValues commonValues(
    const ItemList &items, const QStringList &annotationNames, const std::function<bool()> &isWanted);
