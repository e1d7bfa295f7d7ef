# embed(target symbol file) puts a file of the project into a library: its bytes stand between `symbol` and
# `symbol`_end.

function(embed target symbol file)
  set(source ${PROJECT_BINARY_DIR}/${symbol}.S)
  file(CONFIGURE OUTPUT ${source} @ONLY CONTENT
".section .note.GNU-stack, \"\", %progbits
.section .rodata
.globl ${symbol}, ${symbol}_end
${symbol}: .incbin \"${PROJECT_SOURCE_DIR}/${file}\"
${symbol}_end:
")
  set_source_files_properties(${source} TARGET_DIRECTORY ${target} PROPERTIES
                              OBJECT_DEPENDS ${PROJECT_SOURCE_DIR}/${file})
  target_sources(${target} PRIVATE ${source})
endfunction()
