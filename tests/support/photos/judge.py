"""Decides whether photos still have what people have said about them.

The test knows which picture each file shows. The program can only compare what a careful person could read in a list:
path, size, date and what the camera wrote. That makes these rules:
  - A file of the same size and date is unchanged, if its path is the same. An update doesn't open such files.
  - A file of the same size, date and camera data is the same file, wherever it is now.
  - A file with the same camera data is the same photo, edited. Among several photos of the same second, people would
    go by the name. A backup such as "1.jpg_original" has a name that doesn't let anybody see them.
  - A picture without camera data that looks the same is the same one, too.
  - A file without camera data that has changed under its old name is an edited one, if it is no other file. So may be
    a photo with another date but the same exposure, because people correct dates.
  - A photo with another date and exposure is another photo, even under an old name.
  - A copy may have what its original has. An edited photo keeps what it has, even if there is a backup of the old one.
  - If a photo was moved, a new one of the same second that gets its old path may seem to be an edited version. So may
    a copy, but the old file keeps what it has, unless it's called like a backup.
Where these rules don't lead to the right file, nobody can know it, and the program may lose or confuse what people
wrote. Everywhere else, it may not."""
import collections, itertools

from photos.disk import File
from updates.rounds import Fault


def evidence(old, new):
    """How much speaks for the new file being the old one: size and date, the camera data, the path, the name."""
    in_place = new.is_in_place_of(old)
    if (old.size, old.minute) == (new.size, new.minute) and (in_place or old.taken == new.taken):
        likeness = 3
    elif (old.scan and old.scan == new.scan) or (
            old.taken and old.taken == new.taken and not new.path.endswith("_original")):
        likeness = 2
    else:
        likeness = int(in_place and (not old.taken or not new.taken or old.taken[1] == new.taken[1]))
    return (likeness, in_place, old.name == new.name) if likeness else (0, False, False)


