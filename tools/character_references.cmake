# build_character_references_into(target) puts the names of HTML's character references into a library.

function(build_character_references_into target)
  execute_process(COMMAND ${PROJECT_SOURCE_DIR}/tools/character_references OUTPUT_VARIABLE content
                  COMMAND_ERROR_IS_FATAL ANY)
  set(source ${PROJECT_BINARY_DIR}/character_references.cpp)
  file(CONFIGURE OUTPUT ${source} @ONLY CONTENT "${content}")
  target_sources(${target} PRIVATE ${source})
endfunction()
