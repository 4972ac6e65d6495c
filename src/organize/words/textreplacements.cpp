#include "organize/words/textreplacements.h"

#include "core/formats/propertylist.h"
#include "organize/words/wordprefs.h"

static constexpr quint64 largestReplacements = 16 << 20;

TextReplacements::TextReplacements()
    : m_file("TextReplacements.xml", largestReplacements)
{
}

TextReplacements &TextReplacements::singleton()
{
    static TextReplacements replacements;
    return replacements;
}

static std::optional<TextReplacements::Texts> decode(const QByteArray &file)
{
    TextReplacements::Texts texts;
    if (file.isEmpty())
        return texts;
    const QVariant root = readPropertyList(file);
    if (root.typeId() != QMetaType::QVariantMap)
        return {};
    for (const auto &[code, text] : root.toMap().asKeyValueRange()) {
        if (text.typeId() != QMetaType::QString)
            return {};
        texts.insert(code, text.toString());
    }
    return texts;
}

static QByteArray encode(const TextReplacements::Texts &texts)
{
    QVariantMap root;
    for (const auto &[code, text] : texts.asKeyValueRange())
        root.insert(code, text);
    return writePropertyList(root, false);
}

SharedFile::Take TextReplacements::take()
{
    return [this](const QByteArray &content) {
        const std::optional<Texts> texts = decode(content);
        m_texts = texts.value_or(Texts());
        return texts.has_value();
    };
}

Result TextReplacements::state()
{
    return m_file.read(take());
}

const TextReplacements::Texts &TextReplacements::texts()
{
    static const Texts none;
    return state() ? none : m_texts;
}

Result TextReplacements::change(const std::function<void(Texts &)> &edit)
{
    Texts changed;
    const Result error = m_file.change(take(), [&] {
        changed = m_texts;
        edit(changed);
        return encode(changed);
    });
    if (!error)
        m_texts = changed;
    return error;
}

QChar TextReplacements::delimiter()
{
    const QString text = Prefs::replacementDelimiter.get();
    return text.isEmpty() ? Prefs::replacementDelimiter.byDefault().front() : text.front();
}

bool TextReplacements::canBeCode(const QString &text)
{
    return !text.isEmpty() && !text.contains(delimiter());
}

bool TextReplacements::canBeDelimiter(const QString &text, const Texts &texts)
{
    const auto hasIt = [&](const QString &code) { return code.contains(text); };
    return text.size() == 1 && !text.front().isSpace() && std::ranges::none_of(texts.keys(), hasIt);
}
