/*
 * Runs the window with the list of places. m_all holds the full list as last read, and the model
 * gets a filtered and sorted copy of it: showPlaces updates m_all from the engine, and showAgain
 * rebuilds the rows. An edited cell changes the model, then m_all, and reaches the engine a moment
 * later, whereas deletions go straight to the engine. If either fails, m_all is read again, so the
 * table drops what wasn't stored. A locked list turns off cell editing and the commands in
 * m_edits, but it can still be filtered and exported.
 */
#include "online/windows/places/placeswindow.h"

#include "catalog/storage/cataloglist.h"
#include "controls/commands/commands.h"
#include "controls/commands/itemwindows.h"
#include "controls/dialogs/savedialog.h"
#include "controls/dialogs/typing.h"
#include "controls/lists/tableheader.h"
#include "controls/look/colorview.h"
#include "controls/look/tintedicon.h"
#include "controls/widgets/colorbutton.h"
#include "controls/widgets/emptystate.h"
#include "controls/widgets/listbuttons.h"
#include "controls/widgets/searchfield.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/feedback/alerts.h"
#include "core/feedback/job.h"
#include "core/feedback/resulttext.h"
#include "core/text/common.texts.h"
#include "online/places/placesofitems.h"
#include "online/services/onlineprefs.h"
#include "online/windows/places/placemenu.h"
#include "online/windows/places/places.texts.h"
#include "online/windows/places/placesmodel.h"
#include "platform/desktop/desktop.h"

#include <QApplication>
#include <QBoxLayout>
#include <QComboBox>
#include <QFileDialog>
#include <QLabel>
#include <QMenu>
#include <QTableView>

static const Pref<QStringList> recentPlaceFilters{"recentPlaceFilters"};

TavPlacesController::TavPlacesController()
    : ToolWindow(keys)
    , m_model(new PlacesModel(this))
    , m_table(new QTableView)
    , m_filter(new SearchField(Text::FilterPlaces(), recentPlaceFilters))
    , m_filteredName(new QComboBox)
    , m_nothing(new EmptyStateView(m_table))
    , m_commands(new QMenu(this))
    , m_count(new QLabel)
    , m_lock(new QLabel)
{
    setWindowTitle(Text::Places());
    m_model->edited = [this](const std::optional<TavOnePlace> &former, const TavOnePlace &place) {
        placeWasEdited(former, place);
    };
    m_table->setModel(m_model);
    m_table->setAccessibleName(Text::Places());
    m_table->setHorizontalHeader(new VXColorTableHeader);
    m_table->horizontalHeader()->setSortIndicator(PlacesModel::Country, Qt::AscendingOrder);
    // This makes the headers clickable, but the model has no sort() of its own. The order comes
    // from showAgain, which reads the sort indicator.
    m_table->setSortingEnabled(true);
    m_table->horizontalHeader()->setStretchLastSection(true);
    m_table->verticalHeader()->hide();
    m_table->verticalHeader()->setDefaultSectionSize(fontMetrics().height() + 8);
    m_table->setFrameShape(QFrame::NoFrame);
    m_table->setShowGrid(false);
    m_table->setSelectionBehavior(QTableView::SelectRows);
    // Tab leaves the table for the next widget. In an open cell editor, it still goes on to the
    // next cell.
    m_table->setTabKeyNavigation(false);
    // Double-clicking isn't among the triggers, because it gives the place to the selected items.
    m_table->setEditTriggers(QTableView::SelectedClicked | QTableView::EditKeyPressed);
    m_table->setDragDropMode(QTableView::DragOnly);
    m_table->setContextMenuPolicy(Qt::CustomContextMenu);
    for (int column = 0; column < PlacesModel::ColumnCount; ++column)
        m_table->setColumnWidth(column, 18 * fontMetrics().horizontalAdvance('0'));
    // Must come after setModel, since the table has no selection model before that, and before
    // options(), which makes buttons from m_add and m_delete.
    addCommands();

    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(filterBar());
    column->addWidget(KVColorView::horizontalLine());
    column->addWidget(m_table, 1);
    column->addWidget(KVColorView::horizontalLine());
    column->addWidget(options());
    m_table->setFocus();
    resize(110 * fontMetrics().horizontalAdvance('0'), 30 * fontMetrics().height());

    connect(m_table->horizontalHeader(), &QHeaderView::sortIndicatorChanged, this,
        &TavPlacesController::showAgain);
    connect(m_table, &QTableView::customContextMenuRequested, this, &TavPlacesController::openContextMenu);
    connect(m_table, &QTableView::doubleClicked, this, &TavPlacesController::giveToSelection);
    Notifications::center().observe(Notify::PlacesChanged, this, [this] { showPlaces(); });
}

