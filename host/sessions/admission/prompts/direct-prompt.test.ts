/*
 * Checks how `submitPrompt`, which runs a turn without the queue and answers when it is over, gets
 * along with a thread's other work. A thread has one operation at a time: a direct turn holds back
 * queued ones and is refused where another operation owns the thread.
 */
import { expect, test } from "vitest";
import { eventually } from "../../../../shared/eventually.fixture.ts";
import { openHost } from "../working-host.fixture.ts";

const prompt = (sessionId: string, text: string) => ({ sessionId, prompt: text, attachments: [] });

test("a direct turn and a queued one of the same thread never run at once", async () => {
  const { host, ask, turns, begun } = openHost();
  const { id } = host.createSessionDraft();
  // Not awaited yet: the answer comes after the turn's end, which the test brings about further
  // down.
  const answer = host.submitPrompt(prompt(id, "direct"));
  await ask(id, "queued");
  await eventually(() => expect(turns).toHaveLength(1));
  expect(host.directPromptTurns.get(id)).toMatchObject({ operationId: turns[0]!.operationId });
  turns[0]!.end();
  expect(await answer).toMatchObject({ session: { id }, runtimeSummary: { state: "completed" } });
  expect(host.directPromptTurns.size).toBe(0);
  await eventually(() => expect(begun()).toEqual(["direct", "queued"]));
});

test("an operation that owns the thread already is not disturbed by a refused turn", async () => {
  const { host } = openHost();
  const { id } = host.createSessionDraft();
  host.sessionRuntimeRegistry.require(id).claimOperation("approved");
  host.operationIdBySession.set(id, "approved");
  await expect(host.submitPrompt(prompt(id, "direct"))).rejects.toThrow(
    `Session ${id} is already running operation approved`,
  );
  // Cleaning up after the refused turn must not remove the entry of the operation that was there
  // before.
  expect(host.operationIdBySession.get(id)).toBe("approved");
});

test("a turn that another thread asks for leaves the view where it is", async () => {
  const { host, ask } = openHost();
  const [helper, viewed] = [host.createSessionDraft().id, host.createSessionDraft().id];
  host.runTurn = async ({ sessionId }) => {
    // Each turn moves the view to its own thread, so the helper's turn takes it away from `viewed`
    // and `submitPrompt` has to bring it back.
    host.activeSessionId = sessionId;
    if (sessionId === viewed) await host.submitPrompt(prompt(helper, "help"));
    return undefined as never;
  };
  await ask(viewed, "start");
  await host.inferenceScheduler.waitForIdle();
  expect(host.activeSessionId).toBe(viewed);
});

test("a thread whose work was called off takes prompts again when that work has ended; a deleted one never", async () => {
  const { host, ask, turns } = openHost();
  const { id } = host.createSessionDraft();
  await ask(id, "aborted");
  await eventually(() => expect(turns).toHaveLength(1));
  host.cancelledSessions.add(id);
  const refusal = { session: { summary: "The requested session is no longer available." } };
  // The refusal is an ordinary answer, not a rejected promise.
  expect(await host.submitPrompt(prompt(id, "too early"))).toMatchObject(refusal);
  turns[0]!.fail(new Error("update-restart"));
  await host.inferenceScheduler.waitForIdle();
  expect(host.cancelledSessions.size).toBe(0);

  // Also where what was called off was no turn, so that no end of one takes the mark away.
  host.cancelledSessions.add(id);
  await ask(id, "again");
  await eventually(() => expect(turns).toHaveLength(2));
  expect(host.cancelledSessions.size).toBe(0);
  host.deleteSession({ sessionId: id });
  // The thread is deleted while its turn still runs, so this late end must not put entries for it
  // back into the maps checked below.
  turns[1]!.end();
  await host.inferenceScheduler.waitForIdle();
  expect(await host.submitPrompt(prompt(id, "too late"))).toMatchObject(refusal);
  const kept = [host.sessionInboxes, host.sessionInboxSnapshots, host.inferenceAcceptances, host.frozenRouteBySession];
  expect(kept.map((map) => map.has(id))).toEqual([false, false, false, false]);
});
