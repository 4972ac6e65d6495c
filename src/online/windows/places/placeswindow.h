#pragma once

#include "controls/dialogs/toolwindow.h"
#include "online/places/placesengine.h"

class EmptyStateView;
class PlacesModel;
class QAction;
class QComboBox;
class QLabel;
class QMenu;
class QTableView;
class SearchField;

// The list of places, shared by everyone who uses the database. People can edit it, add places from catalogs,
// find photos taken at a place, and add a place to the items selected in the frontmost window.
class TavPlacesController : public ToolWindow {
public:
    static constexpr Keys keys = {"placesFrame", "placesWinOpen"};

    TavPlacesController();
    bool changesItems() const override; // it can give them places

protected:
    bool event(QEvent *event) override;
    void databaseLoaded() override { showPlaces(); }

private:
    using Places = TavPlacesEngine::Places;

    QWidget *filterBar();
    QWidget *options();
    void addCommands();

    void showPlaces(); // does nothing unless something has changed
    void showAgain(); // filters and sorts the places again
    bool passesFilter(const TavOnePlace &place) const;
    void showCount();
    void tellWhyEmpty(qsizetype shown);
    Places selectedPlaces() const;
    void select(const Places &places);
    void openContextMenu(const QPoint &point);

    bool change(const std::function<Result()> &edit);
    void placeWasEdited(const std::optional<TavOnePlace> &former, const TavOnePlace &place);
    void addPlace();
    void deletePlaces();
    void giveToSelection();
    void importPlaces();
    void exportPlaces();
    void fillFromCatalogs();

    PlacesModel *const m_model;
    QTableView *const m_table;
    SearchField *const m_filter;
    QComboBox *const m_filteredName;
    EmptyStateView *const m_nothing;
    QMenu *const m_commands;
    QLabel *const m_count;
    QLabel *const m_lock;
    QList<QAction *> m_edits; // disabled if the list is locked
    QAction *m_add = nullptr, *m_delete = nullptr;
    Places m_all; // including those that the filter hides
    bool m_isLocked = false;
    bool m_isFirstTime = true;
};
