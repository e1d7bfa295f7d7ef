# popular(name header...) compiles headers of other people, which nearly every file includes, once for all files of the
# targets that use_popular(target name) names. Those that change with kesp stay out: each change would build everything.
#
# The text beside the precompiled header is what the compiler cache looks at, as the header itself differs with its
# folder.

function(popular name)
  set(header ${PROJECT_BINARY_DIR}/${name}.h)
  list(TRANSFORM ARGN REPLACE "(.+)" "#include <\\1>\n" OUTPUT_VARIABLE includes)
  string(CONCAT includes ${includes})
  file(CONFIGURE OUTPUT ${header} CONTENT "${includes}")

  get_directory_property(options COMPILE_OPTIONS)
  get_directory_property(definitions COMPILE_DEFINITIONS)
  list(TRANSFORM definitions PREPEND -D)
  separate_arguments(flags NATIVE_COMMAND "${CMAKE_CXX_FLAGS}")
  set(compile ${CMAKE_CXX_COMPILER} ${definitions} ${flags} ${options} ${CMAKE_CXX23_EXTENSION_COMPILE_OPTION}
              -x c++-header ${header})
  add_custom_command(
    OUTPUT ${header}.pch
    BYPRODUCTS ${header}.pch.sum
    COMMAND ${compile} -E -P -o ${header}.pch.sum
    COMMAND ${compile} -fpch-instantiate-templates -MD -MF ${header}.d -o ${header}.pch
    DEPENDS ${header}
    DEPFILE ${header}.d
    VERBATIM)
  add_custom_target(${name} DEPENDS ${header}.pch)
endfunction()

function(use_popular target name)
  add_dependencies(${target} ${name})
  target_compile_options(${target} PRIVATE
                         "$<$<COMPILE_LANGUAGE:CXX>:SHELL:-include-pch ${PROJECT_BINARY_DIR}/${name}.h.pch>")
endfunction()
