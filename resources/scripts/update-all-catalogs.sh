#!/bin/sh
# Updates every catalog whose volume is there, one after the other.
#
# Any executable file in this folder appears in Tavrolind's Scripts menu. What a script can ask:
#   gdbus introspect --session --dest de.kestrovel.tavrolind --object-path /de/kestrovel/tavrolind
set -eu
interface=de.kestrovel.tavrolind.Scripting
call() {
  gdbus call --session --timeout 3600 --dest de.kestrovel.tavrolind --object-path /de/kestrovel/tavrolind --method "$@"
}

# The types of the numbers are named, because gdbus can't ask Tavrolind for them while it is busy.
for catalog in $(call $interface.Elements '' catalogList 'uint32 0' 'uint32 1000000' | grep -o 'VXCatalog-[0-9]*'); do
  call $interface.UpdateCatalog "$catalog"
  while call org.freedesktop.DBus.Properties.Get $interface catalogingInProgress | grep -q 'uint32 [1-9]'; do
    sleep 0.2
  done
done
