# Desktops read what was installed or removed from caches. Packages, which are made with DESTDIR, leave the caches to
# the target system.
if("$ENV{DESTDIR}" STREQUAL "")
    set(share ${CMAKE_INSTALL_PREFIX}/share)
    execute_process(COMMAND update-mime-database ${share}/mime OUTPUT_QUIET ERROR_QUIET)
    execute_process(COMMAND update-desktop-database -q ${share}/applications OUTPUT_QUIET ERROR_QUIET)
    execute_process(COMMAND gtk-update-icon-cache -q -t -f ${share}/icons/hicolor OUTPUT_QUIET ERROR_QUIET)
endif()
