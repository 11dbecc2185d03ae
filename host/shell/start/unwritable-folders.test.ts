/*
 * Checks which folders the warning lists, with a real folder tree but an injected `canWrite`, so
 * no permissions have to be changed on disk.
 */
import { join } from "node:path";
import { expect, test } from "vitest";
import { folderWith } from "../../test-folder.fixture.ts";
import { createTestHost } from "../../test-host.fixture.ts";
import { tellOfUnwritableFolders } from "./unwritable-folders.ts";

// In the first row `state` is itself closed, so `session-events` inside it isn't looked at; in the
// second it is open and its subfolder is reported.
test.each([
  [["state"], "state"],
  [["session-events", "meetings"], "meetings\nstate/session-events"],
  [[], undefined],
])("of the folders that can't be written, %j, the user hears at the start", { tags: "posix" }, async (closed, told) => {
  const data = folderWith({ "meetings/a/sound": "", "state/session-events/log": "" });
  const host = createTestHost(join(data, "state"));
  const asked: (string | undefined)[] = [];
  const dialogs = {
    async ask({ detail }: { detail?: string }) {
      asked.push(detail?.replaceAll(`${data}/`, ""));
      return 0;
    },
  };
  // A path counts as closed when one of its segments starts with a listed name.
  const canWrite = (path: string) => !closed.some((name) => path.includes(`/${name}`));
  await tellOfUnwritableFolders({ dialogs: dialogs as never }, host, data, canWrite);
  expect(asked).toEqual(told === undefined ? [] : [told]);
});