class Judge:
    """Compares what files have after an update with what they had before. `wanted` returns what a photo had at first:
    an update may also correct what an earlier one confused. `waiting` has the albums of deleted files by name.
    A new file of that name may be the old one, which people have put back. `noticed` has the files that were
    there each time people updated a folder."""

    def __init__(self, before, now, wanted, waiting, noticed):
        self.before, self.now, self.wanted, self.waiting, self.noticed = before, now, wanted, waiting, noticed
        self.former, self.present = collections.defaultdict(list), collections.defaultdict(list)
        for old in before:
            self.former[old.photo].append(old)
        for new in now:
            self.present[new.photo].append(new)
        for old in before:
            if old.photo not in self.present:
                waiting[old.name] |= old.marks.albums

    def is_elsewhere(self, old, new):
        """Whether the old file is more certainly another one than this, which doesn't have its old place."""
        return not new.is_in_place_of(old) \
            and any(evidence(old, other) > evidence(old, new) for other in self.present[old.photo])

    def rivals(self, new, own):
        """Other old files that this could be, as far as anybody can know."""
        def is_possible(old, found):
            return found[0] and found >= own and (found[0] == 1 or not own[0] or not self.is_elsewhere(old, new))
        return [old for old in self.before if old.photo != new.photo and is_possible(old, evidence(old, new))]

    def is_heir(self, old, new):
        """Whether this file, and no copy or backup of it, is the old one's successor."""
        def claim(file):
            likeness, same_path, same_name = evidence(old, file)
            is_backup = file.path.endswith("_original")
            was_moved = likeness == 3 and file.number == old.number and not is_backup
            return was_moved, same_path, not is_backup, likeness, same_name
        return all(claim(new) > claim(other) for other in self.present[old.photo] if other is not new)

    def is_contested(self, old, new):
        """Whether another file may be the old one, too. Albums can have only one of them. The other one has the old name,
        or else it's unchanged and was copied over an old file, so that even its creation date is old."""
        replaced = {file.number for file in self.before} - {old.number}
        return any(other is not new and evidence(old, other)[0]
                   and (other.is_in_place_of(old) or (evidence(old, other)[0] == 3 and other.number in replaced))
                   for other in self.now)

    def seems_unchanged(self, old, new):
        """Whether another photo has the old one's size and date, and its place or camera data."""
        return any(other.photo != new.photo and evidence(old, other)[0] == 3 for other in self.now)

    def may_be_filed_away(self, old, new):
        """Whether a text or scan is missing that could have been edited and moved to another folder, where only its
        name is left."""
        return not old.taken and not new.taken and old.name == new.name and old.photo not in self.present

    def is_known_copy(self, old, new):
        """Whether the program already knows this copy as a file of its own, about which people wrote nothing. An
        edited one is a copy if its original was there, too, and not just as a backup."""
        likeness, in_place, _ = evidence(old, new)
        return new.number != old.number and not in_place \
            and any(any(file.photo == new.photo and (file.number == new.number or file.path == new.path) for file in files)
                    and (likeness == 3 or any((file.photo, file.number) == (old.photo, old.number) for file in files))
                    for files in ([file for file in noticed if not file.path.endswith("_original")]
                                  for noticed in self.noticed))

    def was_exchanged(self, old, new):
        """Whether the program has already found the old file elsewhere, and a copy of it here."""
        return any(any(file.number == old.number and file.path != new.path for file in files)
                   and any(file.photo == new.photo and file.number != old.number and file.path == new.path
                           for file in files) for files in self.noticed)

    def candidates(self, new):
        """All files that this could be, also if "Update Folder" has already taken it for one of them."""
        def is_possible(old, new):
            return evidence(old, new)[0] or self.may_be_filed_away(old, new)
        noticed = [*itertools.chain(*self.noticed)]
        versions = [new, *(file for file in noticed if is_possible(file, new))]
        return [file for file in (*self.before, *noticed) if any(is_possible(file, version) for version in versions)]

    def faults(self, new):
        former = self.former[new.photo]
        old = max(former, key=lambda old: evidence(old, new), default=None)
        own = evidence(old, new) if old else (0, False, False)
        rivals = self.rivals(new, own)
        is_certain = (own[0] > 1 or old and own[0] and old.path == new.path) and (len(former) == 1 or own[1]) \
            and not rivals and self.is_heir(old, new) and not self.seems_unchanged(old, new) \
            and not self.is_known_copy(old, new) and not self.was_exchanged(old, new)
        allowed = [old] if is_certain else [*former, *self.candidates(new), File("", 0, -1, (), 0, 0)]
        for part in ("comment", "label", "name", "albums"):
            own_at_first = getattr(self.wanted(new.photo), part)
            possible = [own_at_first, *(getattr(file.marks, part) for file in allowed)]
            if old and getattr(old.marks, part) != own_at_first:
                possible.append(type(own_at_first)())
            if part == "albums" and is_certain and (len(former) > 1 or self.is_contested(old, new)):
                possible.append(frozenset())
            found = getattr(new.marks, part)
            waiting = frozenset() if old else self.waiting[new.name]
            if part == "albums" and any(one <= found <= one | waiting for one in possible):
                continue
            if found not in possible:
                shown = sorted(found) if part == "albums" else found
                whose = [file for file in self.before if found and getattr(file.marks, part) == found]
                text = (f"'{new.path}', which is photo {new.photo}" + (f" and was '{old.path}'" if old else " and new")
                        + f", has the {part} {shown!r}"
                        + (f" of '{whose[0].path}'" if whose else f" instead of {getattr(allowed[0].marks, part)!r}"))
                yield Fault(text, {file.photo for file in (new, *whose)})


def folder_faults(before, now):
    """A folder is the same if most of its files are still in it, and if nothing speaks for another one: neither as many
    files of that one, nor the old name together with some of the files."""
    for new in now:
        for old in before:
            if old.number == new.number and old.comment != new.comment \
                    and 2 * old.common(new) > max(len(old.contents), len(new.contents)) \
                    and not any(other.common(new) >= (1 if other.path == new.path else old.common(new))
                                for other in before if other is not old) \
                    and not any(other.path == old.path and old.common(other) for other in now if other is not new):
                yield Fault(f"the folder '{new.path}', which was '{old.path}', has the comment {new.comment!r} "
                            f"instead of {old.comment!r}", old.photos)
