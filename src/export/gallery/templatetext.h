#pragma once

#include <QString>
#include <functional>
#include <optional>
#include <vector>

// A template text, split at its tokens, such as "(Tavrolind:Total)" or, in older templates, "(iView:Total)".
// Case doesn't matter. The text is split only once, so inserted values are never mistaken for tokens. Values
// inside a script are escaped so that they can't end the string they are in.
class TemplateText {
public:
    using HtmlOf = std::function<QString(const QString &token)>;

    TemplateText(const QString &text = {}, bool isWithinScript = false);

    // Calls `htmlOf` for all tokens of the older form first, then for the others, each in text order. The
    // order matters, because a token that sets a size affects the ones after it.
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

// Returns the number in the first token with this name, such as 180 in "(Tavrolind:InThumbSize 180)".
std::optional<int> numberInTemplate(const QString &text, const QString &token);
int numberInToken(const QString &token); // the number after the last space

// The page for a folder, and the parts of it that are repeated for each item.
struct IndexTemplate {
    // Tokens that mark where the items go in the page.
    static constexpr char items[] = "TAVROLIND-TABLE-TEMPLATE", furtherItems[] = "TAVROLIND-TABLE2-TEMPLATE";

    TemplateText page;
    std::vector<TemplateText> cells; // table cells, each repeated in its own row; if empty, use `list`
    TemplateText list, furtherList;

    static std::optional<IndexTemplate> of(QString page); // empty if the page has no place for items
};
