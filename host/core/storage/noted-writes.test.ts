import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { basename, join } from "node:path";
import { expect, test, vi } from "vitest";
import { createTestFolder, folderWith } from "../../test-host.fixture.ts";
import { temporaryName, writeFileBeside } from "./atomic-file.ts";
import { keepWriteNotes, noted, notedSync } from "./noted-writes.ts";

test("the next start clears a user's folder of a killed write, and of nothing else", async () => {
  const notes = join(createTestFolder(), "notes");
  const project = folderWith({ "prices.mjs": "old" });
  keepWriteNotes(notes);
  const written = Promise.withResolvers<void>();
  const killed = new Promise<void>(() => {});
  const settle = () => {
    written.resolve();
    return killed;
  };
  void writeFileBeside(join(project, "prices.mjs"), "new", settle);
  await written.promise;
  expect(readdirSync(project)).toHaveLength(2);
  // A folder too, and one under a name that leaves no room for another ending.
  const copy = temporaryName(join(project, "长".repeat(84)));
  void noted(copy, async () => killed);
  mkdirSync(join(copy, "inner"), { recursive: true });
  const noteOfCopy = join(notes, basename(copy).slice(-40));
  await vi.waitFor(() => expect(readFileSync(noteOfCopy, "utf8")).toBe(copy));
  notedSync(temporaryName(join(project, "sync")), () => expect(readdirSync(notes)).toHaveLength(3));
  writeFileSync(join(notes, "damaged"), join(project, "prices.mjs"));
  keepWriteNotes(notes);
  expect(readdirSync(project)).toEqual(["prices.mjs"]);
  expect(readdirSync(notes)).toEqual([]);
});
