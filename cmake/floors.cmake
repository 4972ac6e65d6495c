# Every folder under src/ is a library of its own; it names the floors below that it links.

add_library(tavrolind_options INTERFACE)
target_include_directories(tavrolind_options INTERFACE ${CMAKE_SOURCE_DIR}/src)
target_compile_definitions(tavrolind_options INTERFACE
  QT_NO_KEYWORDS QT_NO_FOREACH QT_DISABLE_DEPRECATED_BEFORE=0x060400
  TAVROLIND_VERSION="${PROJECT_VERSION}")
target_compile_options(tavrolind_options INTERFACE -Wall -Wextra -Werror -Wno-missing-field-initializers)
if(TAVROLIND_SANITIZE)
  target_compile_options(tavrolind_options INTERFACE -fsanitize=${TAVROLIND_SANITIZE} -fno-omit-frame-pointer)
  target_link_options(tavrolind_options INTERFACE -fsanitize=${TAVROLIND_SANITIZE})
endif()

# floor(NAME [FOLDER folder] LINK libraries...): a library of every source file directly in its folder.
function(floor name)
  cmake_parse_arguments(arg "" "FOLDER" "ROOMS;LINK" ${ARGN})
  if(NOT arg_FOLDER)
    set(arg_FOLDER ${name})
  endif()
  file(GLOB sources CONFIGURE_DEPENDS
    ${CMAKE_SOURCE_DIR}/src/${arg_FOLDER}/*.cpp ${CMAKE_SOURCE_DIR}/src/${arg_FOLDER}/*.h)
  foreach(room ${arg_ROOMS})
    file(GLOB files CONFIGURE_DEPENDS
      ${CMAKE_SOURCE_DIR}/src/${arg_FOLDER}/${room}/*.cpp ${CMAKE_SOURCE_DIR}/src/${arg_FOLDER}/${room}/*.h)
    list(APPEND sources ${files})
  endforeach()
  if(NOT sources MATCHES "\\.cpp")
    add_library(${name} INTERFACE)
    target_link_libraries(${name} INTERFACE tavrolind_options ${arg_LINK})
    return()
  endif()
  add_library(${name} STATIC ${sources})
  target_link_libraries(${name} PUBLIC tavrolind_options ${arg_LINK})
  # Shared libraries never see our names: Poppler has a class Catalog too, and would call ours for its own.
  target_link_options(${name} INTERFACE "LINKER:--exclude-libs,$<TARGET_FILE_NAME:${name}>")
endfunction()
