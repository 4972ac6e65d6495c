#pragma once

#include <QComboBox>

// A menu for choosing the database folder for new catalogs. It lists the database itself and then all its
// folders as an indented tree, and is kept up to date. The last choice is selected at first.
class QSRFolderMenuController : public QComboBox {
    Q_OBJECT
public:
    explicit QSRFolderMenuController(QWidget *parent = nullptr);

    void selectFolder(quint32 folder); // does nothing if the folder doesn't exist
    quint32 selectedFolderID() const; // also remembers the choice; 0 is the database itself

private:
    void updateFolderList(quint32 chosen);
    void addAllFoldersInFolder(quint32 parent, const QString &path);
    void noteChoice();

    // Folder IDs change when a database is loaded. If an older version has chosen last, only the title is
    // known.
    QString m_chosenPath, m_chosenTitle;
};
