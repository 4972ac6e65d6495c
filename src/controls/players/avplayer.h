#pragma once

#include "catalog/items/itemref.h"
#include "core/base/results.h"

#include <QPointer>
#include <functional>

class QWidget;
class VextalItem;

// Plays the film of an item over the view that shows its picture, with a bar below it. It lies in that view,
// follows its size and ends with it; when the film cannot be played, people are told and the picture is back.
// Of a song there is only the bar; the view's contentsRect() is what remains for its picture.
// Nothing is played until setupPlayerForView(), and after removePlayer().
class KVAVPlayer {
public:
    KVAVPlayer() = default;
    ~KVAVPlayer();
    KVAVPlayer(const KVAVPlayer &) = delete;

    static bool canPlayFile(const VextalItem &item);

    // Begins to play. Result::Missing when the file cannot be reached; it may have asked people for the
    // medium.
    Result setupPlayerForView(QWidget *view, const ItemRef &item);
    bool isSetUp() const;
    void removePlayer();
    std::function<void(const QString &reason)> couldNotPlay; // without one, an alert tells people

    void playPause();
    void increaseVolume();
    void lowerVolume();

    static QString stringForCMTime(double seconds); // for file names: "1.02.03"

private:
    class Panel;
    QPointer<Panel> m_panel;
};
