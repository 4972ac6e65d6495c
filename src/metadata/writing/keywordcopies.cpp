#include "metadata/writing/keywordcopies.h"

#include "core/formats/dataxml.h"
#include "metadata/writing/xmpedit.h"
#include "metadata/xmp/xmplists.h"

#include <QXmlStreamWriter>

using namespace XmpSchema;

static constexpr QChar levelMark = '|';

namespace {
class KeywordEdit {
public:
    KeywordEdit(const KeywordsAndPaths &shown, const KeywordsAndPaths &edited)
        : m_paths(differenceOf(pathsOf(shown), pathsOf(edited)))
        , m_words(differenceOf(shown.plain, edited.plain))
    {
    }
    // Programs may store a path with fewer or more levels, so also compare the last one.
    QStringList withoutRemoved(QStringList paths) const
    {
        paths.removeIf([this](const QString &path) {
            return m_paths.remove.contains(path) || m_words.remove.contains(path.section(levelMark, -1));
        });
        return paths;
    }
    QStringList applied(const QStringList &paths) const
    {
        return withoutRemoved(changedList(paths, m_paths));
    }
    const ListChange &ofWords() const { return m_words; }

private:
    static const QStringList &pathsOf(const KeywordsAndPaths &keywords)
    {
        return keywords.paths.isEmpty() ? keywords.plain : keywords.paths;
    }

    const ListChange m_paths, m_words;
};

// Lists that separate levels with "/" store a "/" in a keyword as "\", so the two can't be told apart.
KeywordsAndPaths withSlashes(KeywordsAndPaths keywords)
{
    keywords.plain.replaceInStrings("\\", "/");
    keywords.paths.replaceInStrings("\\", "/");
    return keywords;
}

// ACDSee stores keywords as a text:
//    <Category Assigned="0">Places<Category Assigned="1">Rome</Category></Category>
// Returns nothing if the text is damaged, so that it stays unchanged.
QStringList pathsOfCategories(const QString &text)
{
    constexpr qsizetype mostLevels = 100; // the paths of a malicious text could use up all memory
    QStringList paths, levels;
    QList<bool> isAssigned;
    const auto finishName = [&] {
        if (!isAssigned.isEmpty() && isAssigned.last() && !levels.last().trimmed().isEmpty())
            paths.append(levels.join(levelMark));
        if (!isAssigned.isEmpty())
            isAssigned.last() = false;
    };
    DataXml xml(text);
    while (!xml.atEnd() && levels.size() <= mostLevels) {
        xml.readNext();
        if (xml.isCharacters() && !xml.isWhitespace() && !levels.isEmpty()) {
            levels.last() += xml.text();
        } else if (xml.isStartElement() && xml.name() == u"Category") {
            finishName();
            levels.append(QString());
            isAssigned.append(xml.attributes().value("Assigned") == u"1");
        } else if (xml.isEndElement() && xml.name() == u"Category") {
            finishName();
            levels.removeLast();
            isAssigned.removeLast();
        }
    }
    return xml.atEnd() && !xml.hasError() ? paths : QStringList();
}

void writeCategories(const QStringList &paths, QXmlStreamWriter &xml)
{
    QStringList names;
    for (const QString &path : paths)
        names.append(path.section(levelMark, 0, 0));
    names.removeDuplicates();
    for (const QString &name : std::as_const(names)) {
        QStringList below;
        for (const QString &path : paths) {
            if (path.startsWith(name + levelMark))
                below.append(path.sliced(name.size() + 1));
        }
        xml.writeStartElement("Category");
        xml.writeAttribute("Assigned", paths.contains(name) ? "1" : "0");
        xml.writeCharacters(name);
        writeCategories(below, xml);
        xml.writeEndElement();
    }
}

QString categoriesOfPaths(const QStringList &paths)
{
    QString text;
    QXmlStreamWriter xml(&text);
    xml.writeStartElement("Categories");
    writeCategories(paths, xml);
    xml.writeEndElement();
    return text;
}
}

void editKeywordCopies(
    const XmpMeta &meta, const KeywordsAndPaths &shown, const KeywordsAndPaths &edited, XmpEdit &edit)
{
    const KeywordEdit change(shown, edited), changeWithSlashes(withSlashes(shown), withSlashes(edited));
    for (const XmpKeywordCopy &copy : xmpKeywordCopies(meta)) {
        const KeywordEdit &its = copy.levelMark == u'/' ? changeWithSlashes : change;
        const bool isForKeywords = copy.others.isEmpty();
        const QStringList paths = isForKeywords ? its.applied(copy.paths) : its.withoutRemoved(copy.paths);
        if (paths != copy.paths)
            edit.setList(copy.schema, copy.name, copy.others + copy.entriesFor(paths));
    }
    const QStringList categories = pathsOfCategories(meta.property(acdsee, "categories").value_or(QString()));
    const QStringList paths = change.applied(categories);
    if (!categories.isEmpty() && paths != categories)
        edit.setValue(acdsee, "categories", paths.isEmpty() ? QString() : categoriesOfPaths(paths));
}

QStringList editedKeywordText(
    const QString &text, const KeywordsAndPaths &shown, const KeywordsAndPaths &edited)
{
    QStringList words = text.split(u';', Qt::SkipEmptyParts);
    for (QString &word : words)
        word = word.trimmed();
    const QStringList changed = changedList(words, KeywordEdit(shown, edited).ofWords());
    if (changed == words)
        return {text};
    return changed.isEmpty() ? QStringList() : QStringList{changed.join(u';')};
}
