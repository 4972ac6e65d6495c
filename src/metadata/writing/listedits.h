#pragma once

#include "catalog/records/metadatachange.h"

#include <QStringList>

class XmpEdit;
class XmpMeta;

// Entries that differ only in case count as the same.
QStringList editedList(QStringList list, const ListChange &change);

// Programs store these lists in different places in XMP. New entries are added to one of them; removed
// entries are removed from all. `shown` is the list as the program's readers show it. Faces with one of
// `namesThatStay` keep it even if the person is removed.
void editPeople(const XmpMeta &meta, const QStringList &shown, const ListChange &change,
    const QStringList &namesThatStay, XmpEdit &edit);
void editAlbums(const XmpMeta &meta, const QStringList &shown, const ListChange &change, XmpEdit &edit);
// `inherited` are annotations that readers take from elsewhere because this XMP has none.
void editAnnotations(const XmpMeta &meta, const QStringList &inherited,
    const QMap<QString, QString> &annotations, XmpEdit &edit);
