# Source this in scripts that run tests. It creates the folder $scratch and removes it when the script ends. Helpers of
# killed programs may still write there for a moment, so removing it can take several tries.
scratch=$(mktemp -d)
trap 'for try in {1..50}; do ! rm -rf "$scratch" 2>/dev/null || break; sleep 0.2; done' EXIT
