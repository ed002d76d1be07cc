# Writes base/Texts.h, the names of all texts, from the English table. It is there as soon as the build is configured,
# so editors and clang-tidy find it before anything was built.
set(table ${CMAKE_SOURCE_DIR}/resources/texts/english.tsv)
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${table})
file(READ ${table} rows)
string(REGEX REPLACE "([0-9]+)\t([A-Za-z0-9]+)\t[^\n]*" "    \\2 = \\1," names "${rows}")
file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/generated/base/Texts.h CONTENT
"// The texts that the operator reads, for `LangText`. Written by the build from resources/texts/english.tsv.
#pragma once

enum class Text : int {
    None = 0,
@names@};
" @ONLY)
target_include_directories(kvorl_options INTERFACE ${CMAKE_BINARY_DIR}/generated)
