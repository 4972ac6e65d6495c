#pragma once

#include <QStringList>

enum class InspectorCommand;
struct InspectorRow;
class QMenu;
class QVariant;

// What rows report to whoever shows them, and ask of it. The rows that they name are as they were when the
// edit or the menu began.
class RowOwner {
public:
    virtual void runRowCommand(InspectorCommand command) = 0;
    // People have changed the value, to a QString, QStringList, int or QDateTime by the kind of the row.
    virtual void changeValue(const InspectorRow &row, const QVariant &value) = 0;
    virtual QStringList suggestions(const InspectorRow &row, const QString &typed) = 0;
    virtual void addLabelCommands(QMenu &menu, const InspectorRow &row) = 0;
    virtual bool hasSectionCommands(const QString &section, bool isFirst) = 0;
    virtual void addSectionCommands(QMenu &menu, const QString &section, bool isFirst) = 0;
    virtual void addTokenCommands(QMenu &menu, const InspectorRow &row, const QString &token) = 0;

protected:
    ~RowOwner() = default;
};
