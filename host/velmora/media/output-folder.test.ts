/*
 * Demands Number.MAX_SAFE_INTEGER bytes, about nine million gigabytes, so that the free space
 * falls short and prepareOutputFolder rejects with ENOSPC.
 */
import { join } from "node:path";
import { expect, test } from "vitest";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { prepareOutputFolder } from "./output-folder.ts";

test("a disk without room for the result is refused", async () => {
  const workspace = createTestFolder();
  const prepared = prepareOutputFolder(join(workspace, "out"), workspace, Number.MAX_SAFE_INTEGER);
  await expect(prepared).rejects.toMatchObject({ code: "ENOSPC" });
});
