# Desktops read file types and their programs from indexes. Who builds a package has them made where it is installed.
if(NOT DEFINED ENV{DESTDIR})
    # By root's own umask nobody else might read them.
    execute_process(
        COMMAND sh -c [[umask 022; update-mime-database "$0/mime"; update-desktop-database "$0/applications"]]
            ${CMAKE_INSTALL_PREFIX}/share
        OUTPUT_QUIET ERROR_QUIET)
    # Another program may have left an index of icons here, which lacks ours. It counts until its folder is newer.
    file(TOUCH_NOCREATE ${CMAKE_INSTALL_PREFIX}/share/icons/hicolor)
endif()
