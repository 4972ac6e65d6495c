#pragma once

#include "controls/commands/itemcommands.h"
#include "controls/dialogs/toolwindow.h"
#include "core/base/latestjob.h"

#include <QImage>

class KVDragDropImageView;
class QComboBox;
class QLabel;
class QPushButton;
class QSlider;
class QStackedWidget;
class SearchScope;
struct SimilarPhotos;

// Takes a picture, and finds the photos in catalogues that are like it. The main window shows them.
class VXFindSimilarPhotos : public ToolWindow {
public:
    VXFindSimilarPhotos();

    static void showFindSimilarWindowForItem(const ItemRef &item); // null: people choose a picture there
    static void showFindSimilarWindowForFile(const QString &path); // a photo, a film or a document

    void setupGUIWithImage(const QImage &image, const QString &name);
    void findPhotosSimilarToFile(const QString &path);
    SimilarPhotos chosenSearch() const;
    void startFindSimilars();

private:
    void addOptions();
    void compareKindMenuChanged();

    QImage m_reference;
    LatestJob m_reading; // of the reference, from a file

    KVDragDropImageView *const m_itemImageField;
    QLabel *const m_itemNameField;
    QComboBox *const m_similarKindMenu;
    QStackedWidget *const m_optionsTabView;
    QSlider *const m_howSimilarSlider;
    QComboBox *const m_colorFinderColorSelector;
    QComboBox *const m_colorFinderOptionSelector;
    QSlider *const m_autoTagsNumMatchesSlider;
    QLabel *const m_autoTagsEngineNameField;
    SearchScope *const m_scope;
    QPushButton *const m_findButton;
};

void offerFindSimilarPhotos(QObject *owner); // for the selection, and without one
std::span<const ItemCommand> findSimilarCommands();