bool TavPlacesController::changesItems() const
{
    return !Typing::isInField();
}

QWidget *TavPlacesController::filterBar()
{
    m_filteredName->setAccessibleName(Text::FilterPlaces());
    // This entry has no data, unlike the names below. passesFilter takes the missing data to mean
    // that no single name was chosen.
    m_filteredName->addItem(Text::AllNames());
    m_filteredName->insertSeparator(1);
    // Runs backwards, so Country is listed before Location. Each entry stores its index in
    // placeTexts, because its position in the box is different.
    for (int i = int(std::size(placeTexts)); i-- > 0;)
        m_filteredName->addItem(m_model->headerData(i, Qt::Horizontal, Qt::DisplayRole).toString(), i);
    auto *bar = new QWidget;
    auto *line = new QHBoxLayout(bar);
    line->setContentsMargins(10, 8, 10, 8);
    line->addWidget(m_filteredName);
    line->addWidget(m_filter, 1);
    // Connected after the box is filled: adding the first entry changes the current index, which
    // would call showAgain while the window is still being built.
    connect(m_filter, &QLineEdit::textChanged, this, &TavPlacesController::showAgain);
    connect(m_filteredName, &QComboBox::currentIndexChanged, this, &TavPlacesController::showAgain);
    return bar;
}

void TavPlacesController::addCommands()
{
    const auto onTable = [this](TextID title, const QKeySequence &key, void (TavPlacesController::*run)()) {
        auto *command = new QAction(title(), m_table);
        command->setShortcut(key);
        // The keys work only while the table itself has the focus. With a wider context, Delete
        // could remove places while people edit text in the filter.
        command->setShortcutContext(Qt::WidgetShortcut);
        m_table->addAction(command);
        connect(command, &QAction::triggered, this, run);
        return command;
    };
    m_add = onTable(Text::NewPlace, Qt::Key_Insert, &TavPlacesController::addPlace);
    m_delete = onTable(Text::DeletePlaces, QKeySequence::Delete, &TavPlacesController::deletePlaces);
    // Deleting needs a selection as well as an unlocked list, so m_delete is kept out of m_edits,
    // which follows the lock alone.
    const auto validate = [this] {
        m_delete->setEnabled(!m_isLocked && m_table->selectionModel()->hasSelection());
    };
    connect(m_table->selectionModel(), &QItemSelectionModel::selectionChanged, m_delete, validate);
    // A model reset clears the selection without selectionChanged, so it needs its own connection.
    // It also covers a changed lock, as showPlaces sets m_isLocked before the rows are rebuilt.
    connect(m_model, &QAbstractItemModel::modelReset, m_delete, validate);
    // The model's flags decide, so this is false for a coordinate, for a locked list and when
    // there's no current cell.
    const auto mayRename = [this] { return m_table->currentIndex().flags().testFlag(Qt::ItemIsEditable); };
    Commands::offer(
        this, "renameItem", [this] { m_table->edit(m_table->currentIndex()); }, mayRename);

    m_edits << m_add << m_commands->addAction(Text::FillFromCatalogs(), this, [this] { fillFromCatalogs(); });
    QAction *automatic = m_commands->addAction(Text::AddPlacesAutomatically());
    automatic->setCheckable(true);
    Prefs::placesAutoAdd.follow(automatic, [automatic](bool isOn) { automatic->setChecked(isOn); });
    // The action and the setting follow each other. This doesn't go round in circles, because
    // setChecked emits toggled only if the state really changes.
    connect(automatic, &QAction::toggled, automatic, [](bool isOn) { Prefs::placesAutoAdd.set(isOn); });
    m_commands->addSeparator();
    m_edits << m_commands->addAction(Text::ImportPlaces(), this, [this] { importPlaces(); });
    m_commands->addAction(Text::ExportPlaces.withEllipsis(), this, [this] { exportPlaces(); });
    m_commands->addSeparator();
    m_commands->addAction(Text::ShowPlacesFile(), this,
        [] { platform::revealFiles({TavPlacesEngine::singleton().filePath()}); });
}

