#pragma once

#include "cataloging/request/questions.h"

#include <QStringList>

class QWidget;

// Asks the questions in windows. Install this in programs that have a screen.
class QuestionsInWindows : public CatalogingQuestions {
public:
    QString insertVolume(quint32 catalog) override;
    DuplicateAnswer duplicate(const DuplicateQuestion &question) override;
    bool editSettings(catSettingsBlock &request) override;
};

// What people chose in one of the dialogs for new catalogs. `paths` is empty if they canceled. Pass each path
// to VXImportManager::addPathForCataloging().
struct NewCatalogChoice {
    QStringList paths;
    quint32 targetFolder = 0; // in the database
};
NewCatalogChoice chooseDisksToCatalog(QWidget *parent);
NewCatalogChoice chooseFoldersToCatalog(QWidget *parent);
