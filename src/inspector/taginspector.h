#pragma once

#include "controls/dialogs/selectionpanel.h"
#include "core/base/latestjob.h"
#include "inspector/rowowner.h"
#include "typing/editeditems.h"
#include "vision/taggingplugin.h"

#include <optional>

class ElidedLabel;
class PreviewView;
class QLabel;
class QTreeWidget;
class QVBoxLayout;
class RowView;

// Shows the picture of the first selected item in the active window, the tags that the tagging engine
// suggests, and the item's keywords. Clicking a tag adds it to the keywords.
class QSRTagInspector : public SelectionPanel, private RowOwner {
public:
    static constexpr Keys keys = {"tagInspectorFrame", "tagInspectorWO"};

    QSRTagInspector();

protected:
    void hideEvent(QHideEvent *event) override;
    void appWillTerminate() override { endEditing(); }
    void databaseWillLoad() override;
    void databaseLoaded() override { showSelectionLater(); }

private:
    void runRowCommand(InspectorCommand) override { }
    void changeValue(const InspectorRow &row, const QVariant &value) override;
    QStringList suggestions(const InspectorRow &row, const QString &typed) override;
    void addLabelCommands(QMenu &menu, const InspectorRow &row) override;
    bool hasSectionCommands(const QString &, bool) override { return false; }
    void addSectionCommands(QMenu &, const QString &, bool) override { }
    void addTokenCommands(QMenu &menu, const InspectorRow &row, const QString &token) override;

    void observeChanges();
    void showSelection(const ItemList &items) override { display(items.value(0)); }
    void display(const ItemRef &item);
    void showKeywords();
    void findTags();
    void showTags(const std::optional<PictureTags> &tags);
    void showNote(const QString &text); // shows a text instead of the tags; null shows the tags
    void addKeyword(const QString &tag);
    bool takesKeywords() const;
    void endEditing();

    ItemRef m_item;
    EditedItems m_edited; // the same item, for saving what people type
    QByteArray m_picture;
    PreviewView *const m_preview;
    ElidedLabel *const m_name;
    QTreeWidget *const m_tags;
    QLabel *const m_note;
    QVBoxLayout *const m_column;
    RowView *m_keywords = nullptr; // null if the item can't have keywords
    LatestJob m_tagger;
};
