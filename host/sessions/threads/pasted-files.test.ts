/*
 * Follows two pasted files from the temporary folder through a prompt to the deletion of their
 * thread, checking which copies can be read at each stage.
 */
import { existsSync, readFileSync, rmSync } from "node:fs";
import { expect, test } from "vitest";
import { startScriptedHost } from "../../agent/turn/scripted-host.fixture.ts";
import { materializeComposerAttachments } from "../../shell/attachments/uploads.ts";
import { createTestDesktop } from "../../test-desktop.fixture.ts";

test("pasted files stay with their thread when the temporary folder is emptied, and go with it", async () => {
  const desktop = createTestDesktop();
  const { host, sessionId, session, rested } = await startScriptedHost({ hostOptions: { desktop } });
  // The bytes 104 and 105 are "hi", the text expected of both copies.
  const files = ["a.txt", "b.txt"].map((name) => ({ name, mimeType: null, bytes: [104, 105] }));
  const attachments = await materializeComposerAttachments(files, "paste", desktop.folders.temporary);
  await host.enqueuePrompt({ sessionId, mutationId: "paste", prompt: "What is this?", attachments });
  await rested();
  const [emptied, left] = attachments.map(({ path }) => path);
  // Only one original goes; the other stays to show that deleting the thread also clears the
  // temporary folder.
  rmSync(emptied!);
  const shown = session().messages.flatMap(({ blocks = [] }) =>
    blocks.flatMap((block) => ("path" in block ? block.path : [])),
  );
  expect(shown.map((path) => readFileSync(path, "utf8"))).toEqual(["hi", "hi"]);

  host.deleteSession({ sessionId });
  // Copies and originals are removed only after the save, so the check has to wait for it.
  await host.saved();
  expect([...shown, left!].filter((path) => existsSync(path))).toEqual([]);
});
