#pragma once

#include <QStringList>

enum class InspectorCommand;
struct InspectorRow;
class QMenu;
class QVariant;

// What rows report to the object that shows them, and what they ask it for. They pass the row as it was when
// people began to edit or opened the menu.
class RowOwner {
public:
    virtual void runRowCommand(InspectorCommand command) = 0;
    // People have changed the value. Depending on the kind of row, it is a QString, QStringList, int or
    // QDateTime.
    virtual void changeValue(const InspectorRow &row, const QVariant &value) = 0;
    virtual QStringList suggestions(const InspectorRow &row, const QString &typed) = 0;
    virtual void addLabelCommands(QMenu &menu, const InspectorRow &row) = 0;
    virtual bool hasSectionCommands(const QString &section, bool isFirst) = 0;
    virtual void addSectionCommands(QMenu &menu, const QString &section, bool isFirst) = 0;
    virtual void addTokenCommands(QMenu &menu, const InspectorRow &row, const QString &token) = 0;

protected:
    ~RowOwner() = default;
};
