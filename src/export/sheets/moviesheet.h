#pragma once

#include <QColor>
#include <QImage>
#include <functional>

class TavMovieThumbnailGeneratorProtocol;

// What the contact sheet of a film looks like.
struct MovieSheetLook {
    enum Title { NoTitle, FileName, FullPath };

    int rows = 5, columns = 3;
    QColor background = Qt::white;
    Title title = FileName;
    bool showsDetails = true;
    QString footer;
    QColor textColor = Qt::black; // of title, details and footer
    Qt::Alignment textSide = Qt::AlignHCenter;
    bool showsTimes = true;
    Qt::Alignment timeSide = Qt::AlignLeft;
    bool hasShadows = false, hasBorders = false;
};

// Frames of the film at even intervals, below a header. `goesOn` is asked before each frame, whose number it
// gets. Null when it says no, or when a frame cannot be read. Any thread.
QImage contactSheetImage(TavMovieThumbnailGeneratorProtocol &movie, const QString &path,
    const MovieSheetLook &look, const std::function<bool(int frame)> &goesOn);
