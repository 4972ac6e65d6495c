/*
 * Shows the schedules for automatic updates in a table, with the settings of the selected ones
 * beside it and the updater's log below. The schedules belong to the engine's list; m_shown is a
 * copy of that list whose order matches the table's rows. Controls write through change() into all
 * selected schedules, and a notification then leads to reload(), which fills the table and calls
 * showSelection() to set the controls again. That way back must not count as an edit, so controls
 * react to user actions only or have their signals blocked.
 */
#include "cataloging/windows/autoupdatewindow.h"

#include "catalog/items/vextalitem.h"
#include "catalog/library/catalogdata.h"
#include "cataloging/request/cloudcatalogs.h"
#include "cataloging/schedules/autoupdateengine.h"
#include "cataloging/volumes/mountcache.h"
#include "cataloging/windows/catalogingsettings.h"
#include "cataloging/windows/mountsheet.h"
#include "cataloging/windows/schedules.texts.h"
#include "cataloging/windows/scheduletable.h"
#include "cataloging/windows/windows.texts.h"
#include "controls/commands/commands.h"
#include "controls/dialogs/catalogchoice.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/dialogs/savedialog.h"
#include "controls/displays/logview.h"
#include "controls/fields/datetimefield.h"
#include "controls/lists/tableheader.h"
#include "controls/look/colorview.h"
#include "controls/settings/bindings.h"
#include "controls/settings/settingspane.h"
#include "controls/settings/settingswindow.h"
#include "controls/widgets/colorbutton.h"
#include "controls/widgets/emptystate.h"
#include "controls/widgets/listbuttons.h"
#include "core/base/format.h"
#include "core/base/localeformats.h"
#include "core/base/log.h"
#include "core/base/notifications.h"
#include "core/base/userlocale.h"
#include "core/desktop/fileinfo.h"
#include "core/feedback/alerts.h"
#include "core/feedback/resulttext.h"
#include "core/files/fileengine.h"
#include "core/text/common.texts.h"
#include "core/text/stringutils.h"

#include <QAction>
#include <QCheckBox>
#include <QComboBox>
#include <QFileDialog>
#include <QGridLayout>
#include <QHeaderView>
#include <QPointer>
#include <cerrno>

// ScheduleColumns is the number of columns, so it has to stay last.
enum ScheduleColumn { CatalogColumn, TimeColumn, ScheduleColumns };

// The positions are also those of the entries in m_repeat: details() adds them in this order, and
// showSelection() turns hours back into an index.
static constexpr int repeatHours[] = {0, 1, 2, 3, 4, 6, 8, 12}; // others are shown as 0

static ScheduleList &theSchedules()
{
    return KVAutoUpdateCatalogEngine::instance()->list();
}

static QString nameOfCatalog(const KVUpdateSchedule &schedule)
{
    return dbGetCatalogString(catalogOf(schedule), CatalogString::Name);
}

// A QPointer becomes null by itself when the window is destroyed, so addCatalogForAutoUpdate() can
// test it at any time.
static QPointer<KVAutoUpdateController> updateWindow; // null until first opened

