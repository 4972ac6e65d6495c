/*
 * Converts labels to text and back. A confidence of 0.9 is written as 0.900000. Names must not
 * contain tabs or line breaks; a line without a readable number gets the confidence 0.
 */
#include "vision/seen.h"

QString Seen::tagLines(const QList<PictureLabel> &labels)
{
    QStringList lines;
    for (const PictureLabel &label : labels)
        lines << label.name + '\t' + QString::number(label.confidence, 'f', 6);
    return lines.join('\n');
}

QList<PictureLabel> Seen::tagsIn(const QString &lines)
{
    QList<PictureLabel> labels;
    for (const QString &line : lines.split('\n', Qt::SkipEmptyParts))
        labels << PictureLabel{line.section('\t', 0, 0), line.section('\t', 1).toFloat()};
    return labels;
}
