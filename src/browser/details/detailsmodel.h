#pragma once

#include "catalog/items/annotationselector.h"
#include "controls/models/itemmodel.h"

// The items of the details view. Each column is a field that DetailsCell places in the row.
class DetailsModel : public VXItemModel {
public:
    enum Column {
        Name,
        Rating, // invalid for items that can't be rated
        Size,
        Created,
        Modified,
        MediaInfo,
        Comment, // or how similar a search result is, in a color that shows that
        FirstAnnotation, // for a catalog, its extra fields
        Ground = FirstAnnotation + Prefs::detailsAnnotationCount, // the area between the fields
        count
    };

    using VXItemModel::VXItemModel;

    void readAnnotations(); // reads which annotations people have chosen
    int annotationsOf(const VextalItem &item) const; // number of annotations that need room

    int columnCount(const QModelIndex & = {}) const override { return count; }
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;
    QVariant headerData(int column, Qt::Orientation orientation, int role = Qt::DisplayRole) const override;
    bool isEditable(const VextalItem &item, int column) const override;

private:
    QVariant valueOf(const VextalItem &item, int column) const;
    QString spokenTextOf(const VextalItem &item, int column) const; // for screen readers
    QString spokenDescriptionOf(const VextalItem &item) const;
    const AnnotationSelector *annotation(const VextalItem &item, int column) const;

    QList<std::optional<AnnotationSelector>> m_annotations; // up to the last one that is chosen
};

bool showsCatalog(const VextalItem &item); // true for catalogs, also as search results
