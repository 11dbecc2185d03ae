/*
 * Runs a media host, damages what it saved and starts it again, to see that its threads are
 * rebuilt from the logs and from the picture files. The host has to be idle and its saves finished
 * before the damage is done.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { expect, onTestFinished, test, vi } from "vitest";
import { eventually } from "../../../shared/eventually.fixture.ts";
import { imageOrder, shownItems, startMediaHost } from "../../features/media/gateway/media-host.fixture.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";

test("a thread of pictures comes back with them though both copies of the workbench are damaged", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  onTestFinished(() => warn.mockRestore());
  const { host, gateway, restart } = await startMediaHost();
  const project = createTestFolder();
  await host.selectWorkspace(project);
  const { id: sessionId } = host.createSessionDraft(project);
  gateway.scriptReplies({ text: "Hi" });
  await host.enqueuePrompt({ sessionId, mutationId: "first", prompt: "Hello", attachments: [] });
  await host.inferenceScheduler.waitForIdle();
  await host.runPromptCorvantaImageGen(imageOrder({ count: 2 }));
  const paths = shownItems(host).map(({ path }) => path);
  expect(paths).toHaveLength(2);
  await host.saved();
  // A write that is still under way would mend what is damaged below.
  await eventually(() => expect([host.pendingPersistence, host.nextSave]).toEqual([0, null]));
  const { storageFile, workbenchStateWriter } = host;

  host.dispose();
  // Both copies are cut to their first 1,000 bytes, since one that could still be read would leave
  // the logs untested as the source.
  for (const file of [storageFile, workbenchStateWriter.previousFile]) {
    writeFileSync(file, readFileSync(file).subarray(0, 1_000));
  }
  const next = await restart();
  expect(next.restoredFrom).toBe("logs");
  // Sorted on both sides, so that the order in which the pictures come back does not matter.
  expect(
    shownItems(next)
      .map(({ path }) => path)
      .sort(),
  ).toEqual(paths.sort());
  // The plain thread is titled by its prompt, the one of pictures by a fixed name and the time of
  // its answer.
  expect(
    next
      .getBootstrapData()
      .recentSessions.map(({ title }) => title)
      .sort(),
  ).toEqual(["Hello", expect.stringMatching(/^Prompt Corvanta · \d{4}-/)]);
});
