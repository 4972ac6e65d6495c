# Sourced by scripts that run tests: makes the folder $scratch, which is removed when the script ends. A program that
# was killed may leave helpers behind that still write there for a moment, so removing it can take several tries.
scratch=$(mktemp -d)
trap 'for try in {1..50}; do ! rm -rf "$scratch" 2>/dev/null || break; sleep 0.2; done' EXIT
