import { readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { createTestFolder, folderWith } from "../../test-host.fixture.ts";
import { writeFileBeside } from "./atomic-file.ts";
import { keepWriteNotes } from "./noted-writes.ts";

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
  void writeFileBeside(join(project, "prices.mjs"), "new", settle, { isUsers: true });
  await written.promise;
  expect(readdirSync(project)).toHaveLength(2);
  writeFileSync(join(notes, "damaged"), join(project, "prices.mjs"));
  keepWriteNotes(notes);
  expect(readdirSync(project)).toEqual(["prices.mjs"]);
  expect(readdirSync(notes)).toEqual([]);
});
