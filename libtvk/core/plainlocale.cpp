#include "libtvk/core/plainlocale.h"

#include <clocale>

namespace {

locale_t plainRules()
{
    const int mask = LC_CTYPE_MASK | LC_NUMERIC_MASK;
    // The first one also knows the letters in file names.
    static const locale_t withUnicode = newlocale(mask, "C.UTF-8", nullptr),
                          rules = withUnicode ? withUnicode : newlocale(mask, "C", nullptr);
    return rules;
}

}  // namespace

// A null locale changes nothing.
PlainLocale::PlainLocale() : m_before(uselocale(plainRules())) {}

PlainLocale::~PlainLocale()
{
    uselocale(static_cast<locale_t>(m_before));
}
