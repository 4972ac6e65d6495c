#pragma once

#include "catalog/hooks/wordlists.h"
#include "controls/dialogs/toolwindow.h"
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

// The keywords or the people that everybody who works with the database can give to items: to edit the list,
// to give them to what is selected in the window in front, and to find or change the items that have them.
class WordWindow : public ToolWindow {
protected:
    struct Look {
        TextID title, advice; // the second while the list is empty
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
    bool change(const std::function<bool(Words &)> &edit);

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
    QSet<QString> m_unfolded; // unless a filter unfolds all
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
