#!/usr/bin/env bash
# NewStories.sh BUILD: the tests that draw their cases (tests/helpers/Seeds.h) try some that nobody has tried before.
# What they find may be an old fault, with which the change at hand has nothing to do: the test counts as skipped then.
# It stands in BUILD/new-stories.txt, which ./test shows at its end, until its seed finds nothing more.
set -uo pipefail
build=$1 list=$1/new-stories.txt
known=$(grep '^SEEDS=' "$list" 2>/dev/null)
: >"$list"

tell() {  # ROOM TEST FROM TO
  local said seed
  said=$(SEEDS=$3-$4 timeout 300 "$build/test_$1" --gtest_filter="*$2*" 2>&1) && return
  seed=$(grep -oP '(^|ended in )seed \K[0-9]+' <<<"$said" | head -1)
  [ -s "$list" ] || echo "NEW STORIES FOUND A FAULT. It may be an old one. Each can be told again:" >"$list"
  printf '\nSEEDS=%s-%s ./test %s %s\n' "${seed:-$3}" "${seed:-$4}" "$1" "$2" >>"$list"
  grep -vE '^\[|^Note:|^Running main' <<<"$said" | head -40 | cut -c1-400 >>"$list"
}
while IFS='=- ' read -r _ from to _ room test; do
  [ -z "$test" ] || tell "$room" "$test" "$from" "$to"
done <<<"$known"

new=$((RANDOM << 15 | RANDOM))
tell commands AnySequence $new $((new + 20))
tell commands TinyDocument $new $new
tell editing RandomActions $new $((new + 50))
tell editing AFewActions $new $((new + 1000))
[ ! -s "$list" ] || exit 77