QWidget *TavPlacesController::options()
{
    auto *commands = new VXPopupButton("gear", Text::PlaceCommands());
    commands->setMenu(m_commands);
    m_lock->setPixmap(tintedIcon("lock").pixmap(fontMetrics().height()));
    m_lock->setToolTip(Text::PlacesAreLocked());
    m_lock->setAccessibleName(Text::PlacesAreLocked());
    m_lock->hide();
    auto *bar = new KVColorView(&KVAppearance::secondaryBackgroundColor);
    auto *line = new QHBoxLayout(bar);
    line->setContentsMargins(10, 8, 10, 8);
    line->setSpacing(4);
    line->addWidget(buttonFor(m_add, "ToolbarButtonPlus"));
    line->addWidget(buttonFor(m_delete, "Minus"));
    line->addWidget(commands);
    line->addStretch(1);
    line->addWidget(m_lock);
    line->addWidget(m_count);
    return bar;
}

bool TavPlacesController::event(QEvent *event)
{
    if (event->type() == QEvent::Show || event->type() == QEvent::WindowActivate)
        showPlaces(); // someone else may have changed the list
    return ToolWindow::event(event);
}

void TavPlacesController::showPlaces()
{
    const QWidget *focused = QApplication::focusWidget();
    // A cell editor is a child of the viewport. Resetting the model now would close it and lose
    // the typed text, so the update waits for a later call, such as the next time the window is
    // activated.
    const bool isInEdit = focused && focused->parentWidget() == m_table->viewport();
    if (!isVisible() || isInEdit)
        return;
    TavPlacesEngine &engine = TavPlacesEngine::singleton();
    const Places all = engine.placesList();
    const bool isLocked = engine.fileIsLocked();
    // The first call always goes on, even if the engine's list is as empty as m_all. Otherwise an
    // empty table would never say why it's empty.
    if (!std::exchange(m_isFirstTime, false) && all == m_all && isLocked == m_isLocked)
        return;
    m_all = all;
    m_isLocked = isLocked;
    m_lock->setVisible(isLocked);
    for (QAction *edit : std::as_const(m_edits))
        edit->setEnabled(!isLocked);
    showAgain();
}

bool TavPlacesController::passesFilter(const TavOnePlace &place) const
{
    const QString text = m_filter->text();
    const QVariant name = m_filteredName->currentData();
    // An empty text lets every place through, whichever name is chosen. With a text but no chosen
    // name, the place as a whole is searched.
    if (text.isEmpty() || !name.isValid())
        return text.isEmpty() || place.placeContains(text, false);
    // Matches anywhere in the chosen text: with City chosen, "rom" finds Rome, but not a place
    // that has these letters only in its state.
    return (place.*placeTexts[name.toInt()].name).contains(text, Qt::CaseInsensitive);
}

void TavPlacesController::showAgain()
{
    const QHeaderView &header = *m_table->horizontalHeader();
    // Taken before setPlaces, whose reset clears the selection. The places themselves are kept,
    // not their row numbers, which filtering and sorting can change.
    const Places selected = selectedPlaces();
    Places shown = m_all;
    shown.removeIf([this](const TavOnePlace &place) { return !passesFilter(place); });
    sortPlaces(shown, PlacesModel::Column(header.sortIndicatorSection()), header.sortIndicatorOrder());
    m_model->setPlaces(shown, !m_isLocked);
    select(selected);
    showCount();
    tellWhyEmpty(shown.size());
}

