#include "vision/seen.h"

QString Seen::tagLines(const QList<PictureLabel> &labels)
{
    QStringList lines;
    for (const PictureLabel &label : labels)
        lines << label.name + '\t' + QString::number(label.confidence, 'f', 6);
    return lines.join('\n');
}
