// @module-tag posix
import {
  chmodSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { describe, expect, test } from "vitest";
import type { FilesystemActionPlan } from "../../agent/side-effects/filesystem-action-plan.ts";
import { filesystemPlansMatchCurrentOutputs } from "../../agent/side-effects/written-files.ts";
import { folderWith } from "../../test-folder.fixture.ts";
import { executeFilesystemActions } from "./execute-batch.ts";
import { executeFilesystemAction, type FileActionOptions } from "./execute-plan.ts";
import { fileOperations } from "./transfer.ts";

/**
 * Each test gets a folder of its own with "one two" in `a.txt`, "b" in `tree/deep/b.txt`, and a
 * relative link beside `deep` that leads to the latter.
 */
function workspace() {
  const folder = folderWith({ "a.txt": "one two", "tree/deep/b.txt": "b" });
  symlinkSync("deep/b.txt", join(folder, "tree/link"));
  const at = (path: string) => join(folder, path);
  return {
    at,
    read: (path: string) => readFileSync(at(path), "utf8"),
    names: () => readdirSync(folder).sort(),
    // Only builds the plan, so that a test can run it alone or in a batch; `transfer` below runs
    // its plan at once.
    write: (path: string, content: string, encoding: "utf8" | "base64" = "utf8"): FilesystemActionPlan => {
      return { kind: "write_file", destinationPath: at(path), content, encoding, createParentDirectories: true };
    },
    transfer: (
      kind: `${"copy" | "move"}_${"file" | "directory"}`,
      from: string,
      to: string,
      more?: FileActionOptions,
    ) => executeFilesystemAction({ kind, sourcePath: at(from), destinationPath: at(to) }, more),
  };
}

describe("writing", () => {
  test("creates a file with its folders, and replaces one through its link with its mode kept", async () => {
    const { at, read, write } = workspace();
    // A newly created file gets no execute bits by default, so a replacement that lost the old
    // mode would show.
    chmodSync(at("tree/deep/b.txt"), 0o775);
    const { artifacts } = await executeFilesystemActions([write("new/c.txt", "1\n2\n"), write("tree/link", "changed")]);
    expect(artifacts).toMatchObject([
      { path: at("new/c.txt"), kind: "created", added: 2, sizeBytes: 4 },
      { path: at("tree/link"), kind: "updated" },
    ]);
    // Read at the link's target: had the write replaced the link itself, this file would still
    // hold "b".
    expect([read("tree/deep/b.txt"), statSync(at("tree/deep/b.txt")).mode & 0o777]).toEqual(["changed", 0o775]);
  });

  test.each(["place/new.txt", "place/a.txt"])("%s is written only where it was checked", async (path) => {
    const { at, read, write } = workspace();
    // Points `place` at another folder. `force` lets the first call pass, when there is no link to
    // remove yet.
    const leadTo = (folder: string) => {
      rmSync(at("place"), { force: true });
      symlinkSync(folder, at("place"));
    };
    for (const folder of ["mine", "private"]) {
      mkdirSync(at(folder));
      writeFileSync(at(`${folder}/a.txt`), folder);
    }
    leadTo("private");
    // The path is looked at while `place` leads to `private`, then the link is turned to `mine`
    // just before the replacement. Neither folder may receive the text, whether the file is new or
    // exists.
    const { status } = await executeFilesystemAction(write(path, "x"), { beforeReplace: () => leadTo("mine") });
    expect([status, readdirSync(at("private")), read("private/a.txt"), read("mine/a.txt")]).toEqual([
      "failed",
      ["a.txt"],
      "private",
      "mine",
    ]);
  });

  // The columns are a name, the bytes on disk before, the text written and the bytes expected
  // after, both in hex. A row whose bytes stay the same expects the write to be refused.
  test.each([
    ["GBK", "b1e0bac5", "名称", "c3fbb3c6"],
    ["UTF-16", "fffe6100", "b", "fffe6200"],
    ["UTF-8 with a byte order mark", "efbbbf61", "b", "efbbbf62"],
    ["the same, for a page that says UTF-8", "efbbbf61", "charset=utf-8", "efbbbf636861727365743d7574662d38"],
    ["GBK, for a page that says UTF-8", "b1e0bac5", "charset=utf-8 é", "636861727365743d7574662d3820c3a9"],
    ["GBK, which lacks a character", "b1e0bac5", "✅", "b1e0bac5"],
  ])("a text takes the encoding of the file that it replaces: %s", async (_, before, text, after) => {
    const { at, write } = workspace();
    writeFileSync(at("a.txt"), before, "hex");
    const plan = write("a.txt", text);
    const { status } = await executeFilesystemAction(plan);
    // Compared as hex, since reading it as text would hide which encoding was written.
    expect(readFileSync(at("a.txt"), "hex")).toBe(after);
    expect([status, filesystemPlansMatchCurrentOutputs([plan])]).toEqual(
      after === before ? ["failed", false] : ["succeeded", true],
    );
  });

  // The mark is expected only where a new file holds characters beyond ASCII: "Köln" gets it,
  // "Rome" doesn't, and the old file without a mark stays without one.
  test("a new CSV file is marked as UTF-8 for Excel, and an existing one stays as it was", async () => {
    const { at, read, write } = workspace();
    writeFileSync(at("old.csv"), "Käse");
    for (const [path, text] of [
      ["new.csv", "Köln"],
      ["plain.csv", "Rome"],
      ["old.csv", "Öl"],
    ] as const) {
      const plan = write(path, text);
      await executeFilesystemAction(plan);
      // The plan has to count as carried out although the bytes on disk may start with a mark that
      // its text lacks.
      expect(filesystemPlansMatchCurrentOutputs([plan])).toBe(true);
    }
    expect(["new.csv", "plain.csv", "old.csv"].map(read)).toEqual(["\ufeffKöln", "Rome", "Öl"]);
  });

  // A line break and absent padding are accepted, but a character outside the alphabet fails the
  // write and leaves the old content in place.
  test.each([
    ["aGVs\nbG8", "succeeded", "hello"],
    ["aGVs*bG8=", "failed", "one two"],
  ])("Base64 %j: %s", async (content, status, result) => {
    const { read, write } = workspace();
    expect((await executeFilesystemAction(write("a.txt", content, "base64"))).status).toBe(status);
    expect(read("a.txt")).toBe(result);
  });

  // In "one two", "two" occurs once, "o" twice and "three" not at all, so only the first edit goes
  // through. Its new text holds patterns that `String.replace` would expand: "$&" would become
  // "two" again.
  test.each([
    ["two", "one $& $1"],
    ["o", "one two"],
    ["three", "one two"],
  ])("an edit of %j inserts its text literally, and only at one certain place", async (oldText, result) => {
    const { at, read } = workspace();
    await executeFilesystemAction({ kind: "edit_file", destinationPath: at("a.txt"), oldText, newText: "$& $1" });
    expect(read("a.txt")).toBe(result);
  });
});

describe("copying and moving", () => {
  test("a folder copy keeps links as they are stored", async () => {
    const { at, read, transfer } = workspace();
    // One byte is the size of `b.txt` alone; the link adds nothing.
    expect((await transfer("copy_directory", "tree", "copy")).artifacts).toMatchObject([
      { kind: "copied", sizeBytes: 1 },
    ]);
    expect([read("copy/deep/b.txt"), readlinkSync(at("copy/link"))]).toEqual(["b", "deep/b.txt"]);
  });

  // Covers a taken destination, a folder given as a file, and a folder copied into itself. Both
  // files must hold their old text afterwards.
  test.each([
    ["copy_file", "tree/deep/b.txt", "a.txt", "Destination already exists"],
    ["move_file", "tree/deep/b.txt", "a.txt", "Destination already exists"],
    ["move_file", "tree", "other", "Expected a file"],
    ["copy_directory", "tree", "tree/deep/inner", "inside the source"],
  ] as const)("%s from %s to %s is refused", async (kind, from, to, reason) => {
    const { read, transfer } = workspace();
    expect((await transfer(kind, from, to)).error?.message).toContain(reason);
    expect([read("a.txt"), read("tree/deep/b.txt")]).toEqual(["one two", "b"]);
  });

  test("a file whose name leads elsewhere while it is copied doesn't arrive", async () => {
    const { at, names, transfer } = workspace();
    const before = names();
    // Swaps a link in under the source's name for just the time of the copy, then puts the file
    // back. The source looks the same before and after, yet the staged copy holds "b" instead of
    // "one two".
    async function copyFile(source: string, staged: string) {
      renameSync(at("a.txt"), at("mine"));
      symlinkSync(at("tree/deep/b.txt"), at("a.txt"));
      await fileOperations.copyFile(source, staged);
      renameSync(at("mine"), at("a.txt"));
    }
    const { status } = await transfer("copy_file", "a.txt", "copy", { operations: { copyFile } });
    // Comparing all names also catches a staged copy left behind in the folder.
    expect([status, names()]).toEqual(["failed", before]);
  });

  // Each run lets a later check throw, so the copy is cut off at a different step. That all four
  // runs fail shows that a folder copy checks at least four times.
  test.each([1, 2, 3, 4])("authority that ends at check %i leaves nothing of a folder copy", async (failing) => {
    const { names, transfer } = workspace();
    let checks = 0;
    const beforeAccess = () => void (++checks === failing && expect.fail("authority changed"));
    expect((await transfer("copy_directory", "tree", "copy", { beforeAccess })).status).toBe("failed");
    expect(names()).toEqual(["a.txt", "tree"]);
  });

  test.each([
    ["is damaged", "deep/b.txt differs", []],
    ["finds its place taken", "Destination already exists", ["copy"]],
  ])("a copy that %s doesn't arrive", async (_, reason, others) => {
    const { at, names, transfer } = workspace();
    // Makes a proper copy first, then spoils one thing: it either takes the destination's name or
    // alters a staged file. `others` picks which, and names what may remain besides the original
    // entries.
    async function copyDirectory(source: string, staged: string) {
      await fileOperations.copyDirectory(source, staged);
      if (others.length > 0) mkdirSync(at("copy"));
      else writeFileSync(join(staged, "deep/b.txt"), "x");
    }
    const { error } = await transfer("copy_directory", "tree", "copy", { operations: { copyDirectory } });
    expect(error?.message).toContain(reason);
    expect(names()).toEqual(["a.txt", ...others, "tree"]);
  });

  // The second check creates the destination after the first look found it free. A plain POSIX
  // rename would silently replace it, so the move has to notice.
  test("a move doesn't replace a file that has appeared since its first look", async () => {
    const { at, read, transfer } = workspace();
    let checks = 0;
    const beforeAccess = () => void (++checks === 2 && writeFileSync(at("b.txt"), "new"));
    expect((await transfer("move_file", "a.txt", "b.txt", { beforeAccess })).status).toBe("failed");
    expect([read("a.txt"), read("b.txt")]).toEqual(["one two", "new"]);
  });

  describe("a move to another volume", () => {
    const onAnotherVolume = (source: string) => ({
      async rename(from: string, to: string) {
        // Only a rename of the source itself fails, as it would between volumes. Other renames,
        // such as putting a staged copy in its place, still work.
        if (from === source) throw Object.assign(new Error("cross-device link"), { code: "EXDEV" });
        await fileOperations.rename(from, to);
      },
    });

    test("copies, verifies and then deletes, and keeps the times of the files", async () => {
      const { at, read, names, transfer } = workspace();
      // One second after the epoch, which `mtimeMs` gives back as 1000; a copy that took the
      // current time would differ.
      for (const path of ["a.txt", "tree/deep/b.txt"]) utimesSync(at(path), 1, 1);
      await transfer("move_directory", "tree", "moved", { operations: onAnotherVolume(at("tree")) });
      await transfer("move_file", "a.txt", "b.txt", { operations: onAnotherVolume(at("a.txt")) });
      expect([names(), read("moved/link")]).toEqual([["b.txt", "moved"], "b"]);
      expect(["b.txt", "moved/deep/b.txt"].map((path) => statSync(at(path)).mtimeMs)).toEqual([1000, 1000]);
    });

    // The source changes once its copy is complete, so deleting it would lose "newer". The move
    // must fail, keep the source and leave no `moved` behind.
    test("deletes nothing that was changed while it was copied", async () => {
      const { at, read, names, transfer } = workspace();
      async function copyDirectory(source: string, staged: string) {
        await fileOperations.copyDirectory(source, staged);
        writeFileSync(at("tree/deep/b.txt"), "newer");
      }
      const operations = { ...onAnotherVolume(at("tree")), copyDirectory };
      expect((await transfer("move_directory", "tree", "moved", { operations })).status).toBe("failed");
      expect([names(), read("tree/deep/b.txt")]).toEqual([["a.txt", "tree"], "newer"]);
    });
  });

  // The stored text "deep/b.txt" resolves only from inside `tree`. Moved unchanged to the top
  // folder, the link would lead nowhere.
  test("a moved link still leads to its text", async () => {
    const { read, names, transfer } = workspace();
    expect((await transfer("move_file", "tree/link", "moved.txt")).status).toBe("succeeded");
    expect([names(), read("moved.txt"), read("tree/deep/b.txt")]).toEqual([["a.txt", "moved.txt", "tree"], "b", "b"]);
  });
});

describe("a batch", () => {
  test("that stops at a failure counts what it skipped", async () => {
    const { write, names } = workspace();
    // The second plan fails because `tree` is a folder. With one success, one failure and one plan
    // never started, the share is 1/3 and no file named "3" appears.
    const plans = [write("1", ""), write("tree", ""), write("3", "")];
    expect(await executeFilesystemActions(plans, { stopOnFailure: true })).toMatchObject({
      status: "failed",
      summary: "1/3 filesystem actions succeeded.",
      resultSummary: { status: "partial" },
      metadata: { failedActions: 1, skippedActions: 1 },
    });
    expect(names()).toEqual(["1", "a.txt", "tree"]);
  });

  // The write itself succeeded, hence 1/1 and the artifact, but the failed check still decides the
  // status.
  test("fails with its final check and still reports what it wrote", async () => {
    const { write } = workspace();
    expect(await executeFilesystemActions([write("1", "")], { afterBatch: () => expect.fail("gone") })).toMatchObject({
      status: "failed",
      summary: "Filesystem batch validation failed after 1/1 actions succeeded: gone",
      artifacts: [{ kind: "created" }],
    });
  });
});
