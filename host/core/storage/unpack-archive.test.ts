/*
 * Packs small archives, unpacks them under a limit of 8 bytes, and checks either the written files
 * or the refusal.
 */
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { type ArchiveEntries, packArchive } from "../../../dev/releases/components.ts";
import { folderWith } from "../../test-folder.fixture.ts";
import { unpackTarGz } from "./unpack-archive.ts";

/**
 * Unpacking has already begun when this returns; `done` settles with its outcome.
 */
function unpack(entries: ArchiveEntries) {
  const folder = folderWith({ "tool.tgz": packArchive(entries) });
  const destination = join(folder, "tool");
  return { destination, done: unpackTarGz(join(folder, "tool.tgz"), destination, { name: "Tool", maxBytes: 8 }) };
}

// The two files hold 4 bytes each, which just fills the limit.
test("an archive without a top folder is unpacked", { tags: "posix" }, async () => {
  const { destination, done } = unpack({
    "./bin/a": "1234",
    b: "5678",
    c: { type: "SymbolicLink", linkpath: "bin/a" },
  });
  await done;
  expect(readFileSync(join(destination, "c"), "utf8")).toBe("1234");
});

// Listing refuses these before the destination is made. From folder "a", "../../x" joins to
// "../x", which leaves the archive, and 5 + 4 bytes exceed 8.
test.for<[ArchiveEntries, string]>([
  [{ "./../x": "x" }, "unsafe path"],
  [{ "a/x": { type: "SymbolicLink", linkpath: "../../x" } }, "escapes its folder"],
  [{ a: "12345", b: "6789" }, "too large"],
])("an archive with %j writes nothing", async ([entries, refusal]) => {
  const { destination, done } = unpack(entries);
  await expect(done).rejects.toThrow(refusal);
  expect(existsSync(destination)).toBe(false);
});
