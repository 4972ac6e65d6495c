#pragma once

#include "catalog/items/itemref.h"
#include "catalog/storage/token.h"
#include "controls/commands/itemkeys.h"
#include "core/base/latestjob.h"
#include "metadata/pictures/picturecache.h"

#include <QTimer>
#include <QWidget>

class HistogramView;
class KVSuperQLView;
class QProgressBar;
class VextalViewControllerProtocol;
class VextalWindowControllerProtocol;
class ViewerCockpit;

// A window of the size of the screen for going through photos one by one, and rating and weeding them. It
// steps through the items of the view that a window shows, in that order, and passes over what has no
// picture. There is one for the whole program.
//
// The picture of the file takes the place of the stored thumbnail as soon as it is decoded, and that in full
// size the place of the one that fits the screen when people zoom in.
class TavQuickLook : public QWidget {
public:
    static TavQuickLook &singleton();
    ~TavQuickLook() override;

    // Of a folder, the window shows its content, and the viewer the first item there that has a picture.
    void showItem(const ItemRef &item, VextalWindowControllerProtocol *window);
    static bool canDisplayItem(const VextalItem &item);
    static bool canShowItem(const VextalItem &item); // also a folder, whatever it holds
    ItemRef currentItem() const { return m_item; } // null: closed

    void nextItem() { step(true); }
    void previousItem() { step(false); }

protected:
    bool eventFilter(QObject *control, QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void hideEvent(QHideEvent *event) override;

private:
    TavQuickLook();
    void prepareTimers();
    void connectCockpit();
    void observeModel();
    void offerCommands();
    void prepareAppearance();
    void showHistogram(bool show);

    VextalViewControllerProtocol *view() const; // null while the viewer is closed
    void followWindow(VextalWindowControllerProtocol *window);
    void enterFolder(const ItemRef &folder);
    ItemList displayableItems(int from, bool forward, int count) const;
    void step(bool forward);
    void selectInView();

    void display(const ItemRef &item, bool forward = true);
    void wantPictures(bool forward);
    void showValues();
    void showTitle();
    void showStoredThumbnail();
    void pictureArrived(const ItemRef &item);
    void showPicture(const PictureCache::Picture &picture, bool isNew);
    void scaleHasChanged();
    void loadFullSize();
    void findOutWhatIsAllowed();
    void setLoading(bool isLoading);

    void run(const char *command, int tag = 0); // on the current item
    void deleteItem(bool withOriginal);
    void showWhatTookItsPlace();

    VextalWindowControllerProtocol *m_window = nullptr;
    QMetaObject::Connection m_viewsEnd;
    ItemRef m_item;
    pmrToken m_token; // what stands behind it; once that is deleted, it can no longer be asked
    int m_index = 0; // in the view, when it was displayed
    bool m_goesForward = true;
    bool m_isThumbnail = false; // for want of the file
    bool m_isFullSize = false; // or being loaded
    ItemKeyCommands m_keys;

    KVSuperQLView *m_picture;
    ViewerCockpit *m_cockpit;
    HistogramView *m_histogram;
    QProgressBar *m_progress;
    QTimer m_showProgress, m_selectInView, m_sizeChange;
    PictureCache m_cache;
    LatestJob m_fullSize, m_permissions;
};
