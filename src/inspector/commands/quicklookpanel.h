#pragma once

#include "catalog/items/itemref.h"
#include "controls/dialogs/toolwindow.h"
#include "controls/players/avplayer.h"
#include "core/base/latestjob.h"
#include "core/text/textid.h"

#include <QPointer>
#include <QTimer>

class ElidedLabel;
class QToolButton;

// Shows the selected items in a large window, one at a time: the file itself while its disk is available, or
// else the thumbnail, text or icon from the catalog. Videos and songs play.
class QuickLookPanel : public ToolWindow {
public:
    explicit QuickLookPanel(QWidget *window); // stays in front of this window

    // Keys that the panel doesn't need go to `view`, so people can change the selection there while the panel
    // is open.
    void showItems(const ItemList &items, QWidget *view);
    ItemRef currentItem() const { return m_items.value(m_index); }
    QImage picture() const; // null until a picture is decoded
    QString text() const; // shown in place of a picture
    bool changesItems() const override { return true; }

protected:
    void databaseWillLoad() override { close(); }
    void keyPressEvent(QKeyEvent *event) override;
    void hideEvent(QHideEvent *event) override;

private:
    class Stage;

    QToolButton *pageButton(const QString &icon, TextID title, int step);
    void showItem(qsizetype index);
    void readFile(const ItemRef &item);
    void readText(const ItemRef &item);
    void decodePicture(const ItemRef &item);
    void play();
    void placeOver(const QWidget *view);

    ItemList m_items;
    bool m_isOutdated = false; // the items' IDs may now belong to other files
    qsizetype m_index = 0;
    QPointer<QWidget> m_view;
    Stage *m_stage;
    ElidedLabel *m_caption;
    QToolButton *m_previous;
    QToolButton *m_next;
    LatestJob m_reader;
    QTimer m_whenPeoplePause; // waits until people stop, since they may go through many videos
    KVAVPlayer m_player;
};
