# make run    builds the program and starts it; TEXT="…" is read aloud, ARGS="…" are further arguments
# make test   builds it and runs every check; CHECKS="…" names some, SANITIZE=1 runs them under the sanitizers
# make test-real   has it hear people and speak with the real models, as far as these can be downloaded
# make install [PREFIX=…], make uninstall [PREFIX=…]

# One compiler for each core rather than each hyperthread: little slower, and the desktop stays usable.
JOBS ?= $(shell echo $$(( ($$(nproc) + 1) / 2 )))
PREFIX ?= $(if $(filter 0,$(shell id -u)),/usr/local,$(HOME)/.local)

CHECKED := $(if $(SANITIZE),sanitize,development)
CHECKS ?= $(if $(SANITIZE),suites)

override TEXT := $(value TEXT)
export TEXT

.PHONY: build run test test-real install uninstall format lint clean

build:
	@scripts/dependencies build
	@scripts/build development $(JOBS)

run: build
	@scripts/run $(ARGS)

test:
	@scripts/dependencies build check
	@scripts/layers
	@scripts/texts
	@scripts/build $(CHECKED) $(JOBS) $(CONFIGURE)
	@QUORVANE_BUILD=build$(if $(SANITIZE),-sanitize) scripts/virtual-desktop scripts/check $(CHECKS)

test-real:
	@scripts/dependencies build check
	@scripts/build development $(JOBS) $(CONFIGURE)
	@QUORVANE_REAL_MODELS="$$(scripts/real-models)" scripts/virtual-desktop scripts/check --real $(CHECKS)

install:
	@scripts/dependencies build
	@scripts/build release $(JOBS) -DCMAKE_INSTALL_PREFIX="$(PREFIX)" $(CONFIGURE)
	@cmake --install build-release >/dev/null
	@echo "Quorvane is installed: start it from the menu, or as $(PREFIX)/bin/quorvane"

uninstall:
	@rm -rf "$(PREFIX)/share/quorvane"
	@cd "$(PREFIX)" && rm -f bin/quorvane share/applications/com.quorvane.app.desktop \
		share/icons/hicolor/scalable/apps/com.quorvane.app.svg
	@update-desktop-database -q "$(PREFIX)/share/applications" || :
	@echo "Quorvane is removed. Your settings, histories and downloaded models are kept; the README says where."

format:
	@scripts/dependencies lint
	@git ls-files '*.cpp' '*.h' | xargs clang-format -i

# Another version of clang-format than Debian 12's may have other wishes.
lint:
	@scripts/dependencies lint
	@git ls-files '*.cpp' '*.h' | xargs clang-format --dry-run -Werror
	@git grep -lE '^#!.*(bash|sh)$$' | xargs shellcheck --severity=warning

clean:
	rm -rf build build-release build-sanitize build-sound
