#pragma once

#include "mediatools/analysis/picturefacts.h"

#include <QDialog>

class QCheckBox;
class VextalItem;
using ItemList = QList<std::shared_ptr<VextalItem>>;

// Asks what to find out about photos. Starts with the choices made last since the program started.
class TavImageAnalyzer : public QDialog {
public:
    static void startAnalysingItemList(const ItemList &items, QWidget *parent);

private:
    TavImageAnalyzer(const ItemList &items, QWidget *parent);
    PictureAspects chosen() const;
    void deleteCacheData(const ItemList &items, QWidget *button);

    std::vector<std::pair<PictureAspect, QCheckBox *>> m_aspects;
    QCheckBox *m_ignoresExistingData;
};

// Analyzes a video and logs what appears in it, and when.
class TavVideoAnalyzer : public QDialog {
public:
    static void startAnalysingAVideo(const ItemList &film, QWidget *parent);

private:
    TavVideoAnalyzer(const ItemList &film, QWidget *parent);
};
