# How files are compiled, and what keeps that fast. A compiler spends most of its time on the same headers and
# templates, so the files of a room are compiled together, with a precompiled header.

option(TAVROLIND_GROUPS "Compile files in groups and over precompiled headers" ON)
set(TAVROLIND_SANITIZE "" CACHE STRING "Sanitizers to build with, such as address,undefined")

set(generated ${CMAKE_BINARY_DIR}/generated)
file(MAKE_DIRECTORY ${generated})

add_library(tavrolind_options INTERFACE)
target_include_directories(tavrolind_options INTERFACE ${CMAKE_SOURCE_DIR}/src ${generated})
target_compile_definitions(tavrolind_options INTERFACE
  QT_NO_KEYWORDS QT_NO_FOREACH QT_DISABLE_DEPRECATED_BEFORE=0x060400
  TAVROLIND_VERSION="${PROJECT_VERSION}")
# Newer versions of Qt would advise to use what the oldest one doesn't have.
if(Qt6_VERSION VERSION_GREATER_EQUAL 6.5)
  target_compile_definitions(tavrolind_options INTERFACE QT_WARN_DEPRECATED_UP_TO=0x060400)
endif()
# A group includes source files, and GCC would warn about their private types as if they were in a header.
target_compile_options(tavrolind_options INTERFACE -Wall -Wextra -Wno-missing-field-initializers
  $<$<CXX_COMPILER_ID:GNU>:-Wno-subobject-linkage>)
if(TAVROLIND_SANITIZE)
  target_compile_options(tavrolind_options INTERFACE -fsanitize=${TAVROLIND_SANITIZE} -fno-omit-frame-pointer)
  target_link_options(tavrolind_options INTERFACE -fsanitize=${TAVROLIND_SANITIZE})
  # After undefined behavior, the program ends with an illegal instruction, and the address sanitizer reports its file
  # and line. If each of the million checks had a message, programs would be three times as large, and tests would take
  # twice as long. GCC 12 needs messages for one check, that of casts to a derived class, and leaves it out.
  if(TAVROLIND_SANITIZE MATCHES "undefined")
    target_compile_options(tavrolind_options INTERFACE -fsanitize-undefined-trap-on-error)
    # Leaves out the library for the messages, so that every program starts faster.
    target_link_options(tavrolind_options INTERFACE -fsanitize-undefined-trap-on-error)
  endif()
  # The checks fill a program with pointers. At a fixed address, they needn't be adjusted at each start, which
  # takes seconds.
  target_link_options(tavrolind_options INTERFACE $<$<STREQUAL:$<TARGET_PROPERTY:TYPE>,EXECUTABLE>:-no-pie>)
endif()

# Objects don't contain the path of their work tree, so all work trees can share the compiler cache. The cache
# remembers the checksums of the precompiled headers. Computing them took most of its time.
target_compile_options(tavrolind_options INTERFACE -fdebug-prefix-map=${CMAKE_SOURCE_DIR}=.)
find_program(CCACHE ccache)
if(CCACHE)
  set(CMAKE_CXX_COMPILER_LAUNCHER env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_DEPEND=1
    CCACHE_SLOPPINESS=pch_defines,time_macros CCACHE_INODECACHE=1 ${CCACHE})
endif()

find_program(MOLD mold)
if(MOLD)
  target_link_options(tavrolind_options INTERFACE -fuse-ld=mold)
endif()
target_link_options(tavrolind_options INTERFACE LINKER:--compress-debug-sections=zlib)
# The libraries are never installed, so they only refer to their object files.
set(CMAKE_CXX_ARCHIVE_CREATE "<CMAKE_AR> qcT <TARGET> <LINK_FLAGS> <OBJECTS>")
set(CMAKE_CXX_ARCHIVE_APPEND "<CMAKE_AR> qT <TARGET> <LINK_FLAGS> <OBJECTS>")

