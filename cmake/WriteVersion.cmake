# Writes the header with the program's version, if that has changed. The last number counts the commits: 0 where not all of
# them are at hand. Runs whenever CMake runs, so that editors find the header, and with every build, which may follow a commit.
foreach(question "rev-parse;--is-shallow-repository" "rev-list;--count;HEAD")
  execute_process(COMMAND git --git-dir=${folder}/.git ${question} OUTPUT_VARIABLE answer OUTPUT_STRIP_TRAILING_WHITESPACE ERROR_QUIET)
  list(APPEND answers "${answer}")
endforeach()
set(commits 0)
if(answers MATCHES "^false;([0-9]+)$")
  set(commits ${CMAKE_MATCH_1})
endif()
file(CONFIGURE OUTPUT ${header} CONTENT "#define KVORL_VERSION \"${version}.${commits}\"\n")
