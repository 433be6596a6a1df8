# Desktops read file types and their programs from indexes. Who builds a package has them made where it is installed.
if(NOT DEFINED ENV{DESTDIR})
    execute_process(COMMAND update-mime-database ${CMAKE_INSTALL_PREFIX}/share/mime OUTPUT_QUIET ERROR_QUIET)
    execute_process(COMMAND update-desktop-database ${CMAKE_INSTALL_PREFIX}/share/applications OUTPUT_QUIET ERROR_QUIET)
    # Another program may have left an index of icons here, which lacks ours. It counts until its folder is newer.
    file(TOUCH_NOCREATE ${CMAKE_INSTALL_PREFIX}/share/icons/hicolor)
endif()
