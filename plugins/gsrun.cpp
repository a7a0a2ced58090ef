// gsrun LIBRARY [ARGUMENT...] runs Ghostscript's interpreter library as its own executable would; without
// arguments it only tests whether the library loads. It is a separate process because inside the picture
// library the interpreter could be neither sandboxed nor stopped.
#include <dlfcn.h>

#include <cstdio>

namespace {

const int normalEnd = -101, onlyInformation = -110;

typedef int (*Reader)(void*, char*, int);
typedef int (*Writer)(void*, const char*, int);

int readNothing(void*, char*, int)
{
    return 0;
}

int writeTo(FILE* file, const char* text, int size)
{
    fwrite(text, 1, size_t(size), file);
    fflush(file);
    return size;
}

template <class Function>
bool find(void* library, const char* name, Function*& function)
{
    function = reinterpret_cast<Function*>(dlsym(library, name));
    return function;
}

// The first argument stands for the program's name.
int GSRun(const char* libraryPath, char** arguments, int count)
{
    int (*newInstance)(void**, void*);
    int (*setStreams)(void*, Reader, Writer, Writer);
    int (*init)(void*, int, char**);
    int (*runString)(void*, const char*, int, int*);
    int (*end)(void*);
    void (*deleteInstance)(void*);
    void* const library = dlopen(libraryPath, RTLD_LAZY);
    if (!library || !find(library, "gsapi_new_instance", newInstance) ||
        !find(library, "gsapi_set_stdio", setStreams) || !find(library, "gsapi_init_with_args", init) ||
        !find(library, "gsapi_run_string", runString) || !find(library, "gsapi_exit", end) ||
        !find(library, "gsapi_delete_instance", deleteInstance))
        return 1;
    if (count < 2)
        return 0;

    void* instance = nullptr;
    if (const int failure = newInstance(&instance, nullptr); failure < 0)
        return failure;
    setStreams(
        instance, readNothing, [](void*, const char* text, int size) { return writeTo(stdout, text, size); },
        [](void*, const char* text, int size) { return writeTo(stderr, text, size); });
    int result = init(instance, count, arguments), exitCode = 0;
    if (result == 0)
        result = runString(instance, "systemdict /start get exec\n", 0, &exitCode);
    const int ended = end(instance);  // closes the last page's file
    deleteInstance(instance);
    return result == 0 || result == normalEnd || result == onlyInformation ? ended : result;
}

}  // namespace

int main(int count, char** arguments)
{
    return count < 2 || GSRun(arguments[1], arguments + 1, count - 1) != 0;
}
