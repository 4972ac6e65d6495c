/*
 * Inline helpers that let a test write a catalog item's metadata and a search row in one
 * expression: detail texts are encoded into a field value, and a row maker with a fixed kind
 * chooses a number, date or text row by the type of its second argument.
 */
#pragma once

#include "catalog/records/itemdetails.h"
#include "findcatalogs.h"

// Short ways to write items with metadata, and conditions for them.
using Fields = QMap<quint32, QByteArray>;

inline FindableItem file(const QString &name, const Fields &fields, quint32 flags = 0)
{
    return {.path = name, .flags = flags, .fields = fields};
}

inline QByteArray detailTexts(const QMap<quint16, QString> &texts)
{
    ItemDetails details;
    for (auto text = texts.begin(); text != texts.end(); ++text)
        details.setText(text.key(), *text);
    return details.encode();
}

inline TMTime minutes(const QDateTime &date)
{
    return convCFDateRefToTamblorTime(date);
}

// Makes rows of the same kind.
struct Rows {
    quint16 kind;
    findQueryRow operator()(quint16 comparison) const { return numberRow(kind, comparison, 0); }
    findQueryRow operator()(quint16 comparison, int number) const
    {
        return numberRow(kind, comparison, number);
    }
    findQueryRow operator()(quint16 comparison, const QDateTime &date) const
    {
        return dateRow(kind, comparison, date);
    }
    // value2 is overwritten in any case: without second it becomes a null string.
    findQueryRow operator()(quint16 comparison, const QString &text, const QString &second = {}) const
    {
        findQueryRow row = textRow(kind, comparison, text);
        row.value2 = second;
        return row;
    }
};
