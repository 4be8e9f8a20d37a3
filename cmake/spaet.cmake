# ostrel_spaet(NAME LIBRARY [PACKAGE]): NAME stands for a shared library that is loaded when its first function is called
# (werkzeuge/spaet.py); PACKAGE knows where its headers lie.
find_package(Python3 REQUIRED COMPONENTS Interpreter)

function(ostrel_spaet name bibliothek)
  find_library(SPAET_${name} ${bibliothek} REQUIRED)
  set(quelle ${CMAKE_BINARY_DIR}/spaet/${name}.cpp)
  file(MAKE_DIRECTORY ${CMAKE_BINARY_DIR}/spaet)
  add_custom_command(
    OUTPUT ${quelle}
    COMMAND ${Python3_EXECUTABLE} ${CMAKE_SOURCE_DIR}/werkzeuge/spaet.py ${SPAET_${name}} ${quelle}
    DEPENDS ${CMAKE_SOURCE_DIR}/werkzeuge/spaet.py ${SPAET_${name}}
    VERBATIM)
  add_library(${name} STATIC ${quelle})
  target_link_libraries(${name} PRIVATE ${CMAKE_DL_LIBS})
  foreach(paket ${ARGN})
    target_include_directories(${name} SYSTEM INTERFACE $<TARGET_PROPERTY:${paket},INTERFACE_INCLUDE_DIRECTORIES>)
    target_compile_options(${name} INTERFACE $<TARGET_PROPERTY:${paket},INTERFACE_COMPILE_OPTIONS>)
  endforeach()
endfunction()
