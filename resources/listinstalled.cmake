# Lists what was installed for scripts/uninstall, with what earlier versions have left: people's own codecs, masks and
# translations lie in the same folders.
set(list $ENV{DESTDIR}${CMAKE_INSTALL_PREFIX}/share/ravinex/installed.txt)
string(REPLACE "${CMAKE_INSTALL_PREFIX}/" "" files "${CMAKE_INSTALL_MANIFEST_FILES}")
if(EXISTS ${list})
    file(STRINGS ${list} earlier)
    list(APPEND files ${earlier})
endif()
list(APPEND files share/ravinex/installed.txt)
list(REMOVE_DUPLICATES files)
list(JOIN files "\n" lines)
file(WRITE ${list} "${lines}\n")
