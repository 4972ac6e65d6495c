#pragma once

#include <QString>
#include <optional>

// How a root was shown last, by its persistent ID. The preferences keep those that were used most recently.
struct RootViewSettings {
    std::optional<int> style;
    std::optional<int> size;

    static std::optional<RootViewSettings> load(const QString &root);
    void store(const QString &root) const;
};
