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

// A large look at the selected items, one at a time: the picture itself while its medium is there, else the
// thumbnail, the text or the icon that the catalogue has. Films and songs play.
class QuickLookPanel : public ToolWindow {
public:
    explicit QuickLookPanel(QWidget *window); // stays in front of it

    // Keys that the panel does not need go to `view`, so that the selection can be moved behind it.
    void showItems(const ItemList &items, QWidget *view);
    ItemRef currentItem() const { return m_items.value(m_index); }
    QImage picture() const; // null until one is decoded

protected:
    void databaseWillLoad() override { close(); }
    void keyPressEvent(QKeyEvent *event) override;
    void hideEvent(QHideEvent *event) override;

private:
    class Stage;

    QToolButton *pageButton(const QString &icon, TextID title, int step);
    void showItem(qsizetype index);
    void decodePicture(const ItemRef &item);
    void play();
    void placeOver(const QWidget *view);

    ItemList m_items;
    bool m_isOutdated = false; // their IDs may by now name other files
    qsizetype m_index = 0;
    QPointer<QWidget> m_view;
    Stage *m_stage;
    ElidedLabel *m_caption;
    QToolButton *m_previous;
    QToolButton *m_next;
    LatestJob m_decoder;
    QTimer m_whenPeoplePause; // they may step through many films
    KVAVPlayer m_player;
};
