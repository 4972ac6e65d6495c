#pragma once

#include "catalog/records/metadatafields.h"

#include <QWidget>
#include <functional>

// Controls for editing the metadata of files. Each calls ValueChanged when people finish an edit that changed
// the value.
using ValueChanged = std::function<void(const QString &value)>;

// An editor for a field of the table. The value has the same format as in a preset.
QWidget *valueEditor(const MetadataField &field, const QString &value, const ValueChanged &changed);

// An editor for any text. Suggests values typed earlier for the same name (see TavTaggerCache), and replaces
// short codes between delimiters with their texts.
class KVItemPickerTextField;
class KVTextField;
KVItemPickerTextField *textEditor(const QString &name, const QString &value, const ValueChanged &changed);
// Allows line breaks, and grows with the text.
KVTextField *longTextEditor(const QString &value, const ValueChanged &changed);

class VextalTokenField;
VextalTokenField *keywordsEditor(const QStringList &keywords);
VextalTokenField *peopleEditor(const QStringList &people);

class QFormLayout;
void addValueRow(QFormLayout *form, const QString &title, QWidget *editor);
QFormLayout *valueForm();
