#pragma once

#include "browser/views/iconviewcontroller.h"
#include "controls/players/avplayer.h"

// The icon view as a strip, below a large picture of the first selected item. A film plays in its place,
// until something else is selected.
class VXGalleryViewController : public VXNewIconViewController {
public:
    bool canChangeCellSize() const override { return false; }
    bool canPlayPause() const override; // a single film, which is there now
    void playPauseCurrentItem() override;
    void scrollItemAtIndexToTop(int index) override; // as far as what is shown large stays in the strip

protected:
    QWidget *makeView() override;
    void dropItems() override;
    void readItems() override;
    void itemChanged(const pmrToken &item, Change change) override;
    void bulkChangeDone() override;
    void reportSelection() override;
    void toggleQuickLook(bool wasSpaceKey) override;

private:
    class LargePicture;

    ItemRef firstSelectedItem() const { return tavrolindItemAtIndex(indexOfFirstSelectedItem()); }
    void handleNonCommandKey(int key) override;

    LargePicture *m_picture = nullptr;
    KVAVPlayer m_player;
    ItemRef m_playedItem;
};
