#pragma once

#include <QStringList>

struct ToolFile;

// Changes of single tags of a media file other than XMP and IPTC, made by exiftool.
class ToolEdit {
public:
    explicit ToolEdit(const ToolFile &file)
        : m_file(file)
    {
    }
    void set(const QString &tag, const QStringList &values); // none: the tag goes; as it is: nothing

    bool isEmpty() const { return m_changes.isEmpty(); }
    QStringList changedTags() const;
    QStringList arguments() const; // for exiftool with "-E" and "-n"
    bool isIn(const ToolFile &file) const; // what exiftool has really written

private:
    struct Change {
        QString tag;
        QStringList values;
    };
    static bool isIn(const ToolFile &file, const Change &change);

    const ToolFile &m_file;
    QList<Change> m_changes;
};
