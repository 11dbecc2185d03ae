/*
 * Checks the state writer against real files in a temporary folder that each test gets anew.
 * Background and immediate writes run against the same writer, since both share its revision
 * numbers and its `keepsReplaced` flag. Most tests then look at the stored document, at the one
 * kept as `.previous`, and at the folder's listing, which would show a temporary file left over.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { removeAbandonedWrites } from "./noted-writes.ts";
import { WorkbenchStateWriter } from "./workbench-state-writer.ts";

let folder: string;
let path: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "workbench-state-"));
  path = join(folder, "state.json");
});
afterEach(() => rmSync(folder, { recursive: true }));

const text = (document: object) => [Buffer.from(JSON.stringify(document))];
const stored = () => JSON.parse(readFileSync(path, "utf8"));

test("the newest document wins, however the writes overlap", async () => {
  const writer = new WorkbenchStateWriter(path);
  // This write takes revision 1 and the short one revision 2. Should the short one be in place
  // first, the long one finds its 1 below the committed 2 and leaves the file alone.
  const slow = writer.writeAsync(text({ sessions: Array.from({ length: 20_000 }, () => ({ title: "first" })) }));
  const second = writer.writeAsync(text({ sessions: ["second"] }));
  await Promise.all([slow, second]);
  expect(stored()).toEqual({ sessions: ["second"] });

  const outdated = writer.writeAsync(text({ sessions: ["third"] }));
  // The write begun above has taken revision 3 but is still waiting when this one takes 4 and
  // commits it before returning. It then gives way, so the document replaced last is "second", not
  // "third".
  writer.write(text({ sessions: ["fourth"] }));
  await outdated;
  expect(stored()).toEqual({ sessions: ["fourth"] });
  // The one before stays, and nothing else.
  expect(readdirSync(folder)).toEqual(["state.json", "state.json.previous"]);
  expect(readFileSync(writer.previousFile, "utf8")).toBe('{"sessions":["second"]}');
});

test("a document that is written counts as saved, also when the one before it can't be kept", async () => {
  const writer = new WorkbenchStateWriter(path);
  writer.write(text({ sessions: ["first"] }));
  // Something else has the name.
  mkdirSync(join(writer.previousFile, "taken"), { recursive: true });
  // A file can't be renamed onto a folder that has something in it, so keeping "first" fails after
  // the new document is already in place. That failure must not surface as a failed save.
  writer.write(text({ sessions: ["second"] }));
  expect(stored()).toEqual({ sessions: ["second"] });
  await writer.writeAsync(text({ sessions: ["third"] }));
  expect(stored()).toEqual({ sessions: ["third"] });
});

test("a full disk is given the room of the document before, once the newest one is whole", async () => {
  const writer = new WorkbenchStateWriter(path);
  const full = Object.assign(new Error("ENOSPC: no space left on device, write"), { code: "ENOSPC" });
  /** A disk that takes a text only while there is no document before. */
  const onFullDisk = (document: object) => {
    const [piece] = text(document) as [Buffer];
    const pieces = [piece];
    // An own `slice` hides the array's, so the refusal comes from within the writing, where a real
    // disk would raise it. It works only as long as the writing code takes its pieces through
    // `slice`.
    Object.defineProperty(pieces, "slice", {
      value: () => {
        if (existsSync(writer.previousFile)) throw full;
        return [piece];
      },
    });
    return pieces;
  };
  const previous = () => readFileSync(writer.previousFile, "utf8");
  for (const session of ["first", "second"]) writer.write(text({ sessions: [session] }));
  // While the replaced document must not be kept, the writer doesn't give up the one before
  // either, so the error comes through. The flag returns to true only after a committed write, so
  // it still holds for the second failure.
  writer.keepsReplaced = false;
  expect(() => writer.write(onFullDisk({}))).toThrow(full);
  await expect(writer.writeAsync(onFullDisk({}))).rejects.toThrow(full);
  expect(previous()).toBe('{"sessions":["first"]}');

  writer.keepsReplaced = true;
  // The first attempt throws because "first" is still there as the previous document. The writer
  // deletes it and tries again, and "second", linked under a temporary name beforehand, becomes
  // the previous one.
  writer.write(onFullDisk({ sessions: ["third"] }));
  expect([stored(), JSON.parse(previous())]).toEqual([{ sessions: ["third"] }, { sessions: ["second"] }]);
  await writer.writeAsync(onFullDisk({ sessions: ["fourth"] }));
  expect([stored(), JSON.parse(previous())]).toEqual([{ sessions: ["fourth"] }, { sessions: ["third"] }]);
  expect(readdirSync(folder)).toHaveLength(2);
});

test("a text in more pieces than one system call takes is written whole", async () => {
  const numbers = Array.from({ length: 3000 }, (_, number) => number);
  // One buffer for each character: 10,890 digits, 2,999 commas and 2 brackets make 13,891 pieces.
  const pieces = [...JSON.stringify(numbers)].map((character) => Buffer.from(character));
  const writer = new WorkbenchStateWriter(path);
  writer.write(pieces);
  expect(stored()).toEqual(numbers);
  await writer.writeAsync(pieces);
  expect(stored()).toEqual(numbers);
});

test("a write that can't take its place leaves nothing behind, and the next one goes where the state then lies", async () => {
  let target = path;
  const writer = new WorkbenchStateWriter(() => target);
  // A folder in the file's place makes the last rename fail, after the temporary file has been
  // written.
  mkdirSync(path);
  expect(() => writer.write(text({}))).toThrow();
  await expect(writer.writeAsync(text({}))).rejects.toThrow();
  // Both failed writes have raised `revision` to 2, but only a document that reached the file
  // counts as committed.
  expect(writer.committedRevision).toBe(0);
  // The writer asks for its target anew at each write, so the change takes effect at once. The
  // folder "moved" doesn't exist yet and is made by the write.
  target = join(folder, "moved", "state.json");
  await writer.writeAsync(text({}));
  expect(readdirSync(folder)).toEqual(["moved", "state.json"]);
});

test("a start removes what a killed process was writing, and nothing else", () => {
  const names = ["state.json", "state.json.corrupt-1", "notes.tmp"];
  // The extra name has a UUID before its ending. "notes.tmp" shows that the ending alone doesn't
  // mark a file as abandoned.
  for (const name of [...names, "state.json.0b54c46e-23d1-4bb8-9ca4-76ba5ad6d5a6.tmp"]) {
    writeFileSync(join(folder, name), "");
  }
  removeAbandonedWrites(folder);
  expect(readdirSync(folder).sort()).toEqual(names.sort());
});
