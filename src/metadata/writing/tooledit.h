#pragma once

#include <QStringList>

struct ToolFile;

// Changes of single tags of a media file other than XMP, made by exiftool.
class ToolEdit {
public:
    void set(const QString &tag, const QStringList &values); // none: the tag goes

    bool isEmpty() const { return m_changes.isEmpty(); }
    QStringList arguments() const; // for exiftool with "-E" and "-n"
    bool isIn(const ToolFile &file) const; // what exiftool has really written

private:
    struct Change {
        QString tag;
        QStringList values;
    };
    QList<Change> m_changes;
};
