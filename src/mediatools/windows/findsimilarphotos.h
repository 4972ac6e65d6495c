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

// Finds photos in catalogs that are similar to a reference picture, and shows them in the main window.
class VXFindSimilarPhotos : public ToolWindow {
public:
    VXFindSimilarPhotos();

    // If null, people choose a picture in the window.
    static void showFindSimilarWindowForItem(const ItemRef &item);
    static void showFindSimilarWindowForFile(const QString &path); // a photo, video or document

    void setupGUIWithImage(const QImage &image, const QString &name);
    void findPhotosSimilarToFile(const QString &path);
    SimilarPhotos chosenSearch() const;
    void startFindSimilars();

private:
    void addOptions();
    void compareKindMenuChanged();

    QImage m_reference;
    LatestJob m_reading; // loads the reference from a file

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

void offerFindSimilarPhotos(QObject *owner); // adds a command that also works without a selection
std::span<const ItemCommand> findSimilarCommands();
