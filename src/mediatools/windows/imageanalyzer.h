#pragma once

#include "mediatools/analysis/picturefacts.h"

#include <QDialog>

class QCheckBox;
class VextalItem;
using ItemList = QList<std::shared_ptr<VextalItem>>;

// Asks what is to be found out about photos. It begins with what people chose last in this run.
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

// Tells what a film shows, and when, in the log.
class TavVideoAnalyzer : public QDialog {
public:
    static void startAnalysingAVideo(const ItemList &film, QWidget *parent);

private:
    TavVideoAnalyzer(const ItemList &film, QWidget *parent);
};
