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

// A full-screen window for going through photos one by one to rate them and sort out bad ones. It goes
// through the items of a window's view in the same order and skips items without a picture. The program has
// only one viewer.
//
// At first the stored thumbnail is shown. It is replaced by the photo itself as soon as that has been decoded
// to fit the screen, and by the photo in full size when people zoom in.
class TavQuickLook : public QWidget {
public:
    static TavQuickLook &singleton();
    ~TavQuickLook() override;

    // For a folder, the window shows its contents, and the viewer shows the first item in it that has a
    // picture.
    void showItem(const ItemRef &item, VextalWindowControllerProtocol *window);
    static bool canDisplayItem(const VextalItem &item);
    static bool canShowItem(const VextalItem &item); // true for every folder, even without pictures
    ItemRef currentItem() const { return m_item; } // null while the viewer is closed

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

    void run(const char *command, int tag = 0); // runs a command on the current item
    void deleteItem(bool withOriginal);
    void showWhatTookItsPlace();

    VextalWindowControllerProtocol *m_window = nullptr;
    QMetaObject::Connection m_viewsEnd;
    ItemRef m_item;
    pmrToken m_token; // token of the item it stands for; kept because a deleted item can't be asked anymore
    int m_index = 0; // the item's index in the view when it was displayed
    bool m_goesForward = true;
    bool m_isThumbnail = false; // the thumbnail is shown because the file isn't available
    bool m_isFullSize = false; // shown or being loaded in full size
    ItemKeyCommands m_keys;

    KVSuperQLView *m_picture;
    ViewerCockpit *m_cockpit;
    HistogramView *m_histogram;
    QProgressBar *m_progress;
    QTimer m_showProgress, m_selectInView, m_sizeChange;
    PictureCache m_cache;
    LatestJob m_fullSize, m_permissions;
};
