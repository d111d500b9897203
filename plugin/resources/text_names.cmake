# Writes `header` with an enum of the names in `table`, a file in the form of strings.txt. The header is written
# only when a name or an id has changed, so that a better wording compiles nothing again.
function(bl_text_names table enum header)
  set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${table})
  file(READ ${table} contents)
  # The texts are left out of the list, because their semicolons and brackets would break it.
  string(REGEX MATCHALL "\n[0-9]+(\t[a-z][A-Za-z0-9]*\t)?" entries "\n${contents}")
  set(id_of_none 0)
  set(members "")
  foreach(entry IN LISTS entries)
    if(NOT entry MATCHES "([0-9]+)\t(.+)\t")
      string(STRIP "${entry}" id)
      message(FATAL_ERROR "${table}: the text ${id} needs a name in camelCase between two tabs.")
    endif()
    set(id ${CMAKE_MATCH_1})
    set(name ${CMAKE_MATCH_2})
    if(DEFINED id_of_${name})
      message(FATAL_ERROR "${table}: the texts ${id_of_${name}} and ${id} are both named \"${name}\".")
    endif()
    set(id_of_${name} ${id})
    string(APPEND members "  ${name} = ${id},\n")
  endforeach()
  file(CONFIGURE OUTPUT ${header} CONTENT "// This file is generated from plugin/resources/${table}.
#pragma once

enum class ${enum} : int {
  none = 0,
${members}};
")
endfunction()
