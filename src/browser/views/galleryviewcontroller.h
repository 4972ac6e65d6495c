#pragma once

#include "browser/views/iconviewcontroller.h"
#include "controls/players/avplayer.h"

// The icon view as a strip below a large picture of the first selected item. Videos play in place of the
// picture until something else is selected.
class VXGalleryViewController : public VXNewIconViewController {
public:
    bool canChangeCellSize() const override { return false; }
    bool canPlayPause() const override; // true if a single video is selected and its file is available
    void playPauseCurrentItem() override;
    // Scrolls only so far that the item shown above stays visible in the strip.
    void scrollItemAtIndexToTop(int index) override;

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
