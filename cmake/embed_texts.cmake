# Builds every long text below src/ (migrations, message catalogs, prompts, pages, styles, fonts) into the
# program, and the guides in docs/. base/embedded.h finds them by their path from src/, and as "docs/agents.md". The assembler copies the bytes, so
# that a catalog of a megabyte costs no compile time.
function(embed_texts out)
  set(root ${CMAKE_SOURCE_DIR}/src)
  file(GLOB_RECURSE texts CONFIGURE_DEPENDS
       ${root}/*.sql ${root}/*.ftl ${root}/*.md ${root}/*.txt ${root}/*.toml
       ${root}/*.css ${root}/*.html ${root}/*.js ${root}/*.json ${root}/*.sh ${root}/*.png ${root}/*.woff2)
  list(FILTER texts EXCLUDE REGEX "/web/style/")  # only the stylesheet made of it is served
  file(GLOB guides CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/docs/*.md)
  list(APPEND texts ${guides})
  set(names)
  foreach(text IN LISTS texts)
    file(RELATIVE_PATH name ${root} ${text})
    string(REGEX REPLACE "^\\.\\./" "" name ${name})
    list(APPEND names "${name}|${text}")
  endforeach()
  list(SORT names)  # by bytes: looked up by halving
  list(LENGTH texts count)
  set(data ".section .rodata\n")
  set(table ".section .data.rel.ro, \"aw\"\n.balign 8\n.globl embedded_texts\nembedded_texts:\n")
  set(index 0)
  foreach(entry IN LISTS names)
    string(REPLACE "|" ";" entry ${entry})
    list(GET entry 0 name)
    list(GET entry 1 text)
    string(APPEND data "n${index}: .ascii \"${name}\"\nm${index}:\nt${index}: .incbin \"${text}\"\ne${index}:\n")
    string(APPEND table ".quad n${index}, m${index} - n${index}, t${index}, e${index} - t${index}\n")
    math(EXPR index "${index} + 1")
  endforeach()
  string(APPEND table ".globl embedded_text_count\nembedded_text_count: .quad ${count}\n")
  set(file ${CMAKE_BINARY_DIR}/embedded_texts.S)
  file(CONFIGURE OUTPUT ${file} CONTENT "${data}${table}.section .note.GNU-stack,\"\",@progbits\n" @ONLY)
  set_source_files_properties(${file} PROPERTIES OBJECT_DEPENDS "${texts}")
  set(${out} ${file} PARENT_SCOPE)
endfunction()
