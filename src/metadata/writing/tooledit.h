#pragma once

#include <QStringList>
#include <optional>

struct ToolFile;

// Changes to individual tags of a media file other than XMP and IPTC, made by exiftool.
class ToolEdit {
public:
    explicit ToolEdit(const ToolFile &file)
        : m_file(file)
    {
    }
    // No values: removes the tag; unchanged values: does nothing.
    void set(const QString &tag, const QStringList &values);

    bool isEmpty() const { return m_changes.isEmpty(); }
    QStringList changedTags() const;
    std::optional<QString> newValue(
        const QString &tag) const; // only of a changed tag; empty if it is removed
    QStringList arguments() const; // for exiftool; need "-E" and "-n"
    bool isIn(const ToolFile &file) const; // to check what exiftool has really written

private:
    struct Change {
        QString tag;
        QStringList values;
    };
    static bool isIn(const ToolFile &file, const Change &change);

    const ToolFile &m_file;
    QList<Change> m_changes;
};
