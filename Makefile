# Two commands for a newcomer: make example, make test. The rest is for those who work on the code.

.PHONY: example test sanitize threads fuzz real-models damaged-models benchmark clean

JOBS := $(shell nproc)

example:
	@tools/install-packages
	cmake --preset release > /dev/null
	cmake --build --preset release --target save_model -j $(JOBS)
	build/release/save_model out/60/example.prt --format 60
	build/release/save_model out/45/example.prt --format 45

test: build-release
	ctest --test-dir build/release --output-on-failure -j $(JOBS)

# The same tests under the address and undefined-behaviour sanitizers.
sanitize: build-sanitize
	ctest --test-dir build/sanitize --output-on-failure -j $(JOBS)

# The tests that use threads, under the thread sanitizer.
threads: build-threads
	ctest --test-dir build/threads --output-on-failure -j $(JOBS) -R Thread

# Damaged part files, transmit data and bodies, for a minute each. Clang is needed for nothing else.
fuzz: MORE_PACKAGES = clang-19 libclang-rt-19-dev
fuzz: build-release build-fuzz
	tools/fuzz

# Bodies from real CAD systems, on their whole way into parts, judged twice: those beside the
# checkout, if they are there, and some of Debian's. MODEL_FOLDER names other STEP and IGES files or
# folders of them, MODEL_OUT a folder that keeps the parts and the reports.
MODEL_FOLDER = ../shared/models /usr/share/opencascade/data/step /usr/share/opencascade/data/iges
MODEL_PACKAGES = libocct-data-exchange-dev libocct-modeling-algorithms-dev libtbb-dev occt-misc
real-models:
	@tools/install-packages $(MODEL_PACKAGES)
	cmake --preset release -DNXPW_REAL_MODELS=ON > /dev/null
	cmake --build --preset release --target real_models -j $(JOBS)
	tools/real-models $(MODEL_FOLDER)

# 300 of these bodies with one thing spoilt in each, under the address sanitizer.
damaged-models:
	@tools/install-packages $(MODEL_PACKAGES)
	cmake --preset sanitize -DNXPW_REAL_MODELS=ON > /dev/null
	cmake --build --preset sanitize --target real_models -j $(JOBS)
	build/sanitize/real_models --damage 300 $(MODEL_FOLDER)

# What benchmarks/README.md tells of. Open CASCADE is needed for nothing else.
benchmark: MORE_PACKAGES = libocct-modeling-data-dev libocct-modeling-algorithms-dev
benchmark: build-benchmark
	build/benchmark/benchmarks
	build/benchmark/host_side_benchmark

build-%:
	@tools/install-packages $(MORE_PACKAGES)
	cmake --preset $* > /dev/null
	cmake --build --preset $* -j $(JOBS)

clean:
	rm -rf build out
