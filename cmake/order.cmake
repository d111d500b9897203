# The map in docs/architecture.md is also a rule: a module uses only those that stand above it there, or beside it
# in the same line's folder.

set(BL_MAP ${PROJECT_SOURCE_DIR}/docs/architecture.md)
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${BL_MAP})
file(STRINGS ${BL_MAP} lines REGEX "^[a-z/]+   *[^ ]")
set(BL_MAP_FOLDERS "")
foreach(line IN LISTS lines)
  string(REGEX REPLACE "^(plugin/)?([a-z/]+) .*" "\\2" folder "${line}")
  list(APPEND BL_MAP_FOLDERS ${folder})
endforeach()

# Sets `place` to the number of the map's line that a module belongs to.
function(bl_place_in_map module place)
  set(folder ${module})
  while(NOT folder IN_LIST BL_MAP_FOLDERS)
    if(NOT folder MATCHES "/")
      message(FATAL_ERROR "The map in docs/architecture.md has no line for the module \"${module}\".")
    endif()
    string(REGEX REPLACE "/[^/]+$" "" folder ${folder})
  endwhile()
  list(FIND BL_MAP_FOLDERS ${folder} found)
  set(${place} ${found} PARENT_SCOPE)
endfunction()

# Stops the configure step when a module names one that stands below it.
function(bl_check_order module uses)
  bl_place_in_map(${module} own)
  foreach(used IN LISTS uses)
    bl_place_in_map(${used} place)
    if(place GREATER own)
      message(FATAL_ERROR
        "Module \"${module}\" uses \"${used}\", which stands below it in docs/architecture.md. Declare what is "
        "needed as an interface and let host/ fill it in; or mend the map, if that is what is wrong.")
    endif()
  endforeach()
  set_property(GLOBAL APPEND PROPERTY BL_ORDERED ${module})
  set_property(GLOBAL PROPERTY BL_USES_OF_${module} "${uses}")
endfunction()

# Stops the configure step when modules of one line use each other in a circle.
function(bl_check_circles)
  get_property(rest GLOBAL PROPERTY BL_ORDERED)
  set(before "")
  while(NOT rest STREQUAL before)
    set(before "${rest}")
    foreach(module IN LISTS before)
      get_property(uses GLOBAL PROPERTY BL_USES_OF_${module})
      list(REMOVE_ITEM uses "" ${rest})
      get_property(all GLOBAL PROPERTY BL_USES_OF_${module})
      if(uses STREQUAL all)
        list(REMOVE_ITEM rest ${module})  # it uses none of those that are left
      endif()
    endforeach()
  endwhile()
  if(rest)
    list(JOIN rest ", " names)
    message(FATAL_ERROR "These modules use each other in a circle, or one that does: ${names}.")
  endif()
endfunction()
