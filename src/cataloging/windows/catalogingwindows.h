#pragma once

#include <QStringList>

class QWidget;

// Lets windows answer CatalogingQuestions. Once, at start, where people are in front of a screen.
void provideCatalogingWindows();

// What people chose in one of the panels for new catalogues; no paths when they cancelled. The caller hands
// each to VXImportManager::addPathForCataloging().
struct NewCatalogChoice {
    QStringList paths;
    quint32 targetFolder = 0; // of the database
};
NewCatalogChoice chooseDisksToCatalog(QWidget *parent);
NewCatalogChoice chooseFoldersToCatalog(QWidget *parent);
