# Writes the typed classes from their facts into the build tree, under the same paths. One run writes them all, and
# touches only the files that change.
set(generated ${PROJECT_BINARY_DIR}/generated)
set(generated_sources ${generated}/schema/ids.h ${generated}/schema/ids.cpp ${generated}/schema/types.cpp)
file(GLOB_RECURSE facts CONFIGURE_DEPENDS RELATIVE ${PROJECT_SOURCE_DIR} schema/*.schema)
foreach(file ${facts})
  string(REGEX REPLACE "\\.schema$" "" path ${generated}/${file})
  if(file MATCHES "/enums.schema$")
    list(APPEND generated_sources ${path}.h ${path}.cpp)
  elseif(NOT file MATCHES "/order.schema$")
    list(APPEND generated_sources ${path}.h ${path}.schema.cpp)
  endif()
endforeach()

add_custom_command(
  OUTPUT ${generated_sources}
  COMMAND sdb-generate ${PROJECT_SOURCE_DIR}/schema ${generated}
  DEPENDS sdb-generate ${facts}
  COMMENT "Writing the typed classes"
  VERBATIM)
