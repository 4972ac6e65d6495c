#pragma once

#include "core/preferences/pref.h"

#include <QList>
#include <QString>
#include <optional>

class ItemGetter;
class VextalItem;

// A value of items that people have chosen to see under icons. Preferences know it by the name of an
// ItemGetter, or as "CUST-" with the number of an annotation field of the database, from 1.
class AnnotationSelector {
public:
    static std::optional<AnnotationSelector> named(const QString &name); // empty: it selects nothing

    QString text(const VextalItem &item) const;
    QString helpTag(const VextalItem &item) const; // the same, but keywords and people one to a line

private:
    const ItemGetter *m_getter = nullptr;
    QString m_customField;
};

struct IconAnnotation {
    AnnotationSelector selector;
    int lines; // of text
};
QList<IconAnnotation> iconAnnotations(); // those that are switched on, at most six

// What people choose for each place, counted from 1. These hold a selector's name, or nothing.
namespace Prefs {
inline constexpr int iconAnnotationCount = 6, detailsAnnotationCount = 7;
Pref<QString> iconAnnotation(int row);
Pref<int> iconAnnotationLines(int row); // 1 to 5
Pref<QString> detailsAnnotation(int column);
}
