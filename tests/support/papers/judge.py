"""Decides whether paperwork still has what people have said about it.

The test knows which document is in each file, and every document has words of its own. Words on another one are a
fault, and so are lost ones, but for a few cases in which nobody could know better:
  - A text that was changed and is in another place now can only be recognized by its name. So if it's the only one
    that its catalog misses under this name, and there is only one new one, it must keep its words. Otherwise, the
    program asks.
  - Pages of a form look much alike. So if a scan was changed and renamed, but no other one in its folder was changed,
    or half of them are new there, the program asks, too. The same goes if the folder was renamed and the disk has no
    numbers.
  - A new document may seem to be the old one that was in its place or, if it's a text, had its name elsewhere, if that
    one is gone or can't be recognized.
  - If a document was saved under another name, and the old one is gone or was put aside first, the new one may have
    the words. The same goes for the second of two equal downloads.
  - If a document was restored from a backup and then moved, while a new one took its name, that may be an edited one of
    which somebody had made a copy.
  - If a document was gone or comes from the other catalog, it's known only if it hasn't changed since and isn't a copy
    from a backup. If the disk has no file numbers, only its old path could tell which one it is. The same goes if it was
    gone before the first update after people had said something about it, because only that stores its number.
  - If another document seemed to be the one that was gone, that keeps the words when the old one comes back.
  - If a document has moved to the other catalog, and a new one has its old place, it may also have been copied there and
    then edited here. Without creation dates, only songs and films look different enough to tell, if they have kept
    their names.
  - The caption of a film is in its sidecar, which only follows the unchanged film, and only if its old folder is known
    and the film was there at the last update. As long as it stays behind, it belongs to any film that has the old
    name, as in other programs.
A folder is known by its number on the disk or else by its files, if most of them are still there and unchanged."""
import os

from papers.desk import ALIKE, SCANS, TEXTS, Words
from updates.rounds import Fault


