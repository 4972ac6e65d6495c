/*
 * Checks that a pool adds a tool when the others are busy, and that clearing it drops only idle
 * ones.
 */
#include "core/base/pool.h"

TEST(Pool, ClearingItKeepsToolsInUse)
{
    const auto tool = std::make_shared<int>();
    using Tool = std::shared_ptr<int>;
    Pool<Tool> pool([&] { return std::make_unique<Tool>(tool); });
    // The local pointer itself is one user, so it is subtracted.
    const auto tools = [&] { return tool.use_count() - 1; };
    pool.with([&](Tool &) { return pool.with([](Tool &) { return 0; }); });
    EXPECT_EQ(tools(), 2);
    pool.with([&](Tool &) {
        pool.clear();
        return 0;
    });
    EXPECT_EQ(tools(), 1);
    pool.clear();
    EXPECT_EQ(tools(), 0);
}
