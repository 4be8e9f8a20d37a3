# Builds the translations of src/l10n/po/ into the layer l10n.
find_package(Python3 REQUIRED COMPONENTS Interpreter)
file(GLOB po CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/src/l10n/po/*.po)
set(tafel ${CMAKE_BINARY_DIR}/texte_tafel.cpp)
add_custom_command(
  OUTPUT ${tafel}
  COMMAND ${Python3_EXECUTABLE} ${CMAKE_SOURCE_DIR}/werkzeuge/texte.py tafel ${tafel}
  DEPENDS ${po} ${CMAKE_SOURCE_DIR}/werkzeuge/texte.py
  VERBATIM)
target_sources(l10n PRIVATE ${tafel})
