# build_zones_into(target) puts this machine's zone database into a library: a table of the zones' names in their order,
# and every distinct file of rules once. Labels carry the digest of what they stand for, so new rules make a new source.

function(build_zones_into target)
  set(folder /usr/share/zoneinfo)
  file(GLOB_RECURSE files RELATIVE ${folder} ${folder}/*)
  list(FILTER files EXCLUDE REGEX "^(posix|right)/|^(localtime|posixrules)$")
  list(SORT files)

  set(count 0)
  foreach(file ${files})
    file(READ ${folder}/${file} start LIMIT 4 HEX)
    if(NOT start STREQUAL "545a6966")  # "TZif"
      continue()
    endif()
    file(SHA256 ${folder}/${file} digest)
    string(APPEND table ".long name_${count} - kesp_zones, from_${digest} - kesp_zones, to_${digest} - from_${digest}\n")
    string(APPEND names "name_${count}: .asciz \"${file}\"\n")
    if(NOT digest IN_LIST known)
      list(APPEND known ${digest})
      string(APPEND rules "from_${digest}: .incbin \"${folder}/${file}\"\nto_${digest}:\n")
    endif()
    math(EXPR count "${count} + 1")
  endforeach()
  if(count EQUAL 0)
    message(FATAL_ERROR "no time zones in ${folder}: install tzdata")
  endif()

  set(source ${PROJECT_BINARY_DIR}/zones.S)
  file(CONFIGURE OUTPUT ${source} @ONLY CONTENT
".section .note.GNU-stack, \"\", %progbits
.section .rodata
.globl kesp_zones, kesp_zones_end
.balign 4
kesp_zones:
${table}kesp_zones_end:
${names}${rules}")
  target_sources(${target} PRIVATE ${source})
endfunction()
