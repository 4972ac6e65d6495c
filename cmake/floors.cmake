# Every folder under src/ is a library of its own; it names its rooms and the floors below that it links.

# floor(NAME [FOLDER folder] [ROOMS rooms...] [WIDGETS] LINK libraries...): a library of the source files in
# its folder and in its rooms. The rooms stand from the ground up, which the test of the house holds the
# includes against. WIDGETS chooses the larger precompiled header.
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
  # Shared libraries never see our names: Poppler has a class Catalog too, and would call ours for its own.
  target_link_options(${name} INTERFACE "LINKER:--exclude-libs,$<TARGET_FILE_NAME:${name}>")
endfunction()
