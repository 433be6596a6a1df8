# Desktops read file types and their programs from indexes. Who builds a package has them made where it is installed.
if(NOT DEFINED ENV{DESTDIR})
    execute_process(COMMAND update-mime-database ${CMAKE_INSTALL_PREFIX}/share/mime OUTPUT_QUIET ERROR_QUIET)
    execute_process(COMMAND update-desktop-database ${CMAKE_INSTALL_PREFIX}/share/applications OUTPUT_QUIET ERROR_QUIET)
endif()
