#pragma once

#include "catalog/records/metadatachange.h"
#include "catalog/records/metadatafields.h"
#include "metadata/xmp/xmpmeta.h"

// Changes an XMP packet, and collects the exiftool options that make the same changes in a file, so that
// exiftool touches nothing else. Setting a value that is already there changes nothing.
class XmpEdit {
public:
    // What to do when a value becomes empty: remove it, or keep it as an empty value, so that it hides the
    // same value elsewhere in the media file.
    enum class Emptied { Removed, Kept };
    XmpEdit(XmpMeta &meta, Emptied emptied);

    QString text(const MetadataField &field) const; // for fields with a single value
    void setText(const MetadataField &field, const QString &text); // not for Form::FirstOfList
    void setList(const char *schema, const char *name, const QStringList &items);
    // For XMP properties that aren't fields of the program.
    void setValue(const char *schema, const char *name, const QString &text);
    void setLocalizedValue(const char *schema, const char *name, const QString &text);
    // Gives faces with these names a new one, or none if it is empty. The regions stay.
    void renameFaces(const QStringList &names, const QString &newName);
    QStringList namesOfFaces() const;
    void removeEvents(); // because readers show them as annotations
    void remove(const char *schema, const char *name); // removes the property even with Emptied::Kept

    bool isEmpty() const { return m_changes.empty(); }
    QStringList toolArguments() const; // for exiftool; need "-E" and "-n"
    // Whether the changed values are the same in `other`, to check what a tool has really written.
    bool isIn(const XmpMeta &other) const;

private:
    enum class Form { Text, Localized, List, Faces };
    struct Change {
        Form form;
        QByteArray schema, path;
        QStringList toolArguments;
    };
    QString toolAssignment(const QString &tag, const QString &value) const;
    void setPlainText(const QByteArray &schema, const QByteArray &path, const QString &tag, const QString &);
    void setLocalized(const QByteArray &schema, const QByteArray &name, const QString &tag, const QString &);
    static bool isSame(const Change &change, const XmpMeta &a, const XmpMeta &b);

    XmpMeta &m_meta;
    const Emptied m_emptied;
    std::vector<Change> m_changes;
};