KVAutoUpdateController::KVAutoUpdateController()
    : ToolWindow(keys)
    , m_table(new ScheduleTable)
    , m_nothing(new EmptyStateView(m_table))
    , m_time(new DateTimeField)
    , m_repeat(new QComboBox)
    , m_log(new LogView(64'000))
{
    updateWindow = this;
    setWindowTitle(Text::AutomaticUpdates());
    auto *upper = new QHBoxLayout;
    upper->setSpacing(0);
    upper->addWidget(table(), 1);
    upper->addWidget(details());

    m_log->setAccessibleName(Text::UpdaterLog());
    QLayout *buttons =
        buttonLine({bound(new QCheckBox(Text::UpdateInParallel()), Prefs::autoUpdaterRunParallel)},
            {plainButton(Text::ClearUpdaterLog(), [this] { clearLog(); })});
    buttons->setContentsMargins(12, 10, 12, 10);

    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addLayout(upper, 3);
    column->addWidget(KVColorView::horizontalLine());
    column->addWidget(m_log, 2);
    column->addWidget(KVColorView::horizontalLine());
    column->addLayout(buttons);
    // Measured in digits and text lines, so that the window grows with the font.
    resize(96 * fontMetrics().horizontalAdvance('0'), 38 * fontMetrics().height());

    // The methods that edit schedules don't call reload() themselves. The table follows their
    // changes only through this notification.
    Notifications::center().observe(Notify::SchedulesChanged, this, [this] { reload(); });
    Notifications::center().observe(Notify::UpdaterLogChanged, this, [this] {
        // A hidden window needn't read the file for each new line, because showEvent() loads it
        // anyway.
        if (isVisible())
            loadLogFile();
    });
    // Must come after table() and details(): showSelection(), called at the end of reload(), uses
    // the boxes and lists of controls that details() fills.
    reload();
}

QWidget *KVAutoUpdateController::table()
{
    m_table->setColumnCount(ScheduleColumns);
    m_table->setHorizontalHeader(new VXColorTableHeader);
    m_table->setHorizontalHeaderLabels({Text::Catalog(), Text::ScheduleTime()});
    m_table->setAccessibleName(Text::AutomaticUpdates());
    m_table->horizontalHeader()->setStretchLastSection(false);
    m_table->horizontalHeader()->setSectionResizeMode(CatalogColumn, QHeaderView::Stretch);
    m_table->horizontalHeader()->setSectionsClickable(true);
    // No column is marked at first, as the list comes in its own order. This is set before
    // sortBy() is connected, so opening the window doesn't sort anything.
    m_table->horizontalHeader()->setSortIndicator(-1, Qt::DescendingOrder);
    m_table->horizontalHeader()->setSortIndicatorShown(true);
    m_table->setContextMenuPolicy(Qt::CustomContextMenu);
    m_table->accepts = [](const ItemList &items) {
        // The test for emptiness is needed because all_of() is true for an empty list. A single
        // item that can't be scheduled makes the table refuse the whole drop.
        return !items.isEmpty()
            && std::ranges::all_of(items, [](const ItemRef &item) { return canBeScheduled(*item); });
    };
    m_table->dropped = addCatalogs;
    connect(m_table->horizontalHeader(), &QHeaderView::sortIndicatorChanged, this,
        &KVAutoUpdateController::sortBy);
    connect(m_table, &QTableWidget::itemSelectionChanged, this, &KVAutoUpdateController::showSelection);
    connect(m_table, &QWidget::customContextMenuRequested, this, &KVAutoUpdateController::showContextMenu);

    auto *side = new QWidget;
    auto *column = new QVBoxLayout(side);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(m_table, 1);
    column->addWidget(KVColorView::horizontalLine());
    column->addWidget(scheduleButtons());
    return side;
}

QWidget *KVAutoUpdateController::scheduleButtons()
{
    auto *gear = new VXPopupButton("gear", Text::MoreAboutSchedules());
    connect(gear->menu()->addAction(Text::ExportSchedules.withEllipsis()), &QAction::triggered, this,
        &KVAutoUpdateController::exportAllSchedules);
    connect(gear->menu()->addAction(Text::ImportSchedules.withEllipsis()), &QAction::triggered, this,
        &KVAutoUpdateController::importAllSchedules);

    auto *bar = new KVColorView(&KVAppearance::secondaryBackgroundColor);
    auto *line = new QHBoxLayout(bar);
    line->setContentsMargins(10, 8, 10, 8);
    line->setSpacing(4);
    for (QWidget *button : addAndRemoveButtons(m_table, {Text::AddSchedule, [this] { plusButtonPressed(); }},
             {Text::RemoveSchedule, [this] { minusButtonPressed(); }}))
        line->addWidget(button);
    line->addStretch();
    line->addWidget(gear);
    return bar;
}

// Creates a check box for one yes-or-no member of a schedule. The pointer to the member serves
// both directions: the click handler writes through it, and showSelection() reads through it by
// way of m_boxes.
QCheckBox *KVAutoUpdateController::box(const QString &title, bool KVUpdateSchedule::*member)
{
    auto *control = new QCheckBox(title);
    // Qt emits clicked() for people's clicks but not for setChecked(). So showSelection() can set
    // the box without changing any schedule.
    connect(control, &QCheckBox::clicked, this,
        [=, this](bool isOn) { change([=](KVUpdateSchedule &schedule) { schedule.*member = isOn; }); });
    m_boxes.append({control, member});
    return control;
}

QWidget *KVAutoUpdateController::dayBoxes()
{
    constexpr int daysInLine = 4;
    auto *days = new QWidget;
    auto *grid = new QGridLayout(days);
    grid->setContentsMargins({});
    grid->setHorizontalSpacing(14);
    for (int day = 0; day < int(daysOfSchedule.size()); ++day) {
        // daysOfSchedule begins with Sunday, while Qt counts from Monday as 1 to Sunday as 7. So
        // only day 0 has to be translated.
        const QString name = userLocale().dayName(day == 0 ? Qt::Sunday : day, QLocale::ShortFormat);
        grid->addWidget(box(name, daysOfSchedule[size_t(day)]), day / daysInLine, day % daysInLine);
    }
    return days;
}

QWidget *KVAutoUpdateController::details()
{
    // fillRow() takes its format from this field, so the table and the field show times alike.
    m_time->setDisplayFormat(timeFormat(userLocale(), QLocale::ShortFormat));
    m_time->setAccessibleName(Text::ScheduleTime());
    // Unlike the signals of the boxes and the menu, timeChanged() is also emitted when the program
    // sets the time. That is why showSelection() blocks this field's signals.
    connect(m_time, &DateTimeField::timeChanged, this,
        [this](QTime time) { change([=](KVUpdateSchedule &schedule) { schedule.timeForUpdate = time; }); });
    m_repeat->setAccessibleName(Text::Repetition());
    for (const int hours : repeatHours)
        m_repeat->addItem(hours == 0 ? Text::DoNotRepeat()
                : hours == 1         ? Text::EveryHour()
                                     : Text::EveryHours(hours));
    // activated() is emitted only when people choose an entry, so setCurrentIndex() in
    // showSelection() doesn't write anything back.
    connect(m_repeat, &QComboBox::activated, this, [this](int index) {
        change([=](KVUpdateSchedule &schedule) { schedule.updateRepeatHours = quint64(repeatHours[index]); });
    });

    QPushButton *now = plainButton(Text::UpdateNow(), [this] {
        for (const ScheduleRef &schedule : selection())
            KVAutoUpdateCatalogEngine::instance()->updateCatalog(schedule, true);
    });
    // The settings are opened for the first selected schedule only, while the other button updates
    // all that are selected.
    QPushButton *settings = plainButton(Text::SettingsOfCatalog(), [this] {
        if (const QList<ScheduleRef> selected = selection(); !selected.isEmpty())
            editSavedCatalogingPreferencesForCatalog(catalogOf(*selected.first()));
    });
    // showSelection() enables the controls in these two lists: the first if anything is selected,
    // the second if a selected catalog isn't a cloud catalog.
    m_needSelection << now;
    m_needVolume << settings;

    auto *side = new QWidget;
    QVBoxLayout *column = windowColumn(side);
    column->addWidget(settingsPane({{
        {Text::UpdateOnDays, {{dayBoxes()}}},
        {Text::UpdateWhen,
            {
                {box(Text::UpdateAtTime(), &KVUpdateSchedule::updateAtATime), sideBySide({m_time, m_repeat})},
                {box(Text::UpdateAtLaunch(), &KVUpdateSchedule::updateWhenTavrolindIsLaunched)},
                {box(Text::UpdateAtMount(), &KVUpdateSchedule::updateWhenVolumeIsMounted)},
                {box(Text::EjectVolumeAfterwards(), &KVUpdateSchedule::ejectAfterwards)},
            }},
    }}));
    column->addStretch();
    column->addLayout(buttonLine({}, {settings, now}));
    return side;
}

bool KVAutoUpdateController::canBeScheduled(const VextalItem &item)
{
    return item.isCatalog() && !item.isAudioCD() && !dbGetCatalogLocked(item.catalogID());
}

// Items that can't be scheduled are left out silently here, whereas addCatalogs() shows a message
// for each of them.
void KVAutoUpdateController::addCatalogForAutoUpdate(ItemList items)
{
    items.removeIf([](const ItemRef &item) { return !canBeScheduled(*item); });
    // The window may not exist yet. Its constructor sets updateWindow, so the pointer is tested
    // only after this command.
    Commands::run("showAutoUpdateGUI");
    if (updateWindow)
        updateWindow->showSchedulesOf(items);
}

// Catalogs that have none get one.
void KVAutoUpdateController::showSchedulesOf(const ItemList &catalogs)
{
    // Takes a schedule and returns a test for catalogs, because both uses below look through
    // catalogs for the one that a given schedule belongs to.
    const auto isOf = [](const ScheduleRef &schedule) {
        return [id = catalogOf(*schedule)](const ItemRef &catalog) { return catalog->catalogID() == id; };
    };
    ItemList unscheduled = catalogs;
    for (const ScheduleRef &schedule : std::as_const(m_shown))
        unscheduled.removeIf(isOf(schedule));
    // Only catalogs without a schedule are left by now, so showing the window again doesn't give a
    // catalog a second one.
    addCatalogs(unscheduled);
    m_table->clearSelection();
    for (int row = 0; row < m_table->rowCount(); ++row) {
        // Goes through m_shown, so a schedule that was just added can be selected here only once
        // reload() has taken it over.
        if (std::ranges::any_of(catalogs, isOf(m_shown[row])))
            m_table->selectionModel()->select(m_table->model()->index(row, CatalogColumn),
                QItemSelectionModel::Select | QItemSelectionModel::Rows);
    }
}

void KVAutoUpdateController::addCatalogs(const ItemList &items)
{
    constexpr int anHour = 3600;
    for (const ItemRef &item : items) {
        // Checked again because not all callers have filtered their items; the plus button passes
        // on whatever was chosen. The first update is planned for an hour from now, and QTime
        // wraps at midnight: at 23:30, this gives 00:30.
        const Result error = canBeScheduled(*item)
            ? theSchedules().addCatalog(item->catalogID(), QTime::currentTime().addSecs(anHour))
            : Result(Result::CatalogLocked);
        // An item that fails doesn't keep the ones after it from being added.
        if (!error)
            continue;
        TavLog(formatText("addCatalogForAutoUpdate failed: %i", {int(error)}));
        displayMessage(Text::CannotBeScheduled(item->name()));
    }
}

void KVAutoUpdateController::plusButtonPressed()
{
    // If the dialog returns no value, the list is empty and addCatalogs() has nothing to do.
    addCatalogs(ask<CatalogSelector>()->displayCatSelection(this, {}).value_or(ItemList()));
}

void KVAutoUpdateController::minusButtonPressed()
{
    const QList<ScheduleRef> selected = selection();
    // A single schedule is removed without a question; from two on, people have to confirm.
    if (selected.size() < 2 || confirm(Text::DeleteSchedulesQuestion(selected.size()), {}, Text::Delete))
        theSchedules().removeSchedules(selected);
}

QList<ScheduleRef> KVAutoUpdateController::selection() const
{
    QList<ScheduleRef> selected;
    // Rows are used as indexes into m_shown, so the two must have the same order. That is why
    // sortBy() sorts the list of schedules and not the table.
    for (const QModelIndex &index : m_table->selectionModel()->selectedRows())
        selected << m_shown.value(index.row());
    return selected;
}

// Selects new schedules, so that people see their settings.
void KVAutoUpdateController::reload()
{
    // Has to be read before m_shown is exchanged, since the table's rows still refer to the old
    // list.
    const QList<ScheduleRef> selected = selection();
    const QList<ScheduleRef> before = std::exchange(m_shown, theSchedules().schedules());
    const auto stays = [&](const ScheduleRef &schedule) { return before.contains(schedule); };
    // True if some schedules were there before and others are new. After {A, B} becomes {A, B, C},
    // only C gets selected. When the window is filled for the first time or everything was
    // replaced, no schedule stays, so this is false.
    const bool hasGrown = std::ranges::any_of(m_shown, stays) && !std::ranges::all_of(m_shown, stays);
    {
        // Otherwise showSelection() would run in the middle of the rebuilding, with some rows not
        // filled yet. It is called once at the end instead. The selection model isn't blocked, so
        // selecting rows still works.
        const QSignalBlocker later(m_table);
        m_table->clearSelection();
        m_table->setRowCount(int(m_shown.size()));
        for (int row = 0; row < m_table->rowCount(); ++row) {
            fillRow(row);
            const ScheduleRef &schedule = m_shown[row];
            if (hasGrown ? !stays(schedule) : selected.contains(schedule))
                m_table->selectionModel()->select(m_table->model()->index(row, CatalogColumn),
                    QItemSelectionModel::Select | QItemSelectionModel::Rows);
        }
        // Keeps something selected as long as there are schedules, for instance after the selected
        // one was removed. Without rows, selectRow() does nothing.
        if (!m_table->selectionModel()->hasSelection())
            m_table->selectRow(0);
    }
    m_nothing->setState(m_shown.isEmpty()
            ? EmptyState{"calendar", Text::NoSchedules(), Text::NoSchedulesAdvice()}
            : EmptyState());
    showSelection();
}

void KVAutoUpdateController::fillRow(int row)
{
    const KVUpdateSchedule &schedule = *m_shown[row];
    const QString time = schedule.updateAtATime
        ? userLocale().toString(schedule.timeForUpdate, m_time->displayFormat())
        : QString("-");
    // The table owns its items and deletes the old one when a cell gets a new one, so rows can be
    // filled again and again.
    m_table->setItem(row, CatalogColumn, new QTableWidgetItem(nameOfCatalog(schedule)));
    m_table->setItem(row, TimeColumn, new QTableWidgetItem(time));
}

// If several schedules are selected, shows the values of the first.
void KVAutoUpdateController::showSelection()
{
    const QList<ScheduleRef> selected = selection();
    const bool isAny = !selected.isEmpty();
    // Without a selection, a default schedule supplies the values, so the code below needs no
    // special case for reading them.
    const KVUpdateSchedule shown = isAny ? *selected.first() : KVUpdateSchedule();
    // A schedule without any day never gets its turn, so its other settings are disabled until a
    // day is chosen.
    const bool hasDay = std::ranges::any_of(daysOfSchedule, [&](auto day) { return shown.*day; });
    // Looks at all selected schedules, although the values shown come from the first: one catalog
    // with a volume is enough to enable these controls.
    const bool hasVolume = std::ranges::any_of(
        selected, [](const ScheduleRef &schedule) { return !isCloudCatalog(catalogOf(*schedule)); });
    for (const Box &box : std::as_const(m_boxes)) {
        const bool isDay = std::ranges::find(daysOfSchedule, box.member) != daysOfSchedule.end();
        box.control->setChecked(isAny && shown.*box.member);
        const bool isOfVolume = box.member == &KVUpdateSchedule::updateWhenVolumeIsMounted
            || box.member == &KVUpdateSchedule::ejectAfterwards;
        // Day boxes don't depend on hasDay, or nobody could choose the first day. The two boxes
        // about volumes also need a catalog that has one.
        box.control->setEnabled(isAny && (isDay || hasDay) && (hasVolume || !isOfVolume));
    }
    for (QWidget *control : std::as_const(m_needSelection))
        control->setEnabled(isAny);
    for (QWidget *control : std::as_const(m_needVolume))
        control->setEnabled(hasVolume);

    // Without this, setTime() would lead to change(), which would copy the first schedule's time
    // to all selected schedules.
    const QSignalBlocker shownOnly(m_time);
    // Shown instead of midnight. Both calls would disturb people who are typing a time, so only call them if
    // necessary.
    if (const QString nothing = isAny ? "" : "-"; m_time->specialValueText() != nothing)
        m_time->setSpecialValueText(nothing);
    if (m_time->time() != shown.timeForUpdate)
        m_time->setTime(shown.timeForUpdate);
    // The limit comes before the conversion to int, because a huge value could otherwise turn into
    // a valid one: 4,294,967,298 would become 2. For 8 hours, the index is 6; 5 hours aren't in
    // the list, so index 0 is shown.
    const auto hours = std::ranges::find(repeatHours, int(qMin<quint64>(shown.updateRepeatHours, INT_MAX)));
    m_repeat->setCurrentIndex(hours == std::end(repeatHours) ? 0 : int(hours - std::begin(repeatHours)));
    m_time->setEnabled(isAny && hasDay && shown.updateAtATime);
    m_repeat->setEnabled(m_time->isEnabled());
}

// Applies one edit to all selected schedules, not just to the one whose values are shown. The list
// is told once, after the last edit, so nobody is notified while only some of them are changed.
void KVAutoUpdateController::change(const std::function<void(KVUpdateSchedule &)> &edit)
{
    for (const ScheduleRef &schedule : selection())
        edit(*schedule);
    theSchedules().setSchedulesAreChanged();
}

void KVAutoUpdateController::sortBy(int column)
{
    const bool isBackwards = m_table->horizontalHeader()->sortIndicatorOrder() == Qt::DescendingOrder;
    theSchedules().sort([=](const KVUpdateSchedule &a, const KVUpdateSchedule &b) {
        // The operands are exchanged instead of negating the result. A negated comparison would be
        // true for equal schedules in both directions, which sorting algorithms don't allow.
        const KVUpdateSchedule &first = isBackwards ? b : a;
        const KVUpdateSchedule &second = isBackwards ? a : b;
        if (column == CatalogColumn)
            return compareNaturalOrder(nameOfCatalog(first), nameOfCatalog(second)) < 0;
        // As false sorts before true, schedules without a time, shown as "-", come before one at
        // 00:05. Among themselves, they are sorted by the time that they keep but don't use.
        return std::pair(first.updateAtATime, first.timeForUpdate)
            < std::pair(second.updateAtATime, second.timeForUpdate);
    });
}

// Used for saving and for the filter of the open panel, so that exported files can be chosen for
// import.
static constexpr const char *suffixOfSchedules = "TavrolindAutoUpdaterSchedules";

void KVAutoUpdateController::exportAllSchedules()
{
    const QString path = askWhereToSave(this,
        {.title = Text::ExportSchedules(),
            .folder = QDir::homePath(),
            .name = "Tavrolind Schedules",
            .suffix = suffixOfSchedules,
            .kind = Text::SchedulesFile(),
            .button = Text::ExportButton()});
    // A null path means that no file was chosen.
    if (path.isNull())
        return;
    if (const Result error = feSaveFile(path, theSchedules().schedulesAsXML().toUtf8())) {
        TavLog(formatText("AutoUpdater exportAllSchedules failed %@", {resultText(error)}));
        ioErrorNameRef(Text::ToExportSchedules, error, QFileInfo(path).fileName());
    }
}

void KVAutoUpdateController::importAllSchedules()
{
    QFileDialog panel(this, Text::ImportSchedules(), QDir::homePath(),
        Text::SchedulesFile() + " (*." + suffixOfSchedules + ')');
    panel.setFileMode(QFileDialog::ExistingFile);
    panel.setLabelText(QFileDialog::Accept, Text::ImportButton());
    if (panel.exec() != QDialog::Accepted)
        return;
    const QString path = panel.selectedFiles().value(0);
    // Stays false if there are no schedules yet. Then there is nothing to ask, and adding has the
    // same effect as replacing.
    bool replaces = false;
    if (!theSchedules().schedules().isEmpty()) {
        const int answer =
            runAlert({Text::ReplaceSchedulesQuestion(), {}, {Text::Cancel(), Text::Replace(), Text::Add()}});
        // Only the buttons Replace and Add go on. Anything else, also an answer that belongs to no
        // button, leaves the schedules as they are.
        if (answer != AlertAnswer::SecondButton && answer != AlertAnswer::ThirdButton)
            return;
        replaces = answer == AlertAnswer::SecondButton;
    }
    // 1 MiB, passed on as the limit for loading.
    constexpr quint64 largestFile = 1 << 20;
    const QString name = QFileInfo(path).fileName();
    QByteArray bytes;
    if (const int error = feLoadFile(path, &bytes, largestFile))
        return ioErrorNameRef(Text::ToImportSchedules, error, name);
    const QString xml = QString::fromUtf8(bytes);
    ScheduleList &list = theSchedules();
    // Both methods return something that counts as true if they fail, hence the message in this
    // branch.
    if (replaces ? list.replaceAllSchedulesWithXML(xml) : list.addSchedulesWithXML(xml))
        displayMessageAndInformation(Text::NoSchedulesInFile(name), Text::SchedulesStay());
}

// Everything in this menu is about the row that was clicked, whatever else is selected.
void KVAutoUpdateController::showContextMenu(const QPoint &place)
{
    const QTableWidgetItem *clicked = m_table->itemAt(place);
    if (!clicked)
        return;
    // A copy, which the actions capture by value: m_shown can be exchanged by reload() while the
    // menu is open.
    const ScheduleRef schedule = m_shown.value(clicked->row());
    // Null if the volume isn't mounted, which is what enables the command for mounting it.
    const QString volume = soCheckForVolume(catalogOf(*schedule));
    QMenu menu;
    menu.addAction(Text::UseAsDefault(), this, [=] { theSchedules().setScheduleAsDefault(*schedule); });
    menu.addSeparator();
    const bool hasVolume = !isCloudCatalog(catalogOf(*schedule));
    menu.addAction(Text::SetUpMounting(), this, [=, this] { setupAutoMountInfo(schedule, this); })
        ->setEnabled(hasVolume);
    // Qt takes a single & in a menu as the mark of a shortcut key. Doubled, it is shown as it is,
    // so a catalog named "R&D" keeps its name.
    menu.addAction(Text::MountVolumeOf(nameOfCatalog(*schedule)).replace('&', "&&"), this,
            [=, this] { mountVolumeCommand(schedule); })
        ->setEnabled(hasVolume && volume.isNull());
    menu.addAction(Text::Eject(), this, [=] { feEjectVolume(volume, true).ignore("it tells people itself"); })
        ->setEnabled(canEjectVolume(volume));
    // The table reports the place in coordinates of its viewport, which begins below the header,
    // so the viewport has to convert it.
    menu.exec(m_table->viewport()->mapToGlobal(place));
}

void KVAutoUpdateController::mountVolumeCommand(const ScheduleRef &schedule)
{
    const QString name = nameOfCatalog(*schedule);
    // The callback captures only the name and not the window, so it doesn't matter whether the
    // window still exists when mounting ends.
    KVAutoUpdateCatalogEngine::instance()->mountCatalogFromSchedule(schedule, true, [name](int error) {
        // People who cancelled know why nothing was mounted. Positive errors have a text of their
        // own, while negative ones lead to the advice to set up mounting first.
        if (error && error != ECANCELED)
            displayMessageAndInformation(
                Text::CannotMount(name), error < 0 ? Text::SetUpMountingFirst() : resultText(error));
    });
}

void KVAutoUpdateController::showEvent(QShowEvent *)
{
    // Catches up on changes of the log, which aren't loaded while the window is hidden.
    loadLogFile();
}

void KVAutoUpdateController::loadLogFile()
{
    m_log->showEndOf(KVAutoUpdateCatalogEngine::updateLogPath());
}

void KVAutoUpdateController::clearLog()
{
    QFile file(KVAutoUpdateCatalogEngine::updateLogPath());
    // A log that doesn't exist is already empty, so that isn't reported as a failure.
    if (file.exists() && !file.resize(0))
        TavLog("Could not truncate the updater's log: " + file.errorString());
    // Loaded even if truncating failed, so that the view shows what is really in the file.
    loadLogFile();
}
