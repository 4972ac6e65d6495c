#pragma once

#include "catalog/contents/itemvalues.h"

#include <QStringList>

// What people have written about an item or a catalog, in an order that is always the same.
QStringList writtenTextsOfItem(const ItemValues &item);
QStringList writtenTextsOfCatalog(const CatalogFields &catalog);

// Those of `theirs` that `mine` replaces, although both have changed them since `base`. For the log: only
// people can tell which of the two they want.
QStringList replacedTexts(const QStringList &base, const QStringList &mine, const QStringList &theirs);
