#pragma once

#include <QColor>
#include <QImage>
#include <functional>

class TavMovieThumbnailGeneratorProtocol;

// The appearance of a video's contact sheet.
struct MovieSheetLook {
    enum Title { NoTitle, FileName, FullPath };

    int rows = 5, columns = 3;
    QColor background = Qt::white;
    Title title = FileName;
    bool showsDetails = true;
    QString footer;
    QColor textColor = Qt::black; // of the title, details and footer
    Qt::Alignment textSide = Qt::AlignHCenter;
    bool showsTimes = true;
    Qt::Alignment timeSide = Qt::AlignLeft;
    bool hasShadows = false, hasBorders = false;
};

// Draws frames taken at even intervals, below a header. Calls `goesOn` with the number of each frame before
// reading it. Returns null if `goesOn` returns false or a frame can't be read. Can be used on any thread.
QImage contactSheetImage(TavMovieThumbnailGeneratorProtocol &movie, const QString &path,
    const MovieSheetLook &look, const std::function<bool(int frame)> &goesOn);
