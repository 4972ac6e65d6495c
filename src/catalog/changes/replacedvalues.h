#pragma once

#include "catalog/changes/itemchange.h"
#include "catalog/changes/remembereditems.h"

class ChangeSteps;
class UndoManager;

// The values that a command has replaced in items and their files, for one step of the UndoManager. Main
// thread.
class ReplacedValues {
public:
    explicit ReplacedValues(ChangeWhere where);

    // Call this after steps.store(), even if that failed.
    void add(VextalItem &item, const ChangeSteps &steps);
    qsizetype count() const { return m_items.count(); }
    void offerToTakeBack() &&;

    // Most items changed by a command have the same values, so they share them.
    struct Values {
        ItemChange change; // the change that was made
        ItemChange former; // the earlier values; for lists, the opposite change (see reverseLists())
        FormerLists lists;
        bool operator==(const Values &) const = default;
        // Makes Undo reverse exactly what `change` has done to `lists` and the tags. For example, it doesn't
        // remove a word that people have added to many photos from those that already had it.
        void reverseLists(const QStringList &formerTags);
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
    static ItemChange reversed(const OfItem &replaced);

    const ChangeWhere m_where;
    bool m_needsFiles = false; // if false, Undo doesn't ask for a medium
    QString m_name;
    RememberedItems m_items;
    QList<OfItem> m_replaced; // in the same order as m_items
    QStringList m_unseenTexts;
    QList<std::shared_ptr<const Values>> m_recent;
};

QString nameOfStep(const ItemChange &change); // "Rating"; completes "Undo" in the menu
// Returns the catalog's values that `change` is going to replace.
ReplacedValues::Values valuesToReplace(const VextalItem &item, const ItemChange &change);
