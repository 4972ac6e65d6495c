#pragma once

#include <QComboBox>

// Into which folder of the database new catalogues go: the database itself, a separator, and its folders as
// an indented tree that follows their changes. It begins with the one that was chosen last.
class QSRFolderMenuController : public QComboBox {
public:
    explicit QSRFolderMenuController(QWidget *parent = nullptr);

    void selectFolder(quint32 folder); // nothing when there is no such
    quint32 selectedFolderID() const; // and remembers the choice; 0 is the database

private:
    void updateFolderList(quint32 chosen);
    void addAllFoldersInFolder(quint32 parent, int level);

    QString m_chosenTitle; // with its indentation; it outlasts the IDs, which a database deals as it loads
};
