#pragma once

#include <memory>

// While it lives, it answers for the lists of keywords, people and text replacements, and takes over the
// words of new catalogues. Made on the main thread.
class WordServices {
public:
    WordServices();
    ~WordServices();

private:
    struct Private;
    const std::unique_ptr<Private> d;
};
