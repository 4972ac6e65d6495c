/*
 * Builds the preferences for numbered labels and extra fields. The number becomes part of the key
 * and, less 1, the index of the default. Numbers out of range still give a preference, but with an
 * empty default.
 */
#include "core/preferences/coreprefs.h"

#include "core/preferences/preferences.texts.h"

// In the order of the label numbers: the first color belongs to label 1.
static const RgbColor labelColors[Prefs::labelCount] = {
    {0.965, 0.467, 0.439},
    {0.949, 0.725, 0.349},
    {0.937, 0.890, 0.388},
    {0.753, 0.875, 0.369},
    {0.471, 0.694, 0.996},
    {0.796, 0.620, 0.875},
    {0.729, 0.729, 0.729},
    {0.814, 0.102, 0.808},
    {0.128, 0.455, 1.000},
    {0.547, 0.805, 1.000},
    {0.661, 1.000, 0.613},
    {0.163, 0.031, 0.905},
    {0.099, 0.747, 0.361},
    {0.615, 0.415, 0.656},
    {0.715, 0.783, 0.783},
};

Pref<QString> Prefs::labelName(int label)
{
    const bool isLabel = label >= 1 && label <= labelCount;
    // Label 3 has the key "label3" and the default LabelNames[2].
    return Pref<QString>("label" + QString::number(label), isLabel ? Text::LabelNames[label - 1] : QString());
}

Pref<RgbColor> Prefs::labelColor(int label)
{
    const bool isLabel = label >= 1 && label <= labelCount;
    return Pref<RgbColor>(
        "labelColor" + QString::number(label), isLabel ? labelColors[label - 1] : RgbColor());
}

Pref<QString> Prefs::extraFieldName(int field)
{
    const bool isField = field >= 1 && field <= extraFieldCount;
    // The stored key says "customField", and changing it would lose the names people have saved.
    return Pref<QString>(
        "customField" + QString::number(field), isField ? Text::ExtraFieldNames[field - 1] : QString());
}
