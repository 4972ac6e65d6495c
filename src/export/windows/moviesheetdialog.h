#pragma once

#include "export/sheets/moviesheets.h"
#include "metadata/client/moviegenerators.h"

#include <QDialog>
#include <QTimer>

class QLabel;

// Asks what the contact sheets of videos should look like, shows a preview with black frames, and then asks
// where to save them.
class QSRMovieContactSheet : public QDialog {
public:
    QSRMovieContactSheet(const ItemList &movies, QWidget *parent);

    const MovieSheets &sheets() const { return m_sheets; } // valid once the dialog is accepted

private:
    QWidget *settings();
    void settingHasChanged();
    void showPreview();
    void generateContactSheet();
    QString askForFile();

    const ItemList m_movies;
    TavMovieThumbnailPreviewGenerator m_previewMovie;
    QLabel *const m_preview;
    QTimer m_untilNextPreview;
    bool m_previewNeedsRedraw = false;
    MovieSheets m_sheets;
};
