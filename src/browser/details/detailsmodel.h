#pragma once

#include "catalog/items/annotationselector.h"
#include "controls/models/itemmodel.h"

// The items of the details view. Its columns are the fields that DetailsCell lays out within each row.
class DetailsModel : public VXItemModel {
public:
    enum Column {
        Name,
        Rating, // invalid for what cannot be rated
        Size,
        Created,
        Modified,
        MediaInfo,
        Comment, // or how similar a hit is, in a colour for that
        FirstAnnotation, // of a catalogue, its extra fields
        Ground = FirstAnnotation + Prefs::detailsAnnotationCount, // what lies between the fields
        count
    };

    using VXItemModel::VXItemModel;

    void readAnnotations(); // those that people have chosen
    int annotationsOf(const VextalItem &item) const; // how many to leave room for

    int columnCount(const QModelIndex & = {}) const override { return count; }
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;
    QVariant headerData(int column, Qt::Orientation orientation, int role = Qt::DisplayRole) const override;
    bool isEditable(const VextalItem &item, int column) const override;

private:
    QVariant valueOf(const VextalItem &item, int column) const;
    QString spokenTextOf(const VextalItem &item, int column) const; // for screen readers
    QString spokenDescriptionOf(const VextalItem &item) const;
    const AnnotationSelector *annotation(const VextalItem &item, int column) const;

    QList<std::optional<AnnotationSelector>> m_annotations; // up to the last that is chosen
};

bool showsCatalog(const VextalItem &item); // also as a hit
