#pragma once

#include "catalog/hooks/wordlists.h"
#include "controls/dialogs/floatingpanel.h"
#include "core/text/textid.h"
#include "organize/words/words.h"

#include <QSet>

class EmptyStateView;
class QAction;
class QMenu;
class QTreeView;
class SearchField;
class WordList;
class WordTreeModel;

// The list of keywords or people, shared by everyone who uses the database. People can edit the list, add
// words to the items selected in the frontmost window, and find or change the items that have them.
class WordWindow : public FloatingPanel {
protected:
    struct Look {
        TextID title, advice; // `advice` is shown while the list is empty
        TextID onlyFromList, autoAdd;
    };

    WordWindow(Keys keys, WordLists::Kind kind, const Look &look);

    bool event(QEvent *event) override;
    void databaseLoaded() override { showWords(); }

private:
    enum class Needs { Nothing, OneWord, Words };
    using Command = void (WordWindow::*)();

    void addCommands();
    QAction *addCommand(TextID title, const QKeySequence &key, Command run, Needs needs);
    void addTagSearch(TextTaking<1> title, void (*search)(const QString &tag));
    QWidget *options();

    void showWords();
    void show(const Words &words);
    void select(const QString &word);
    QStringList selectedWords() const;
    QString selectedWord() const { return selectedWords().value(0); }

    void addWord();
    void editName();
    void deleteWords();
    void removeFromAllItems();
    void comeBack();
    void giveToSelection();
    void findItems();
    void importWords();

    const WordLists::Kind m_kind;
    const Look m_look;
    WordList &m_list;
    WordTreeModel *const m_model;
    QTreeView *const m_tree;
    SearchField *const m_filter;
    EmptyStateView *const m_nothing;
    QMenu *const m_commands;
    QAction *m_addCommand = nullptr;
    QAction *m_deleteCommand = nullptr;
    Words m_shown;
    QSet<QString> m_unfolded; // not updated while a filter expands everything
};

class QSRKeywordsController : public WordWindow {
public:
    static constexpr Keys keys = {"keywordsFrame", "pkyWo7"};
    QSRKeywordsController();
};

class QSRPeopleController : public WordWindow {
public:
    static constexpr Keys keys = {"peopleFrame", "pslistWo7"};
    QSRPeopleController();
};
