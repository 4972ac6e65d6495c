#pragma once

#include "metadata/containers/atom.h"

#include <QString>

// One value of the metadata of a QuickTime or MPEG-4 film, wherever in 'moov' it stands: user data, the items
// of iTunes, or items named by a list of keys. FFmpeg renames some and drops others.
class MovieItem {
public:
    static QList<MovieItem> allOf(const Atom &moov); // in the order of the file

    const QByteArray &key() const { return m_key; } // "@nam" for a type that begins with ©
    QByteArray data() const;
    QString text() const; // also of a number

private:
    enum Form { Listed, UserData };
    MovieItem(QByteArray key, const Atom &atom, Form form);
    static void addListed(const Atom &meta, QList<MovieItem> &items);

    QByteArray m_key;
    Atom m_atom;
    Form m_form;
};
