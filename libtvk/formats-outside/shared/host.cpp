/*
 * Does the small steps around a plug-in or program: it wraps a description in an _ld_info, runs a
 * program that ends when the load is stopped, and loads the PNG file that came out.
 */
#include "libtvk/formats-outside/shared/host.h"

#include "libtvk/formats/png/data.h"

_ld_info tvkInfoNamed(const char* description)
{
    _ld_info info;
    LoadInfoInit(&info);
    tvkSetText(info.Description, description);
    return info;
}

short tvkRunFor(_ld_fileio* context, const Program& program, const std::vector<std::string>& arguments,
                const ExchangeFolder& folder, int seconds)
{
    return program.run(
        arguments, folder, [context] { return tvkCheck(context) != 0; }, seconds);
}

short tvkLoadPngIn(const ExchangeFolder& folder, const char* name, _ld_fileio* context,
                   const char* description)
{
    const OwnedStream png = folder.open(name);
    // The stop is tested first, so that a file missing because of it does not count as a read
    // error.
    return context->Stopped ? short(tvkStopped)
           : png            ? LoadPngData(png.get(), context, description)
                            : short(tvkReadError);
}
