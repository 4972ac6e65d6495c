#!/bin/sh
# catalog-and-find.sh PROGRAM FOLDER TEXT [KEY]: catalogs the folder, then prints the name and size (or
# another value) of each item whose name contains the text.
# The types of some values are named, because gdbus can't ask a program that is busy for them.
set -eu
scripting=de.kestrovel.tavrolind.Scripting
call() { gdbus call --session --timeout 600 -d de.kestrovel.tavrolind -o /de/kestrovel/tavrolind -m "$@"; }

"$1" --unattended &
gdbus wait --session --timeout 60 de.kestrovel.tavrolind
call $scripting.SimpleCatalog "$2" '@a{sv} {}'
until call org.freedesktop.DBus.Properties.Get $scripting catalogingInProgress | grep -q 'uint32 0'; do sleep 0.05; done
call $scripting.RunQuery "<VextalQuery><numParams>1</numParams><source>all</source>
  <row><kind>Name</kind><operator>contains</operator>
  <valueClass>string</valueClass><value>$3</value></row></VextalQuery>" >/dev/null
for hit in $(call $scripting.Elements '' foundItemList 'uint32 0' 'uint32 100' | grep -o 'VXFoundItem[-0-9]*'); do
  echo "$(call $scripting.GetValue "$hit" name) $(call $scripting.GetValue "$hit" "${4:-size}")"
done
call $scripting.Quit >/dev/null
wait $!
