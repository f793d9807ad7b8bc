#include <clocale>
#include <cstdlib>

// All tests run as in a host whose locale writes numbers with a comma.
[[maybe_unused]] static const bool commaLocale = [] {
    setenv("LOCPATH", TEST_LOCALES, true);
    return std::setlocale(LC_ALL, "comma") != nullptr;
}();
