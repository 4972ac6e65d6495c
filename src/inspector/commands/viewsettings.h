#pragma once

#include <QString>
#include <optional>

// How each root was last shown, by its persistent ID. The preferences keep the most recent ones.
struct RootViewSettings {
    std::optional<int> style;
    std::optional<int> size;

    static std::optional<RootViewSettings> load(const QString &root);
    void store(const QString &root) const;
};
