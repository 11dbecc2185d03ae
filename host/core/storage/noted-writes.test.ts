/*
 * Plays through killed writes and the starts that follow them. A write is left pending for good,
 * stopped with its thread, or imitated by a hand-made note and leftover; a further keepWriteNotes
 * call then acts as the next start, and folder listings show what went and what stayed. The notes
 * folder is state of the module, so it must be set before a noted write begins.
 */
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { basename, join } from "node:path";
import { expect, test, vi } from "vitest";
import { createTestFolder, folderWith } from "../../test-folder.fixture.ts";
import { TimeLimitedWorker } from "../workers/time-limited-worker.ts";
import { temporaryName, writeFileBeside } from "./atomic-file.ts";
import { keepWriteNotes, noted, notedSync, removeAbandonedWrites } from "./noted-writes.ts";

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
  // The last 40 characters are a random id of 36 and ".tmp", which is all that a note's name takes
  // from the temporary name.
  const noteOfCopy = join(notes, basename(copy).slice(-40));
  await vi.waitFor(() => expect(readFileSync(noteOfCopy, "utf8")).toBe(copy));
  notedSync(temporaryName(join(project, "sync")), () => expect(readdirSync(notes)).toHaveLength(3));
  // The path doesn't end in the note's name "damaged", so only the note may go and prices.mjs must
  // survive.
  writeFileSync(join(notes, "damaged"), join(project, "prices.mjs"));
  keepWriteNotes(notes);
  expect(readdirSync(project)).toEqual(["prices.mjs"]);
  expect(readdirSync(notes)).toEqual([]);
});

const endings = Array.from({ length: 5 }, (_, digit) => `${digit}1111111-2222-4333-8444-555555555555.tmp`);

test("a leftover that can't be removed keeps nobody from starting, and goes at a later start", () => {
  const notes = folderWith({});
  const project = folderWith({ "drafts/essay.md": "mine" });
  const [taken, far, near] = endings as [string, string, string];
  // Removal in a state folder isn't recursive, so the folder named like a leftover stays, while
  // the file beside it still goes.
  const state = folderWith({ [`state.json.${taken}/inner`]: "", [`state.json.${near}`]: "" });
  removeAbandonedWrites(state);
  expect(readdirSync(state)).toEqual([`state.json.${taken}`]);

  // Reading a folder as a note fails, so it outlasts both starts.
  mkdirSync(join(notes, taken));
  const disk = join(project, "disk");
  // A link to itself makes a lookup below it fail with something other than a missing entry, so
  // the note is kept for a later try.
  symlinkSync(disk, disk);
  writeFileSync(join(notes, far), join(disk, `essay.md.${far}`));
  writeFileSync(join(notes, near), join(project, `essay.md.${near}`));
  writeFileSync(join(project, `essay.md.${near}`), "half");
  keepWriteNotes(notes);
  expect(readdirSync(project).sort()).toEqual(["disk", "drafts"]);
  expect(readdirSync(notes)).toEqual([taken, far]);

  rmSync(disk);
  mkdirSync(disk);
  writeFileSync(join(disk, `essay.md.${far}`), "half");
  keepWriteNotes(notes);
  expect(readdirSync(disk)).toEqual([]);
  expect(readdirSync(notes)).toEqual([taken]);
});

test("a leftover that the user has worked on since is theirs", () => {
  const notes = folderWith({});
  const project = folderWith({});
  const [file, folder, untouched] = endings.map((ending) => {
    const path = join(project, `essay.${ending}`);
    writeFileSync(join(notes, ending), path);
    // With two seconds of tolerance, whatever changed less than 58 seconds ago counts as the
    // user's; the leftover dated 61 seconds back doesn't.
    const killed = new Date(Date.now() - 60_000);
    utimesSync(join(notes, ending), killed, killed);
    return path;
  }) as [string, string, string];
  writeFileSync(file, "written on");
  mkdirSync(join(folder, "inner"), { recursive: true });
  writeFileSync(join(folder, "inner", "mine.md"), "mine");
  writeFileSync(untouched, "half");
  const before = new Date(Date.now() - 61_000);
  utimesSync(untouched, before, before);
  keepWriteNotes(notes);
  expect([file, folder, untouched].map((path) => existsSync(path))).toEqual([true, true, false]);
  expect(readdirSync(notes)).toEqual([]);
});

test("a note stays as young as a long write", async () => {
  const notes = folderWith({});
  keepWriteNotes(notes);
  const temporary = temporaryName(join(folderWith({}), "film.mp4"));
  const note = join(notes, basename(temporary).slice(-40));
  await noted(temporary, async () => {
    const begun = new Date(Date.now() - 60_000);
    // The first renewal comes half a second after the write begins, so only a renewal can lift
    // this old date.
    utimesSync(note, begun, begun);
    await expect.poll(() => statSync(note).mtimeMs, { timeout: 10_000 }).toBeGreaterThan(Date.now() - 30_000);
  });
});

test("the next start also clears what a thread was writing", async () => {
  const notes = folderWith({});
  const project = folderWith({});
  keepWriteNotes(notes);
  // A thread takes its copy of the notes folder as it starts, so it must be started after
  // keepWriteNotes.
  const thread = new TimeLimitedWorker<string, void>({
    script: new URL("./killed-write.fixture.ts", import.meta.url),
    timeLimitMs: 60_000,
    memoryLimitMb: 64,
    messages: { timedOut: "", outOfMemory: "" },
  });
  // The expectation is attached before the stop, so that the rejection doesn't go unhandled.
  const killed = expect(thread.run(join(project, "film.mp4"))).rejects.toThrow("stopped");
  await expect.poll(() => readdirSync(project)).toHaveLength(1);
  thread.stop();
  await killed;
  keepWriteNotes(notes);
  expect([...readdirSync(project), ...readdirSync(notes)]).toEqual([]);
});
