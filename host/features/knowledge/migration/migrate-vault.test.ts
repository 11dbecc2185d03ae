/*
 * Runs the migration on real folders and checks its result, its journal and the files it leaves.
 * Within a test the runs build on each other: each meets the target and the journal that the one
 * before it left, so the order of the steps matters.
 */
import { readdirSync, readFileSync, rmSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { createTestFolder } from "../../../test-folder.fixture.ts";
import { writeFiles } from "../vault.fixture.ts";
import { executeKnowledgeBaseVaultMigration as migrate } from "./migrate-vault.ts";

/**
 * "new" is only a path here. If the folder existed without a journal beside it, the run would be
 * skipped as "target-exists".
 */
function folders() {
  const root = writeFiles(createTestFolder(), { "old/.git/HEAD": "ref", "old/a.md": "a", "old/b.md": "b" });
  return { root, source: join(root, "old"), target: join(root, "new") };
}

test("a run that broke off in the middle of a copy resumes, and a file that differs is never overwritten", () => {
  const { source, target } = folders();
  expect(migrate(source, target).status).toBe("completed");
  // The journal still lists b.md as copied, yet the file is gone and half a copy lies beside it.
  // The run goes by what is on disk, so it copies b.md again.
  rmSync(join(target, "b.md"));
  writeFiles(target, { "b.md.migrating": "half" });
  expect(migrate(source, target).status).toBe("completed");
  expect(readdirSync(target, { recursive: true }).sort()).toEqual([".git", join(".git", "HEAD"), "a.md", "b.md"]);

  // The journal holds the size and hash of "a", one byte, which the six bytes of "edited" can't
  // match.
  writeFiles(target, { "a.md": "edited" });
  expect(migrate(source, target)).toMatchObject({ status: "failed", reason: "target file differs: a.md" });
  expect(readFileSync(join(target, "a.md"), "utf8")).toBe("edited");
});

test("a link in the source fails the run, and the next one lists the source afresh", { tags: "posix" }, () => {
  const { root, source, target } = folders();
  symlinkSync(root, join(source, "link"));
  const { reason, journalPath } = migrate(source, target);
  expect(reason).toBe("unsupported source entry: link");
  expect(JSON.parse(readFileSync(journalPath, "utf8"))).toMatchObject({
    status: "failed",
    manifestComplete: false,
    failed: [{ path: "link" }],
  });
  rmSync(join(source, "link"));
  expect(migrate(source, target).status).toBe("completed");
  // The target and its journal exist by now, so another source gets as far as the comparison with
  // the journal.
  expect(migrate(createTestFolder(), target).reason).toBe("journal does not match the requested migration");
});

test("unfit paths are skipped or refused", { tags: "posix" }, () => {
  const { root, source, target } = folders();
  symlinkSync(root, join(root, "link"));
  expect(migrate(source, source).reason).toBe("same-path");
  expect(migrate(target, source).reason).toBe("source-missing");
  expect(migrate(createTestFolder(), source).reason).toBe("target-exists");
  // Looked up directly, "link/old" is an ordinary folder, since the system follows the link in the
  // middle. The walk over the parents finds it.
  expect(migrate(join(root, "link", "old"), target).reason).toContain("refusing symlink or junction path");
  // Thrown and not returned, because the paths are validated before the `try`.
  expect(() => migrate(source, join(source, "inner"))).toThrow("must not contain each other");
  expect(() => migrate(source, target, { journalPath: join(root, "..", "j") })).toThrow(
    "journal path must be contained",
  );
});
