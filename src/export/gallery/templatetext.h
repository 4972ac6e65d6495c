#pragma once

#include <QString>
#include <functional>
#include <optional>
#include <vector>

// A text of a gallery template, split once at its tokens: "(Tavrolind:Total)", or "(iView:Total)" in older
// templates, in any case. So nothing that is put in is ever taken for a token. Within a script it is the
// content of a string, which no value can end.
class TemplateText {
public:
    using HtmlOf = std::function<QString(const QString &token)>;

    TemplateText(const QString &text = {}, bool isWithinScript = false);

    // Asks for the older form first, then for the other, each in the order of the text: a token that sets a
    // size holds for those asked later.
    QString filled(const HtmlOf &htmlOf) const;

private:
    struct Token {
        qsizetype begin, end;
        QString name;
        bool isOlderForm, isInString;
    };
    QString m_text;
    std::vector<Token> m_tokens;
};

// The number in the first token of this name, such as "(Tavrolind:InThumbSize 180)".
std::optional<int> numberInTemplate(const QString &text, const QString &token);
int numberInToken(const QString &token); // after its last blank

// The page of a folder, and what it repeats for the items.
struct IndexTemplate {
    // These stand in the page where the items go.
    static constexpr char items[] = "TAVROLIND-TABLE-TEMPLATE", furtherItems[] = "TAVROLIND-TABLE2-TEMPLATE";

    TemplateText page;
    std::vector<TemplateText> cells; // of a table, each for a row of its own; else there is a list
    TemplateText list, furtherList;

    static std::optional<IndexTemplate> of(QString page); // empty: it has no place for items
};
