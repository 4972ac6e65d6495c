#pragma once

#include "catalog/items/itemref.h"
#include "cataloging/schedules/schedulelist.h"
#include "controls/dialogs/toolwindow.h"

class DateTimeField;
class EmptyStateView;
class LogView;
class QCheckBox;
class QComboBox;
class ScheduleTable;
class VextalItem;

// Shows which catalogs are updated automatically, when, and the log of these updates.
class KVAutoUpdateController : public ToolWindow {
public:
    static constexpr Keys keys = {"autoUpdateFrame", "pAUWo"};

    KVAutoUpdateController();

    // Audio CDs and locked catalogs can't be.
    static bool canBeScheduled(const VextalItem &item);
    // Opens the window with the schedules of these catalogs. The suitable ones that have none get one.
    static void addCatalogForAutoUpdate(ItemList items);
    static void addCatalogs(const ItemList &items); // for one hour from now; tells people what can't be added

protected:
    void showEvent(QShowEvent *event) override;

private:
    QWidget *table();
    QWidget *details();
    QWidget *scheduleButtons();
    QCheckBox *box(const QString &title, bool KVUpdateSchedule::*member);
    QWidget *dayBoxes();

    QList<ScheduleRef> selection() const;
    void showSchedulesOf(const ItemList &catalogs);
    void reload();
    void fillRow(int row);
    void showSelection();
    void change(const std::function<void(KVUpdateSchedule &)> &edit);
    void sortBy(int column);

    void plusButtonPressed();
    void minusButtonPressed();
    void exportAllSchedules();
    void importAllSchedules();
    void showContextMenu(const QPoint &place);
    void mountVolumeCommand(const ScheduleRef &schedule);
    void loadLogFile();
    void clearLog();

    struct Box {
        QCheckBox *control;
        bool KVUpdateSchedule::*member;
    };

    ScheduleTable *const m_table;
    EmptyStateView *const m_nothing;
    DateTimeField *const m_time;
    QComboBox *const m_repeat;
    LogView *const m_log;
    QList<Box> m_boxes;
    QList<QWidget *> m_needSelection;
    QList<QWidget *> m_needVolume; // disabled for online services, which have no volume
    QList<ScheduleRef> m_shown; // one for each row
};
