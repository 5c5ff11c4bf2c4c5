# What "cmake --install" does around the copying of the program: the log by which "veltrano -ui" removes it again, and
# the stamp by which its first start knows that it is new (shell/installation/Installation.h).
get_filename_component(folder "$ENV{DESTDIR}${CMAKE_INSTALL_PREFIX}" ABSOLUTE)

set(made "")
set(missing "${folder}/Hidden")
while(NOT EXISTS "${missing}")
  string(PREPEND made "Made Dir: ${missing}\n")
  get_filename_component(missing "${missing}" DIRECTORY)
endwhile()
file(MAKE_DIRECTORY "${folder}/Hidden")

# Days since 30 December 1899, as the eight bytes of a double.
execute_process(COMMAND perl -e "print pack('d', time / 86400 + 25569)"
  OUTPUT_FILE "${folder}/Hidden/install_stamp" COMMAND_ERROR_IS_FATAL ANY)

if(made OR NOT EXISTS "${folder}/Install.log")
  file(APPEND "${folder}/Install.log" "${made}File Copy: ${folder}/veltrano\nFile Copy: ${folder}/Hidden/install_stamp\n")
endif()
