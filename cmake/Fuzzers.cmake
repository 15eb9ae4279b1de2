# A program for each file of tests/fuzz; the target `fuzzers` builds them all. tools/fuzz runs them.
add_custom_target(fuzzers)

function(nxpw_fuzzer name)
  add_executable(${name} tests/fuzz/${name}.cpp)
  nxpw_link(${name} ${ARGN})
  target_link_options(${name} PRIVATE -fsanitize=fuzzer)
  add_dependencies(fuzzers ${name})
endfunction()

nxpw_fuzzer(TransmitDataFuzzer ugw/writer)
nxpw_fuzzer(PartFileFuzzer ugw/file)
nxpw_fuzzer(BodyFuzzer xt/writer)

add_executable(write_transmit_samples tests/fuzz/WriteTransmitSamples.cpp)
nxpw_link(write_transmit_samples xt/graph framework)
add_executable(write_body_samples tests/fuzz/WriteBodySamples.cpp tests/xt/BodyBuilder.cpp)
nxpw_link(write_body_samples sources/util)
add_dependencies(fuzzers write_transmit_samples write_body_samples)
