#include "house/sourcetexts.h"

#include <QRegularExpression>
#include <gtest/gtest.h>

// If two classes share a name, one may be destroyed by the other's destructor. Neither compiler nor linker
// notices it.
TEST(House, ClassesHaveDifferentNames)
{
    static const QRegularExpression definition(
        R"(^(?:class|struct) (\w+)(?: final)?(?: :[^;{]*)?\s*\{)", QRegularExpression::MultilineOption);
    QHash<QString, QString> headers;
    for (const auto &[path, text] : sourceTexts().asKeyValueRange()) {
        if (!path.endsWith(".h") || path.startsWith("platform/")) // which has a namespace
            continue;
        for (const auto &match : definition.globalMatch(text)) {
            const QString name = match.captured(1);
            EXPECT_FALSE(headers.contains(name))
                << qPrintable(name + ": " + headers.value(name) + ", " + path);
            headers.insert(name, path);
        }
    }
    EXPECT_GT(headers.size(), 100);
}
