# ostrel_vorab(NAME [LAYER] [FLAGS...]): compiles the headers that src/vorab/NAME.h lists, once for all sources that then
# say ostrel_vorab_nutzen(TARGET NAME). LAYER knows where their own headers lie. CMake's own precompiled headers hold the
# path of the checkout, so that checkouts could not share ccache.
function(ostrel_vorab name schicht)
  set(kopf ${CMAKE_SOURCE_DIR}/src/vorab/${name}.h)
  set(pch ${CMAKE_BINARY_DIR}/vorab/${name}.pch)
  string(TOUPPER "${CMAKE_BUILD_TYPE}" art)
  separate_arguments(flaggen UNIX_COMMAND "${CMAKE_CXX_FLAGS} ${CMAKE_CXX_FLAGS_${art}}")
  get_directory_property(optionen COMPILE_OPTIONS)
  set(ordner $<FILTER:$<TARGET_PROPERTY:${schicht},INCLUDE_DIRECTORIES>,EXCLUDE,^${CMAKE_SOURCE_DIR}>)
  add_custom_command(
    OUTPUT ${pch}
    COMMAND ${CMAKE_CXX_COMPILER} ${flaggen} ${optionen} -pthread -std=c++20 -I${CMAKE_SOURCE_DIR}/src
            "$<$<BOOL:${ordner}>:-isystem$<JOIN:${ordner},;-isystem>>" ${ARGN} -x c++-header ${kopf} -o ${pch} -MD -MF ${pch}.d
            -MT ${pch} -fpch-instantiate-templates -Xclang -fno-pch-timestamp -Xclang -relocatable-pch
            -isysroot ${CMAKE_SOURCE_DIR}
    DEPENDS ${kopf}
    DEPFILE ${pch}.d
    COMMAND_EXPAND_LISTS VERBATIM)
  add_custom_target(vorab_${name} DEPENDS ${pch})
  # ccache knows the headers themselves; with this it does not compare the compiled file.
  file(WRITE ${pch}.sum ${name})
endfunction()

function(ostrel_vorab_nutzen ziel name)
  target_compile_options(${ziel} PRIVATE "SHELL:-include-pch '${CMAKE_BINARY_DIR}/vorab/${name}.pch'"
                                         "SHELL:-isysroot '${CMAKE_SOURCE_DIR}'" "SHELL:-iquote '${CMAKE_SOURCE_DIR}'")
  add_dependencies(${ziel} vorab_${name})
endfunction()

# Without these ccache does not remember what was compiled with such headers.
if(CMAKE_CXX_COMPILER_LAUNCHER STREQUAL "ccache")
  set(CMAKE_CXX_COMPILER_LAUNCHER
      env CCACHE_PCH_EXTSUM=true CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime ccache)
endif()
