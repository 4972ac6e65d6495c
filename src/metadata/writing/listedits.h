#pragma once

#include "catalog/records/metadatachange.h"

#include <QStringList>

class XmpEdit;
class XmpMeta;

// Entries that differ only in their letter case are the same.
QStringList editedList(const QStringList &list, const ListChange &change);

// Programs keep these lists in different places of their XMP. What is new goes to one of them; what is
// removed, from all. `shown` is the list as readers show it.
void editPeople(const XmpMeta &meta, const QStringList &shown, const ListChange &change, XmpEdit &edit);
void editAlbums(const XmpMeta &meta, const QStringList &shown, const ListChange &change, XmpEdit &edit);
// `inherited` are those that readers take from elsewhere, because this XMP has none.
void editAnnotations(const XmpMeta &meta, const QStringList &inherited,
    const QMap<QString, QString> &annotations, XmpEdit &edit);
