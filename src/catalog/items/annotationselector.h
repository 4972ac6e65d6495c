#pragma once

#include "core/preferences/pref.h"

#include <QList>
#include <QString>
#include <optional>

class ItemGetter;
class VextalItem;

// A value that people have chosen to see below the icons of items. Preferences store it as the name of an
// ItemGetter, or as "CUST-" and the number of an annotation field of the database, starting at 1.
class AnnotationSelector {
public:
    static std::optional<AnnotationSelector> named(const QString &name); // empty if the name selects nothing

    QString text(const VextalItem &item) const;
    QString helpTag(const VextalItem &item) const; // the same text, but with one keyword or person per line

private:
    const ItemGetter *m_getter = nullptr;
    QString m_customField;
};

struct IconAnnotation {
    AnnotationSelector selector;
    int lines; // lines of text
};
QList<IconAnnotation> iconAnnotations(); // only those that are turned on, at most six

// What people have chosen for each position, starting at 1. The value is the name of a selector, or empty.
namespace Prefs {
inline constexpr int iconAnnotationCount = 6, detailsAnnotationCount = 7, photoSheetDetailRows = 6;
Pref<QString> iconAnnotation(int row);
Pref<int> iconAnnotationLines(int row); // 1 to 5
Pref<QString> detailsAnnotation(int column);
Pref<QString> photoSheetDetail(int row); // starts at 0
}

// Keeps the chosen annotation fields when the database's list of them changes, since their numbers do, too.
void followAnnotationFields(const QStringList &before, const QStringList &now);
