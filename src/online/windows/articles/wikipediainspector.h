#pragma once

#include "catalog/entries/itemsasseen.h"
#include "controls/dialogs/selectionpanel.h"
#include "controls/widgets/emptystate.h"
#include "online/services/placeservices.h"

class QComboBox;
class QScrollArea;

// Shows encyclopedia articles about places near the first selected item.
class VXWikipediaInspector : public SelectionPanel {
public:
    static constexpr Keys keys = {"wikipediaFrame", "pWWWo"};
    static constexpr auto command = "showHideWikipediaInspector";

    VXWikipediaInspector();

    // Opens the window with articles about this area. They remain until the selection changes.
    static void showNear(const ExifPosition &position);

protected:
    void showSelection(const ItemList &items) override { showPlace(placeOfFirst(items)); }
    void databaseWillLoad() override { showPlace({}); }
    void databaseLoaded() override { showSelectionLater(); }

private:
    using Answer = PlaceAnswer<QList<EncyclopediaArticle>>;
    struct Place {
        std::optional<ExifPosition> position = {};
        ItemRef item = {}; // the item at that position; may be null
    };

    static Place placeOfFirst(const ItemList &items);
    void showPlace(const Place &place);
    void askAgain();
    void showArticles();
    EmptyState reasonForNone() const;
    QWidget *makeArticle(const EncyclopediaArticle &article);
    void copyToCaption(const EncyclopediaArticle &article);

    Place m_place;
    ItemsAsSeen m_seen; // refers to `m_place.item`
    PlaceQuestion m_question;
    Answer m_answer;
    QComboBox *const m_languages;
    QScrollArea *const m_articles;
    EmptyStateView *const m_note; // shown if there are no articles
};
