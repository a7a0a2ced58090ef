/*
 * Starts the library once before the tests and ends it after them, when the settings singletons
 * are gone, and has the address sanitizer answer impossible allocations with null.
 */
#include "app/core/settings/generalsettings.h"
#include "app/core/settings/tvksettings.h"
#include "libtvk/api/library.h"
#include "tests/app/support/application.h"

// Qt then throws std::bad_alloc as it does without the sanitizer.
extern "C" const char* __asan_default_options()
{
    return "allocator_may_return_null=1";
}

namespace {

class Library : public testing::Environment {
    void SetUp() override { tvkInitLibraryEx(true); }
    void TearDown() override
    {
        MySingleton<TVKSettings>::destroy();
        MySingleton<GeneralSettings>::destroy();
        tvkExitLibrary();
    }
};

// The test framework takes ownership and deletes the object.
testing::Environment* const library = testing::AddGlobalTestEnvironment(new Library);

}  // namespace
