#pragma once

#include "controls/dialogs/editeditems.h"
#include "controls/dialogs/selectionpanel.h"
#include "core/base/latestjob.h"
#include "inspector/rowowner.h"
#include "vision/taggingplugin.h"

#include <optional>

class ElidedLabel;
class PreviewView;
class QLabel;
class QTreeWidget;
class QVBoxLayout;
class RowView;

// The picture of the first item that is selected in the window in front, what the tagging engine sees in it,
// and its keywords. A click on a tag makes it one of those.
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
    void showNote(const QString &text); // in place of the tags; null: they are there
    void addKeyword(const QString &tag);
    bool takesKeywords() const;
    void endEditing();

    ItemRef m_item;
    EditedItems m_edited; // the same
    QByteArray m_picture;
    PreviewView *const m_preview;
    ElidedLabel *const m_name;
    QTreeWidget *const m_tags;
    QLabel *const m_note;
    QVBoxLayout *const m_column;
    RowView *m_keywords = nullptr; // none for what has no keywords
    LatestJob m_tagger;
};
