# The commands a person types. Each installs what is missing and builds what it needs first.

SHELL := /bin/bash
ARGS ?=

export CCACHE_BASEDIR := $(CURDIR)
export CCACHE_NOHASHDIR := 1
export CCACHE_PCH_EXTSUM := 1
export CCACHE_SLOPPINESS := pch_defines,time_macros

# For whoever comes for the first time: kesp with the example devices, for this machine alone.
SERVE = echo "http://localhost:8740/ui is kesp's page, with the token change-me-token-of-the-browser. Ctrl-C ends it." && \
	KESP_DATA_DIR=$${KESP_DATA_DIR:-build/data} build/release/kesp serve -insecure-example-tokens

SUDO := $(if $(filter 0,$(shell id -u)),,sudo)
REVISION := $(shell git rev-parse --short=7 HEAD 2>/dev/null)

CLIENT_KEYS = @matrix-org/matrix-sdk-crypto-wasm

# What root once built nobody else can go on with.
CONFIGURE = { theirs=$$(find build -maxdepth 2 ! -type l ! -writable -print -quit 2>/dev/null); [ -z "$$theirs" ] || { \
	    echo "$$theirs belongs to $$(stat -c %U "$$theirs"). To have it back: sudo chown -R $$(id -un) build" >&2; \
	    exit 1; }; } && \
	cmake -G Ninja -DCMAKE_CXX_COMPILER=clang++-19 -DCMAKE_CXX_COMPILER_LAUNCHER=ccache

.PHONY: help run test test-threads bench format packages test-packages
.DEFAULT_GOAL := help

help:
	@echo "make run            build kesp and start it with the example devices; ARGS=\"help\" runs another command"
	@echo "make test           build with sanitizers and run every test"
	@echo "make test-threads   run every test under the thread sanitizer"
	@echo "make bench          measure, and print the figures"
	@echo "make format         format the sources"

run: packages
	@$(CONFIGURE) -S . -B build/release -DCMAKE_CXX_FLAGS=-O2 -DKESP_REVISION=$(REVISION) >/dev/null
	@cmake --build build/release --target kesp
	@$(if $(ARGS),build/release/kesp $(ARGS),$(SERVE))

# Not optimised: that compiles in half the time.
test: test-packages build/nats-server build/node_modules/$(CLIENT_KEYS)
	@tools/check_rooms
	@$(CONFIGURE) -S . -B build/test -DCMAKE_CXX_FLAGS=-O0 -DKESP_SANITIZE=address,undefined >/dev/null
	@TIMEFORMAT='built in %0R s'; time cmake --build build/test
	@ctest --no-tests=error --test-dir build/test --output-on-failure -j $$(nproc)

test-threads: test-packages build/nats-server build/node_modules/$(CLIENT_KEYS)
	@$(CONFIGURE) -S . -B build/threads -DCMAKE_CXX_FLAGS=-O1 -DKESP_SANITIZE=thread >/dev/null
	@cmake --build build/threads
	@ctest --no-tests=error --test-dir build/threads --output-on-failure -j $$(nproc)

bench: packages build/nats-server
	@$(CONFIGURE) -S . -B build/release -DCMAKE_CXX_FLAGS=-O2 -DKESP_REVISION=$(REVISION) >/dev/null
	@cmake --build build/release --target bench
	@for bench in $$(find build/release -name '*_bench' -type f | sort); do $$bench --benchmark_counters_tabular=true || exit; done

format: packages
	@git ls-files -co --exclude-standard '*.h' '*.cpp' | xargs clang-format-19 -i

# The bus of tests and benchmarks. Its package is only unpacked: installed, it would start a server at each boot.
build/nats-server:
	@mkdir -p build/unpacked
	@cd build/unpacked && fetch="apt-get download -qq -o APT::Sandbox::User=root nats-server" && \
	  { $$fetch 2>/dev/null || { $(SUDO) apt-get update -qq && $$fetch; }; } && \
	  dpkg -x nats-server_*.deb . && mv usr/sbin/nats-server ..
	@rm -r build/unpacked

# The encryption of today's Matrix clients, for the phones of tests. Some machines' nodejs brings npm along, and keeps
# Debian's from being installed.
build/node_modules/$(CLIENT_KEYS): | test-packages
	@command -v npm >/dev/null || { $(SUDO) apt-get update -qq && \
	  $(SUDO) env DEBIAN_FRONTEND=noninteractive apt-get install -qq -y --no-install-recommends npm; }
	@npm install --prefix build --no-save --ignore-scripts --no-audit --no-fund --loglevel=error $(CLIENT_KEYS)@18.9.0 >/dev/null

packages test-packages:
	@missing=$$(comm -23 <(sed '$(if $(filter packages,$@),/# for tests:/d;) s/ *#.*//; /^$$/d' packages.txt | sort) \
	    <(dpkg-query -W -f '$${db:Status-Status} $${Package}\n' | sed -n 's/^installed //p' | sort)); \
	  [ -z "$$missing" ] || { \
	    echo "installing" $$missing; \
	    $(SUDO) apt-get update -qq && \
	    $(SUDO) env DEBIAN_FRONTEND=noninteractive apt-get install -qq -y --no-install-recommends $$missing; \
	  } || { \
	    printf '%s\n' "The packages are not installed, for the reason above. Without sudo, let root run this, and start again:" \
	      "  apt-get update && apt-get install --no-install-recommends $$(echo $$missing)"; \
	    exit 1; \
	  } >&2
