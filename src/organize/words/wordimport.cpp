#include "organize/words/wordimport.h"

#include "core/text/strings.h"

#include <QStringDecoder>

QStringList wordsOfTextFile(QByteArrayView file)
{
    const auto encoding = QStringDecoder::encodingForData(file);
    QString text = encoding ? QString(QStringDecoder(*encoding).decode(file)) : PMRStringFromUTF8(file);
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
        above = above.mid(0, depth) << word;
        words << above.join('|');
    }
    return words;
}
