#pragma once

#include "cataloging/request/questions.h"

#include <QStringList>

class QWidget;

// Asks in windows; for where people are in front of a screen.
class QuestionsInWindows : public CatalogingQuestions {
public:
    QString insertVolume(quint32 catalog) override;
    DuplicateAnswer duplicate(const DuplicateQuestion &question) override;
    bool editSettings(catSettingsBlock &request) override;
    void tellInPassing(const QString &text) override;
};

// What people chose in one of the panels for new catalogues; no paths when they cancelled. The caller hands
// each to VXImportManager::addPathForCataloging().
struct NewCatalogChoice {
    QStringList paths;
    quint32 targetFolder = 0; // of the database
};
NewCatalogChoice chooseDisksToCatalog(QWidget *parent);
NewCatalogChoice chooseFoldersToCatalog(QWidget *parent);
