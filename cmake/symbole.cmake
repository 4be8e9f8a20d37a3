# Embeds the icons of assets/symbole/ into the layer oberflaeche. Run as a script, it writes the table of them.
if(CMAKE_SCRIPT_MODE_FILE)
  file(GLOB bilder ${ORDNER}/*.svg)
  set(text "#include \"oberflaeche/symbole.h\"\n\nconst std::vector<ostrel::SymbolQuelle> ostrel::symbolQuellen = {\n")
  foreach(bild ${bilder})
    get_filename_component(name ${bild} NAME_WE)
    file(READ ${bild} svg)
    string(APPEND text "    {\"${name}\", R\"svg(${svg})svg\"},\n")
  endforeach()
  file(WRITE ${ZIEL} "${text}};\n")
  return()
endif()

file(GLOB bilder CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/assets/symbole/*.svg)
set(tabelle ${CMAKE_BINARY_DIR}/symbole_tabelle.cpp)
add_custom_command(
  OUTPUT ${tabelle}
  COMMAND ${CMAKE_COMMAND} -DORDNER=${CMAKE_SOURCE_DIR}/assets/symbole -DZIEL=${tabelle}
          -P ${CMAKE_CURRENT_LIST_DIR}/symbole.cmake
  DEPENDS ${bilder} ${CMAKE_CURRENT_LIST_DIR}/symbole.cmake
  VERBATIM)
target_sources(oberflaeche PRIVATE ${tabelle})
