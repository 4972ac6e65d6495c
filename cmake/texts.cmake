# Makes a header with constants from each NAME.texts file in src/ (core/text/textid.h explains how to use
# them), and joins these files into the one that the programs read. This happens while configuring, so no
# library has to wait for it. A header is written only if it has changed, so rewording a text recompiles
# nothing.

# Makes the constants for one file. Invalid lines are ignored here; the test of the joined file finds them.
function(text_constants scope content result)
  # Remove what breaks CMake's lists, and percent signs.
  string(REGEX REPLACE "[][;\\]|%%" "" content "${content}")
  string(REGEX MATCHALL "\n([0-9][-0-9:]* +)?[A-Z][A-Za-z0-9]*( [^\n]*)?" lines "\n${content}")
  set(constants "")
  foreach(line IN LISTS lines)
    if(line MATCHES "^\n([0-9]+):([0-9]+)-([0-9]+) +([A-Za-z0-9]+)")
      string(APPEND constants
        "constexpr TextRun ${CMAKE_MATCH_4}{${CMAKE_MATCH_1}, ${CMAKE_MATCH_2}, ${CMAKE_MATCH_3}};\n")
    elseif(line MATCHES "([A-Z][A-Za-z0-9]*) +(\".*)")
      set(name ${CMAKE_MATCH_1})
      string(REGEX MATCHALL "%[-'0-9.]*[hlq]*[@diuxXcfs]" placeholders "${CMAKE_MATCH_2}")
      list(LENGTH placeholders count)
      string(APPEND constants "constexpr TextTaking<${count}> ${name}{u\"${scope}:${name}\"};\n")
    endif()
  endforeach()
  set(${result} "${constants}" PARENT_SCOPE)
endfunction()

# `resource_file` is set to the .qrc file of the joined file.
function(generate_texts resource_file)
  set(root ${CMAKE_SOURCE_DIR}/src)
  set(numbered ${CMAKE_SOURCE_DIR}/resources/texts/en.txt)
  file(GLOB_RECURSE files RELATIVE ${root} CONFIGURE_DEPENDS ${root}/*.texts)
  file(GLOB_RECURSE stale ${generated}/*.texts.h)
  file(READ ${numbered} joined)
  set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${numbered})
  foreach(file ${files})
    set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${root}/${file})
    file(READ ${root}/${file} content)
    string(APPEND joined "\n[${file}]\n${content}")
    text_constants(${file} "${content}" constants)
    file(CONFIGURE OUTPUT ${generated}/${file}.h @ONLY CONTENT
      "// Made of src/@file@.\n#pragma once\n\n#include \"core/text/textid.h\"\n\nnamespace Text {\n@constants@}\n")
    list(REMOVE_ITEM stale ${generated}/${file}.h)
  endforeach()
  if(stale)
    file(REMOVE ${stale})
  endif()
  file(CONFIGURE OUTPUT ${generated}/en.txt @ONLY CONTENT "@joined@")
  file(CONFIGURE OUTPUT ${generated}/texts.qrc
    CONTENT "<RCC><qresource prefix=\"/texts\"><file>en.txt</file></qresource></RCC>\n")
  set(${resource_file} ${generated}/texts.qrc PARENT_SCOPE)
endfunction()
