/*
 * Turns an indented list into full keyword paths by remembering the last word at each depth while
 * going down the lines.
 */
#include "organize/words/wordimport.h"

#include "metadata/readers/plaintext.h"

QStringList wordsOfTextFile(QByteArrayView file)
{
    QString text = decodedPlainText(file, false);
    if (text.contains(QChar::Null))
        return {}; // binary data, such as a photo
    text.replace("\r\n", "\n").replace('\r', '\n');
    QStringList words, above;
    for (const QString &line : text.split('\n')) {
        qsizetype depth = 0;
        while (depth < line.size() && line[depth] == '\t')
            ++depth;
        const QString word = line.sliced(depth).trimmed().replace('\t', '|');
        if (word.isEmpty())
            continue;
        // After "a", tab "b" and tab "c", depth 1 keeps only "a", so "c" gives "a|c".
        above = above.mid(0, depth) << word;
        words << above.join('|');
    }
    return words;
}