void TavPlacesController::showCount()
{
    // The model may also contain the new row that isn't in m_all yet. With 5 stored places and an
    // empty row, shown is 6, and the label gives just the total.
    const auto all = int(m_all.size()), shown = m_model->rowCount();
    const QString count = all == 1 ? Text::OnePlace() : Text::NumberOfPlaces(all);
    m_count->setText(shown < all ? count + Text::NumberOfShownPlaces(shown, all) : count);
}

void TavPlacesController::tellWhyEmpty(qsizetype shown)
{
    // The order of the checks matters. If m_all has places, the filter must be hiding them; only
    // an empty m_all raises the question of a read error, then of a lock, and at last of a list
    // without places.
    if (shown > 0)
        m_nothing->setState({});
    else if (!m_all.isEmpty())
        m_nothing->setState({"magnifying-glass", Text::NoPlaceHasThis()});
    else if (const Result error = TavPlacesEngine::singleton().state())
        m_nothing->setState({"caution", Text::PlacesCannotBeRead(), resultText(error)});
    else if (m_isLocked)
        m_nothing->setState({"lock", Text::PlacesAreLocked()});
    else
        m_nothing->setState({"GPS_Pin", Text::NoPlaces(), Text::NoPlacesAdvice()});
}

TavPlacesController::Places TavPlacesController::selectedPlaces() const
{
    Places places;
    // selectedRows gives one index per row, not one per cell, so each selected place is added
    // once.
    for (const QModelIndex &row : m_table->selectionModel()->selectedRows())
        places << m_model->places()[row.row()];
    return places;
}

void TavPlacesController::select(const Places &places)
{
    // Each place is looked up by a linear search, so the number is limited. Reselecting 10,000 of
    // 10,000 places could take some 50 million comparisons; with the limit, it's at most a
    // million. Beyond the first 100 places, the selection isn't restored.
    constexpr qsizetype mostLookedFor = 100;
    QItemSelection rows;
    for (const TavOnePlace &place : places.mid(0, mostLookedFor)) {
        const auto row = int(m_model->places().indexOf(place));
        if (row >= 0)
            rows.select(m_model->index(row, 0), m_model->index(row, PlacesModel::ColumnCount - 1));
    }
    if (rows.isEmpty())
        return;
    const QModelIndex first = rows.indexes().first();
    // The reset also cleared the current cell. NoUpdate moves it without touching the selection,
    // which the next line then replaces in one go.
    m_table->selectionModel()->setCurrentIndex(first, QItemSelectionModel::NoUpdate);
    m_table->selectionModel()->select(rows, QItemSelectionModel::ClearAndSelect);
    m_table->scrollTo(first);
}

void TavPlacesController::openContextMenu(const QPoint &point)
{
    const Places places = selectedPlaces(); // the click has already selected the row
    if (places.size() != 1)
        return;
    auto *menu = new QMenu(this);
    // popup() returns at once, so the menu has to outlive this method and delete itself when it
    // closes.
    menu->setAttribute(Qt::WA_DeleteOnClose);
    fillPlaceMenu(*menu, places.first(), [this] {
        if (isVisible() && !isActiveWindow())
            showGUI(); // after long work, a message brings the main window to the front
    });
    menu->popup(m_table->viewport()->mapToGlobal(point));
}

// Shows the saved list again if the change failed.
bool TavPlacesController::change(const std::function<Result()> &edit)
{
    const Result error = edit();
    if (error) {
        // Reads the list directly, because showPlaces would do nothing while a cell is being
        // edited. This comes before the messages, so the table is already right when they appear.
        m_all = TavPlacesEngine::singleton().placesList();
        showAgain();
    }
    if (error == Result::NotFound)
        displayMessageAndInformation(Text::PlaceIsGone(), Text::PlaceIsGoneReason());
    else if (error)
        ioErrorNameRef(Text::ToChangePlaces, error, Text::Places());
    return !error;
}

