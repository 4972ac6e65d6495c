#pragma once

#include "catalog/hooks/wordlists.h"
#include "organize/words/words.h"

#include <QAbstractItemModel>
#include <memory>

// Keywords as a tree, or people as a list. Creates rows only for expanded keywords.
class WordTreeModel : public QAbstractItemModel {
public:
    explicit WordTreeModel(WordLists::Kind kind, QObject *parent = nullptr);

    void setWords(const Words &words);
    QString word(const QModelIndex &index) const; // includes all levels
    // If the word isn't there, returns its nearest existing parent.
    QModelIndex indexOf(const QString &word) const;

    // Called after people rename a word or drag it elsewhere.
    std::function<void(const QString &from, const QString &to)> renamed;

    QModelIndex index(int row, int column, const QModelIndex &parent = {}) const override;
    QModelIndex parent(const QModelIndex &index) const override;
    int rowCount(const QModelIndex &parent = {}) const override;
    int columnCount(const QModelIndex & = {}) const override { return 1; }
    bool hasChildren(const QModelIndex &parent = {}) const override;
    QVariant data(const QModelIndex &index, int role) const override;
    bool setData(const QModelIndex &index, const QVariant &value, int role) override;
    Qt::ItemFlags flags(const QModelIndex &index) const override;

    Qt::DropActions supportedDropActions() const override { return Qt::CopyAction | Qt::MoveAction; }
    QStringList mimeTypes() const override;
    QMimeData *mimeData(const QModelIndexList &indexes) const override;
    bool canDropMimeData(const QMimeData *data, Qt::DropAction action, int row, int column,
        const QModelIndex &parent) const override;
    bool dropMimeData(const QMimeData *data, Qt::DropAction action, int row, int column,
        const QModelIndex &parent) override;

private:
    struct Node {
        Words::Child word;
        Node *parent = nullptr;
        int row = 0;
        bool isUnfolded = false;
        std::vector<std::unique_ptr<Node>> children = {};
    };

    Node &node(const QModelIndex &index) const;
    std::vector<std::unique_ptr<Node>> &childrenOf(Node &node) const;

    const WordLists::Kind m_kind;
    Words m_words;
    mutable Node m_root;
};
