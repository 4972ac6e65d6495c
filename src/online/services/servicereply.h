#pragma once

#include <QHash>
#include <QString>
#include <optional>

// A web service's answer in XML: a list of results below the root element, each with simple values.
struct ServiceReply {
    struct Result {
        // Attributes and elements; if there are several of the same name, the first.
        QHash<QString, QString> values;

        // The first value that isn't empty; null if there is none.
        QString first(std::initializer_list<const char *> names) const;
        double number(const char *name) const; // 0 if there is none
    };

    QList<Result> results;
    QString message; // the service's message if there are no results

    // Returns nothing if the XML can't be used.
    static std::optional<ServiceReply> read(const QByteArray &xml, QStringView resultName);
};

// Returns the text if it's the address of a web page, otherwise an empty text. The desktop would open any
// other address, too, even that of a file or program.
QString webPageIn(const QString &text);
