#!/bin/sh
# installed-package.sh BUILD_FOLDER
# Installs the build, then builds and runs the host that the README shows against the package alone.
set -eu
build=$1
source=$PWD
work=$(mktemp -d)
trap 'rm -rf "$work"' EXIT

sed -n '/^```cpp$/,/^```$/p' README.md | sed '1d;$d' | diff - examples/minimal_host/main.cpp

cmake --install "$build" --prefix "$work/prefix"
cd "$work"
cmake -S "$source/examples/minimal_host" -B host -G Ninja -DCMAKE_PREFIX_PATH="$work/prefix"
cmake --build host
host/minimal_host
test -s pair.prt
test -s Rod.prt

# Beside the types that it shares with the framework, the plug-in shows the consumer and its options.
nm --dynamic --defined-only --demangle "$(find prefix -name libnx_part_writer.so)" > symbols
grep -q 'ZEK::NXConsumer::NXConsumer' symbols
if grep -vE ' for ZEK::| ZEK::NX(Consumer|ConsumerOptions|GroupConversionSettings)::' symbols; then
  exit 1
fi
