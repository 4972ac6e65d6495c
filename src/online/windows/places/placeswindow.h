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

// The list of places that everybody who works with the database shares: to edit and fill it, to find what was
// made there, and to give a place to what is selected in the window in front.
class TavPlacesController : public ToolWindow {
public:
    static constexpr Keys keys = {"placesFrame", "placesWinOpen"};

    TavPlacesController();

protected:
    bool event(QEvent *event) override;
    void databaseLoaded() override { showPlaces(); }

private:
    using Places = TavPlacesEngine::Places;

    QWidget *filterBar();
    QWidget *options();
    void addCommands();

    void showPlaces(); // if anything about them has changed
    void showAgain(); // filtered and sorted anew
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
    QList<QAction *> m_edits; // that a locked list does not take
    QAction *m_add = nullptr, *m_delete = nullptr;
    Places m_all; // of which some are shown
    bool m_isLocked = false;
    bool m_isFirstTime = true;
};
