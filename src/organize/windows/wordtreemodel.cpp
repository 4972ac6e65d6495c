#include "organize/windows/wordtreemodel.h"

#include "controls/editors/tokenfield.h"
#include "core/base/runloop.h"
#include "core/text/stringutils.h"

#include <QFontMetrics>
#include <QGuiApplication>
#include <QMimeData>

// In addition to the type for text fields.
static const QString dragInsideType = "application/x-tavrolind-keywords-of-list";

WordTreeModel::WordTreeModel(WordLists::Kind kind, QObject *parent)
    : QAbstractItemModel(parent)
    , m_kind(kind)
{
}

void WordTreeModel::setWords(const Words &words)
{
    beginResetModel();
    m_words = words;
    m_root = {.word = {.hasChildren = words.count() > 0}};
    endResetModel();
}

WordTreeModel::Node &WordTreeModel::node(const QModelIndex &index) const
{
    return index.isValid() ? *static_cast<Node *>(index.internalPointer()) : m_root;
}

std::vector<std::unique_ptr<WordTreeModel::Node>> &WordTreeModel::childrenOf(Node &node) const
{
    if (std::exchange(node.isUnfolded, true) || !node.word.hasChildren)
        return node.children;
    std::vector<std::pair<QByteArray, Words::Child>> sorted;
    for (Words::Child &child : m_words.children(node.word.path))
        sorted.emplace_back(naturalSortKey(child.path), std::move(child));
    std::ranges::stable_sort(sorted, [](const auto &a, const auto &b) { return a.first < b.first; });
    node.children.reserve(sorted.size());
    for (auto &[key, child] : sorted)
        node.children.push_back(
            std::make_unique<Node>(Node{std::move(child), &node, int(node.children.size())}));
    return node.children;
}

QString WordTreeModel::word(const QModelIndex &index) const
{
    return node(index).word.path;
}

QModelIndex WordTreeModel::indexOf(const QString &word) const
{
    QModelIndex found;
    const QStringList levels = m_kind == WordLists::Kind::Keywords ? word.split('|') : QStringList(word);
    for (qsizetype level = 1; level <= levels.size(); ++level) {
        const QString path = levels.mid(0, level).join('|');
        const auto &children = childrenOf(node(found));
        const auto child = std::ranges::find_if(
            children, [&](const auto &child) { return isEqualToString(child->word.path, path, false); });
        if (child == children.end())
            break;
        found = createIndex((*child)->row, 0, child->get());
    }
    return found;
}

QModelIndex WordTreeModel::index(int row, int column, const QModelIndex &parent) const
{
    const auto &children = childrenOf(node(parent));
    const bool isThere = row >= 0 && size_t(row) < children.size() && column == 0;
    return isThere ? createIndex(row, column, children[size_t(row)].get()) : QModelIndex();
}

QModelIndex WordTreeModel::parent(const QModelIndex &index) const
{
    Node *parent = node(index).parent;
    return parent && parent != &m_root ? createIndex(parent->row, 0, parent) : QModelIndex();
}

int WordTreeModel::rowCount(const QModelIndex &parent) const
{
    return int(childrenOf(node(parent)).size());
}

bool WordTreeModel::hasChildren(const QModelIndex &parent) const
{
    return node(parent).word.hasChildren;
}

QVariant WordTreeModel::data(const QModelIndex &index, int role) const
{
    if (role == Qt::SizeHintRole)
        return QSize(0, QFontMetrics(QGuiApplication::font()).height() + 8);
    if (role != Qt::DisplayRole && role != Qt::EditRole)
        return {};
    const QString path = word(index);
    return m_kind == WordLists::Kind::Keywords ? path.section('|', -1) : path;
}

bool WordTreeModel::setData(const QModelIndex &index, const QVariant &value, int role)
{
    const QString old = word(index), parent = word(index.parent());
    const QString name = m_words.cleaned(value.toString());
    if (role != Qt::EditRole || name.isEmpty() || name == data(index, Qt::EditRole))
        return false;
    // Close the editor first, because this asks people a question.
    RunLoop::after(0, this, [=, this] { renamed(old, parent.isEmpty() ? name : parent + '|' + name); });
    return false;
}

Qt::ItemFlags WordTreeModel::flags(const QModelIndex &index) const
{
    const Qt::ItemFlags drops = m_kind == WordLists::Kind::Keywords ? Qt::ItemIsDropEnabled : Qt::NoItemFlags;
    if (!index.isValid())
        return drops;
    return drops | Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemIsEditable | Qt::ItemIsDragEnabled;
}

QStringList WordTreeModel::mimeTypes() const
{
    return {dragInsideType};
}

QMimeData *WordTreeModel::mimeData(const QModelIndexList &indexes) const
{
    QStringList words;
    for (const QModelIndex &index : indexes)
        words << word(index);
    const bool isKeywords = m_kind == WordLists::Kind::Keywords;
    const QString &type = isKeywords ? VextalTokenField::keywordsType : VextalTokenField::peopleType;
    QMimeData *data = VextalTokenField::dragOf(type, words);
    if (isKeywords)
        data->setData(dragInsideType, data->data(type));
    return data;
}

bool WordTreeModel::canDropMimeData(
    const QMimeData *data, Qt::DropAction, int, int, const QModelIndex &parent) const
{
    const QString parentWord = word(parent), target = parentWord + "|";
    const auto movesThere = [&](const QString &word) {
        return !target.startsWith(word + '|') && word.section("|", 0, -2) != parentWord;
    };
    return data->hasFormat(dragInsideType)
        && std::ranges::any_of(VextalTokenField::namesIn(*data, dragInsideType), movesThere);
}

bool WordTreeModel::dropMimeData(const QMimeData *data, Qt::DropAction, int, int, const QModelIndex &parent)
{
    const QString target = word(parent);
    for (const QString &moved : VextalTokenField::namesIn(*data, dragInsideType)) {
        const QString name = moved.section('|', -1);
        const QString to = target.isEmpty() ? name : target + '|' + name;
        if (to != moved && !to.startsWith(moved + '|'))
            RunLoop::after(0, this, [=, this] { renamed(moved, to); });
    }
    return false; // don't let the view remove rows, because the list is reloaded anyway
}
