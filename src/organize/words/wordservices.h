#pragma once

#include <memory>

// While this object exists, it provides the lists of keywords, people and text replacements to other parts of
// the program, and adds the words of new catalogs to them. Create it on the main thread.
class WordServices {
public:
    WordServices();
    ~WordServices();

private:
    struct Private;
    const std::unique_ptr<Private> d;
};
