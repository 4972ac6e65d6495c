#pragma once

#include "catalog/items/itemchange.h"
#include "catalog/items/remembereditems.h"

class ChangeSteps;
class UndoManager;

// What one command has replaced in its items and their files, as one call of the UndoManager. Main thread.
class ReplacedValues {
public:
    explicit ReplacedValues(ChangeWhere where);

    void add(VextalItem &item, const ChangeSteps &steps); // after its store(), whatever came of that
    qsizetype count() const { return m_items.count(); }
    void offerToTakeBack() &&;

    // Most items of a command have these in common, and share them.
    struct Values {
        ItemChange change; // what was done
        ItemChange former; // the single values before; of lists, the opposite change
        FormerLists lists; // in their order
        bool operator==(const Values &) const = default;
    };

private:
    struct OfItem {
        std::shared_ptr<const Values> values;
        QList<FormerFile> files;
    };

    std::shared_ptr<const Values> shared(Values values);
    qint64 memory() const;
    using Register = void (UndoManager::*)(QObject *, const QString &, std::function<void()>, qint64);
    void offer(Register how) &&;
    void takeBack() const;
    void keepRest(QList<qsizetype> places) const;
    ItemChange reversed(const VextalItem &item, const OfItem &replaced) const;

    const ChangeWhere m_where;
    QString m_name;
    RememberedItems m_items;
    QList<OfItem> m_replaced; // in the same order
    QList<std::shared_ptr<const Values>> m_recent;
};

// What a change is about to replace in the catalog.
ReplacedValues::Values valuesToReplace(const VextalItem &item, const ItemChange &change);