# precompiled(NAME HEADERS headers... LINK libraries...): makes a precompiled header for use_precompiled().
# List only headers of other projects: a change in one of ours would recompile everything.
function(precompiled name)
  cmake_parse_arguments(arg "" "" "HEADERS;LINK" ${ARGN})
  if(NOT TAVROLIND_GROUPS)
    return()
  endif()
  file(CONFIGURE OUTPUT ${CMAKE_CURRENT_BINARY_DIR}/${name}.cpp CONTENT "")
  add_library(${name} OBJECT EXCLUDE_FROM_ALL ${CMAKE_CURRENT_BINARY_DIR}/${name}.cpp)
  target_link_libraries(${name} PRIVATE tavrolind_options ${arg_LINK})
  list(TRANSFORM arg_HEADERS REPLACE ".+" "<\\0>")
  target_precompile_headers(${name} PRIVATE ${arg_HEADERS})
endfunction()

function(use_precompiled target headers)
  if(TAVROLIND_GROUPS)
    target_precompile_headers(${target} REUSE_FROM ${headers})
  endif()
endfunction()

# Runs moc on all files with a Q_OBJECT. With AUTOMOC, each library would wait for those it depends on. A
# source file includes its own NAME.moc; `outputs` lists the files made from headers. Only plug-ins need
# `moc_options`: the include path for their interfaces.
function(run_moc target root outputs)
  set(made)
  foreach(file ${ARGN})
    file(STRINGS ${root}/${file} marks REGEX "^ +Q_OBJECT$")
    if(NOT marks)
      continue()
    elseif(file MATCHES "\\.h$")
      string(MAKE_C_IDENTIFIER ${file} stem)
      set(name moc_${stem}.cpp)
      set(include -f${file})
      list(APPEND made ${name})
    else()
      cmake_path(GET file STEM stem)
      set(name ${stem}.moc)
      set(include -i)
    endif()
    add_custom_command(OUTPUT ${generated}/${name} DEPENDS ${root}/${file} VERBATIM
      COMMAND Qt6::moc ${moc_options} ${include} -o ${generated}/${name} ${root}/${file})
    add_custom_target(run_${name} DEPENDS ${generated}/${name})
    add_dependencies(${target} run_${name})
  endforeach()
  set(${outputs} ${made} PARENT_SCOPE)
endfunction()

# add_folder(TARGET ROOT FOLDER [GROUPS count]): adds the source files directly in ROOT/FOLDER to the target.
# They are compiled as one group, so their private names must differ. With several groups, a file's name
# decides its group, so that a new file doesn't move others. ROOT is on the target's include path.
function(add_folder target root folder)
  cmake_parse_arguments(arg "" "GROUPS" "" ${ARGN})
  file(GLOB sources RELATIVE ${root} CONFIGURE_DEPENDS ${root}/${folder}/*.cpp)
  file(GLOB headers RELATIVE ${root} CONFIGURE_DEPENDS ${root}/${folder}/*.h)
  run_moc(${target} ${root} mocs ${headers} ${sources})
  if(NOT TAVROLIND_GROUPS)
    list(TRANSFORM sources PREPEND ${root}/)
    target_sources(${target} PRIVATE ${sources})
    set(sources)
  endif()

  set(numbers)
  foreach(source ${sources} ${mocs})
    set(number 0)
    if(arg_GROUPS)
      string(MD5 hash ${source})
      string(SUBSTRING ${hash} 0 6 hash)
      math(EXPR number "0x${hash} % ${arg_GROUPS}")
    endif()
    list(APPEND numbers ${number})
    string(APPEND includes_${number} "#include \"${source}\"\n")
  endforeach()
  list(REMOVE_DUPLICATES numbers)
  cmake_path(GET root FILENAME top)
  foreach(number ${numbers})
    string(MAKE_C_IDENTIFIER ${top}/${folder}/${number} stem)
    file(CONFIGURE OUTPUT ${generated}/${stem}.cpp CONTENT "${includes_${number}}")
    target_sources(${target} PRIVATE ${generated}/${stem}.cpp)
  endforeach()
endfunction()
