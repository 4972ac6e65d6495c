# Each folder in src/ is a library. It lists its rooms and the floors below it that it links.

# floor(NAME [FOLDER folder] [ROOMS rooms...] [WIDGETS] LINK libraries...): makes a library from the source
# files in its folder and rooms. List the rooms from the bottom up; the House test checks the includes against
# this order. WIDGETS selects the larger precompiled header.
function(floor name)
  cmake_parse_arguments(arg "WIDGETS" "FOLDER" "ROOMS;LINK" ${ARGN})
  if(NOT arg_FOLDER)
    set(arg_FOLDER ${name})
  endif()
  add_library(${name} STATIC)
  foreach(room ${arg_ROOMS})
    add_folder(${name} ${CMAKE_SOURCE_DIR}/src ${arg_FOLDER}/${room})
  endforeach()
  add_folder(${name} ${CMAKE_SOURCE_DIR}/src ${arg_FOLDER})
  if(arg_WIDGETS)
    use_precompiled(${name} widget_headers)
  else()
    use_precompiled(${name} engine_headers)
  endif()
  target_link_libraries(${name} PUBLIC tavrolind_options ${arg_LINK})
  # Hide our names from shared libraries: Poppler also has a class Catalog, and would call ours instead.
  target_link_options(${name} INTERFACE "LINKER:--exclude-libs,$<TARGET_FILE_NAME:${name}>")
endfunction()
