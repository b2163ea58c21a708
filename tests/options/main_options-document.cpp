// Prints OPTIONS.md.
#include <cstdio>

#include "options/known_settings.h"

int main() {
    // Unlike puts, fputs adds no newline to the document.
    std::fputs(ivra::options_document().c_str(), stdout);
}
