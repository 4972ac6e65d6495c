#pragma once

#include "catalog/items/itemref.h"
#include "core/base/results.h"

#include <QPointer>
#include <functional>

class QWidget;
class VextalItem;

// Plays the video of an item on top of the view that shows its picture, with a control bar below. The player
// is a child of that view, follows its size and is deleted with it. If the video can't be played, people are
// told and the picture is shown again. For a song there is only the bar, and the view's contentsRect() is the
// room left for its picture. Nothing plays before setupPlayerForView() or after removePlayer().
class KVAVPlayer {
public:
    KVAVPlayer() = default;
    ~KVAVPlayer();
    KVAVPlayer(const KVAVPlayer &) = delete;

    static bool canPlayFile(const VextalItem &item);

    // Starts playing. Returns Result::Missing if the file can't be reached; people may have been asked to
    // insert the medium.
    Result setupPlayerForView(QWidget *view, const ItemRef &item);
    bool isSetUp() const;
    void removePlayer();
    std::function<void(const QString &reason)> couldNotPlay; // if empty, an alert tells people

    void playPause();
    void increaseVolume();
    void lowerVolume();

    static QString stringForCMTime(double seconds); // for file names: "1.02.03"

private:
    class Panel;
    QPointer<Panel> m_panel;
};
