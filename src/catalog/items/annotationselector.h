#pragma once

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

QList<AnnotationSelector> iconAnnotations(); // the rows that are switched on, at most six
int iconAnnotationLines(int row); // of text, 1 to 5; rows count from 1
