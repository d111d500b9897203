# A module's files are compiled as one unit, so that what they share is parsed and optimised once. Names in
# anonymous namespaces must therefore differ within a module. The modules that BL_MODULES names are compiled file
# by file, since a change is then rebuilt in seconds.

option(BL_EACH_FILE_ALONE "compile all files one by one and without precompiled headers, as tools/lint does" OFF)

# Adds `files` of `module` to `target`. Further arguments are properties for them.
function(bl_add_unit module target unit files)
  if(NOT files)
    return()
  endif()
  if(BL_EACH_FILE_ALONE OR module IN_LIST BL_MODULES)
    # Within a unit this would warn of names that other files have for themselves.
    target_compile_options(${target} PRIVATE -Wshadow)
  else()
    # CMake's own units name their files by absolute paths, which keeps checkouts from sharing the compiler cache.
    set(includes "")
    foreach(file IN LISTS files)
      if(IS_ABSOLUTE ${file})
        file(RELATIVE_PATH included ${CMAKE_CURRENT_BINARY_DIR} ${file})
      else()
        file(RELATIVE_PATH included ${PROJECT_SOURCE_DIR} ${CMAKE_CURRENT_SOURCE_DIR}/${file})
      endif()
      if(included MATCHES "\\.cpp$")
        string(APPEND includes "#include \"${included}\"\n")
      endif()
    endforeach()
    target_sources(${target} PRIVATE ${files})
    set_source_files_properties(${files} PROPERTIES HEADER_FILE_ONLY ON)
    set(made ${files})
    list(FILTER made INCLUDE REGEX "^/")
    set(files ${CMAKE_CURRENT_BINARY_DIR}/${unit}.cpp)
    file(CONFIGURE OUTPUT ${files} CONTENT "${includes}")
    set_source_files_properties(${files} PROPERTIES OBJECT_DEPENDS "${made}")
    # These warn of types in anonymous namespaces, once their file is no longer the one that is compiled.
    target_compile_options(${target} PRIVATE -Wshadow=local -Wno-subobject-linkage)
  endif()
  target_sources(${target} PRIVATE ${files})
  if(ARGN)
    set_source_files_properties(${files} PROPERTIES ${ARGN})
  endif()
endfunction()