// Updates the row in place, so that it doesn't move and the next cell stays open for editing after Tab.
void TavPlacesController::placeWasEdited(const std::optional<TavOnePlace> &former, const TavOnePlace &place)
{
    // The former place is looked up by value, since its row in the model isn't its index in m_all.
    // A new place gives -1 and is appended.
    const qsizetype row = former ? m_all.indexOf(*former) : -1;
    if (row >= 0)
        m_all[row] = place;
    else
        m_all << place;
    showCount();
    // Copies former and place, as this runs after the method has returned and the references may
    // no longer be valid.
    const auto store = [=] {
        TavPlacesEngine &engine = TavPlacesEngine::singleton();
        return former ? engine.replacePlace(*former, place) : engine.change([&](Places &places) {
            places << place;
            return true;
        });
    };
    // Lets the model's setData return first. If storing fails, change resets the model, which
    // mustn't happen while setData is still at work on a row.
    RunLoop::after(0, this, [=, this] { change(store); }); // this may show a message
}

void TavPlacesController::addPlace()
{
    m_table->selectionModel()->clearCurrentIndex(); // finishes editing the current cell
    // Has to come before addRow: clearing a filter rebuilds the rows through showAgain, and that
    // would drop the new one.
    m_filter->clear();
    // addRow doesn't go through showAgain, so the message for an empty list has to be removed
    // here.
    m_nothing->setState({});
    const QModelIndex first = m_model->index(m_model->addRow(), PlacesModel::Location);
    m_table->setFocus();
    m_table->setCurrentIndex(first);
    m_table->scrollTo(first);
    m_table->edit(first);
}

void TavPlacesController::deletePlaces()
{
    // Copied before the question is asked, so the places deleted are the ones it was about, even
    // if the selection changes meanwhile.
    const Places gone = selectedPlaces();
    const QString question =
        gone.size() == 1 ? Text::DeletePlaceQuestion() : Text::DeletePlacesQuestion(int(gone.size()));
    // After a success, change leaves the rows alone. They go when showPlaces next finds that the
    // engine's list differs from m_all.
    if (!gone.isEmpty() && confirm(question, Text::ItemsKeepPlaces(), Text::Delete, Stakes::Low))
        change([&] { return TavPlacesEngine::singleton().removePlaces(gone); });
}

void TavPlacesController::giveToSelection()
{
    const Places places = selectedPlaces();
    const ItemList items = ask<ItemWindows>()->frontmostSelection();
    // Does nothing, and gives no message, if the list is locked, if no items are selected or if
    // there isn't exactly one place to give.
    if (!m_isLocked && places.size() == 1 && !items.isEmpty())
        givePlaceTo(items, places.first());
}

void TavPlacesController::importPlaces()
{
    const QString path = QFileDialog::getOpenFileName(
        this, Text::ChoosePlacesFile(), {}, Text::PlacesFiles() + " (*.xml *.XML)");
    if (path.isEmpty())
        return;
    const Result error = TavPlacesEngine::singleton().readPlacesFileFromPath(path);
    // This result is reported as a file without places, apart from the errors that kept the file
    // from being read.
    if (error == Result::BadParameter)
        displayMessageAndInformation(Text::NoPlacesInFile(), path);
    else if (error)
        ioErrorNameRef(Text::ToImportPlaces, error, path);
}

void TavPlacesController::exportPlaces()
{
    const QString path = askWhereToSave(this,
        {.title = Text::ExportPlaces(),
            .folder = QDir::homePath(),
            .name = "Tavrolind Places",
            .suffix = "xml",
            .kind = Text::PlacesFiles()});
    // The path is null if people cancelled.
    if (path.isNull())
        return;
    if (const Result error = TavPlacesEngine::singleton().savePlacesToPath(path))
        ioErrorNameRef(Text::ToExportPlaces, error, path);
}

// After Stop, adds the places found so far.
void TavPlacesController::fillFromCatalogs()
{
    if (!confirm(Text::FillFromCatalogsQuestion(), Text::NewPlacesAreAdded(), Text::Add, Stakes::Low))
        return;
    Places found;
    // Only collects places and returns Ok however many it found. They're added in a single call
    // after the job, so the list isn't changed while catalogs are being read.
    const auto read = [&](Progress &progress) {
        found = placesOfItems(CatalogList::singleton().all(), progress);
        return Result::Ok;
    };
    if (runJob(ProgressLook{.title = Text::ReadingPlaces()}, read) == Result::Ok)
        TavPlacesEngine::singleton().addPlacesNoDuplicate(found);
}
