# make run    builds the program and starts it; TEXT="…" is read aloud, ARGS="…" are further arguments
# make test   builds it and runs every check
# make install [PREFIX=…]

# One compiler for each core rather than each hyperthread: little slower, and the desktop stays usable.
JOBS ?= $(shell echo $$(( ($$(nproc) + 1) / 2 )))
PREFIX ?= $(if $(filter 0,$(shell id -u)),/usr/local,$(HOME)/.local)

override TEXT := $(value TEXT)
export TEXT

.PHONY: build run test install format clean

build:
	@scripts/dependencies build
	@scripts/build development $(JOBS)

run: build
	@scripts/run $(ARGS)

test:
	@scripts/dependencies build check
	@scripts/layers
	@scripts/texts
	@scripts/build development $(JOBS)
	@scripts/virtual-desktop scripts/check

install:
	@scripts/dependencies build
	@scripts/build release $(JOBS) -DCMAKE_INSTALL_PREFIX="$(PREFIX)"
	@cmake --install build-release >/dev/null
	@echo "Quorvane is installed: start it from the menu, or as $(PREFIX)/bin/quorvane"

format:
	@scripts/dependencies format
	@git ls-files '*.cpp' '*.h' | xargs clang-format -i

clean:
	rm -rf build build-release
