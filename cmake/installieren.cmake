# `ninja install`: the program with its libraries in one folder, and what makes the desktop know it. Run as a script, it
# writes the desktop entry, which names the program where it was put.
if(CMAKE_SCRIPT_MODE_FILE)
  configure_file(${WURZEL}/assets/schreibtisch/ostrel_pdf.desktop.in
                 $ENV{DESTDIR}${PREFIX}/share/applications/ostrel_pdf.desktop @ONLY)
  if(NOT "$ENV{DESTDIR}")  # menus and "Open with" read these lists
    execute_process(COMMAND update-desktop-database -q ${PREFIX}/share/applications RESULT_VARIABLE egal ERROR_QUIET)
    execute_process(COMMAND gtk-update-icon-cache -qtf ${PREFIX}/share/icons/hicolor RESULT_VARIABLE egal ERROR_QUIET)
  endif()
  return()
endif()

if(CMAKE_INSTALL_PREFIX_INITIALIZED_TO_DEFAULT)  # for oneself: needs no other rights
  set(CMAKE_INSTALL_PREFIX $ENV{HOME}/.local CACHE PATH "where `ninja install` puts the program" FORCE)
endif()
set(CMAKE_SKIP_INSTALL_ALL_DEPENDENCY ON)  # the tests are no part of it

set(ziel lib/ostrel_pdf)
install(PROGRAMS ${CMAKE_BINARY_DIR}/ostrel_pdf DESTINATION ${ziel})
foreach(bibliothek app gtkstart pdfium)
  install(FILES ${CMAKE_BINARY_DIR}/lib/lib${bibliothek}.so DESTINATION ${ziel}/lib)
endforeach()
install(FILES assets/schreibtisch/ostrel_pdf.svg DESTINATION share/icons/hicolor/scalable/apps)
install(CODE "execute_process(COMMAND \"${CMAKE_COMMAND}\" \"-DWURZEL=${CMAKE_SOURCE_DIR}\"
  \"-DPREFIX=\${CMAKE_INSTALL_PREFIX}\" \"-DPROGRAMM=\${CMAKE_INSTALL_PREFIX}/${ziel}/ostrel_pdf\"
  -P \"${CMAKE_CURRENT_LIST_DIR}/installieren.cmake\" COMMAND_ERROR_IS_FATAL ANY)")
