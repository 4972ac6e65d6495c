#pragma once

#include "catalog/contents/itemvalues.h"
#include "catalog/versions/lostedits.h"

#include <QStringList>

// All texts that people have written about an item or a catalog, always in the same order.
QStringList writtenTextsOfItem(const ItemValues &item);
QStringList writtenTextsOfCatalog(const CatalogFields &catalog);

// Returns the texts of `theirs` that `mine` replaces although both have changed them since `base`. They are
// logged, because only people can decide which one they want. `name` is that of the item or catalog.
QList<ReplacedText> replacedTexts(
    const QString &name, const QStringList &base, const QStringList &mine, const QStringList &theirs);