class Judge:
    """Compares the papers after an update with those before. `words` has what each document had whenever it was last
    there, and `last` how it was then. Only ext4 has lasting numbers for folders, and files are harder to recognize on
    NTFS."""

    def __init__(self, before, now, words, last, origins, file_system):
        self.before, self.now, self.words, self.last, self.origins = before, now, words, last, origins
        self.have_numbers, self.have_folder_numbers = file_system != "ntfs", file_system == "ext4"
        self.places = {paper.place for paper in now.values()}

    def has_strayed(self, old):
        """Whether it's gone, or only its name could tell where it is."""
        new = self.now.get(old.document)
        return new is None or (new.place != old.place and (
            (new.is_changed and new.suffix not in ALIKE) or (new.is_copy and old.place in self.places)))

    def is_new(self, paper):
        old = self.before.get(paper.document)
        return old is None or self.has_strayed(old)

    def may_be_copied(self, old):
        """Whether it has moved to the other catalog, but nothing tells that from a copy."""
        new = self.now.get(old.document)
        return not self.have_numbers and new is not None and new.catalog != old.catalog \
            and (new.name != old.name or old.suffix not in (".mp3", ".m4a", ".mp4"))

    def may_be(self, old, new):
        """Whether the new document could be the old one, although it's another one."""
        if old.suffix != new.suffix or old.suffix == ".mp3" or not self.is_new(new) \
                or not (self.has_strayed(old) or self.may_be_copied(old)):
            return False
        return new.place == old.place or (new.name == old.name and (
            new.suffix in TEXTS or (not self.have_folder_numbers and self.have_moved(old.folder, new.folder))))

    def is_made_from(self, old, new):
        origin = self.origins.get(new.document)
        while origin and origin != old.document:
            origin = self.origins.get(origin)
        left = self.now.get(old.document)
        return bool(origin) and (left is None or left.place != old.place)

    def has_come(self, new):
        """Whether it's new to its catalog."""
        old = self.before.get(new.document)
        return old is None or old.catalog != new.catalog

    def may_lose(self, new):
        """Whether nothing tells which document it is, or it isn't the only one that it could be."""
        old = self.before.get(new.document)
        if self.has_come(new):
            last = self.last.get(new.document)
            is_copy = self.have_numbers and new.is_copy
            has_number = self.have_numbers and (old or (last and last.words != Words()))
            has_successor = old is None and any(self.words.get(document) == self.words.get(new.document)
                                                for document in self.before)
            return new.is_changed or is_copy or has_successor \
                or (not has_number and (last is None or last.path != new.path))
        if self.is_lonely_scan(old, new):
            return True
        if not self.has_strayed(old):
            return False
        missing = [paper for paper in self.before.values() if paper.name == new.name and paper.catalog == new.catalog
                   and (self.has_strayed(paper) or self.has_come(self.now[paper.document]))]
        found = [paper for paper in self.now.values() if paper.name == new.name and paper.catalog == new.catalog
                 and (self.is_new(paper) or self.has_come(paper))]
        return new.name != old.name or new.suffix not in TEXTS or len(missing) > 1 or len(found) > 1

    def is_lonely_scan(self, old, new):
        def is_edited_here(paper):
            before = self.before.get(paper.document)
            return paper.is_changed and paper.suffix == new.suffix and paper.folder == new.folder \
                and before is not None and before.folder == old.folder \
                and (self.have_numbers or os.path.dirname(old.path) == os.path.dirname(new.path))

        def is_new_here(paper):
            before = self.before.get(paper.document)
            return paper.suffix == new.suffix and paper.folder == new.folder \
                and (before is None or before.folder != old.folder)
        edited, added = (sum(map(test, self.now.values())) for test in (is_edited_here, is_new_here))
        return new.suffix in SCANS and new.is_changed and new.name != old.name and (edited < 2 or edited <= added)

    def leaves_sidecar(self, old):
        new = self.now.get(old.document)
        return new is None or (new.place != old.place and (new.is_changed or old.document not in self.before))

    def may_have_caption(self, new, caption):
        """Whether that is right although it isn't the film's own one."""
        last = self.last.get(new.document)
        if not caption:
            return last is not None and (self.leaves_sidecar(last) or self.is_in_unknown_folder(last, new))
        return any(self.words[old.document].caption == caption and old.place == new.place
                   and (self.leaves_sidecar(old) or self.is_in_unknown_folder(old, new))
                   for old in self.last.values() if old.document in self.words)

    def is_in_unknown_folder(self, old, new):
        return os.path.dirname(old.path) != os.path.dirname(new.path) and not self.is_known(old.folder)

    def is_known(self, folder):
        old = {paper.document for paper in self.before.values() if paper.folder == folder}
        new = {paper.document for paper in self.now.values() if paper.folder == folder}
        unchanged = {document for document in old & new if not self.now[document].is_changed}
        return self.have_folder_numbers or 2 * len(unchanged) > max(len(old), len(new))

    def faults(self, new):
        own = self.words.get(new.document, Words())
        old = self.before.get(new.document)
        others = [] if old and not self.has_strayed(old) else [
            paper for paper in (self.last | self.before).values() if paper.document != new.document
            and (self.is_made_from(paper, new) or (paper.document in self.before and self.may_be(paper, new)))]
        for part in ("comment", "label", "albums", "caption"):
            found, wanted = getattr(new.words, part), getattr(own, part)
            possible = [wanted, *(getattr(self.words.get(paper.document, Words()), part) for paper in others)]
            if found in possible or (not found and self.may_lose(new)) \
                    or (part == "caption" and self.may_have_caption(new, found)):
                continue
            whose = [document for document, said in self.words.items() if found and getattr(said, part) == found]
            was = f"was '{old.path}'" if old else "came back" if new.document in self.words else "is new"
            shown = sorted(found) if part == "albums" else found
            yield Fault(f"'{new.path}', which is document {new.document} and {was}, has "
                        + (f"the {part} {shown!r} of document {whose[0]}" if whose else
                           f"the {part} {shown!r} instead of {wanted!r}"), {new.document, *whose})

    def have_moved(self, old, new):
        """Whether most documents of the old folder that are still there are in the new one now."""
        papers = [self.now[document] for document, paper in self.before.items()
                  if paper.folder == old and document in self.now]
        return 2 * sum(paper.folder == new for paper in papers) > len(papers)

    def folder_faults(self, words, found):
        """On other disks than ext4, a new folder with all old files may be a copy, so several folders can have one
        comment. And a new folder with the files of one that is gone counts as renamed. `words` has the comment of each
        folder by its number here, and `found` those that the program shows now."""
        there = {folder for folder, _ in found.values()}
        for path, (folder, comment) in found.items():
            wanted = words.get(folder, "")
            owners = [other for other, own in words.items() if comment and own == comment]
            if folder not in words and any(other not in there and self.have_moved(other, folder) for other in owners):
                continue
            if comment != wanted and (self.is_known(folder) or (owners and all(map(self.is_known, owners)))):
                inside = {paper.document for paper in [*self.before.values(), *self.now.values()]
                          if paper.folder in (folder, *owners)}
                yield Fault(f"the folder '{path}' has the comment {comment!r} instead of {wanted!r}", inside)
