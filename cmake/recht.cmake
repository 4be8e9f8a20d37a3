# Embeds the legal texts of assets/recht/ and the licences of lizenzen/ into the layer screens. Run as a script, it writes
# the table of them.
if(CMAKE_SCRIPT_MODE_FILE)
  set(text "#include \"screens/rechtstexte.h\"\n\nconst std::vector<ostrel::RechtsDatei> ostrel::rechtsDateien = {\n")
  file(GLOB dateien ${WURZEL}/assets/recht/*.txt ${WURZEL}/lizenzen/*)
  foreach(datei ${dateien})
    get_filename_component(name ${datei} NAME)
    string(APPEND text "    {\"${name}\", R\"recht(")
    file(READ ${datei} inhalt)
    string(APPEND text "${inhalt})recht\"},\n")
  endforeach()
  file(WRITE ${ZIEL} "${text}};\n")
  return()
endif()

file(GLOB rechtstexte CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/assets/recht/*.txt ${CMAKE_SOURCE_DIR}/lizenzen/*)
set(rechtstafel ${CMAKE_BINARY_DIR}/rechtstexte_tafel.cpp)
add_custom_command(
  OUTPUT ${rechtstafel}
  COMMAND ${CMAKE_COMMAND} -DWURZEL=${CMAKE_SOURCE_DIR} -DZIEL=${rechtstafel} -P ${CMAKE_CURRENT_LIST_DIR}/recht.cmake
  DEPENDS ${rechtstexte} ${CMAKE_CURRENT_LIST_DIR}/recht.cmake
  VERBATIM)
target_sources(screens PRIVATE ${rechtstafel})
