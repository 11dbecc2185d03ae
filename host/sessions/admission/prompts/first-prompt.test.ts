/*
 * Checks how a first prompt opens a thread: when it is repeated, when it brings a title, when it
 * is refused and when no model is set up. The turn starts apart from the answer, so the tests poll
 * `begun()` or wait for the scheduler to be idle.
 */
import { expect, test } from "vitest";
import { eventually } from "../../../../shared/eventually.fixture.ts";
import { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { createTestFolder } from "../../../test-folder.fixture.ts";
import { openHost } from "../working-host.fixture.ts";

/**
 * The line break matters: the thread's title is expected to be the first line only, "Build a
 * page".
 */
const request = { mutationId: "first", prompt: "Build a page\nwith a form", attachments: [] };

test("a repeated first prompt finds the thread that the first one opened", async () => {
  const { host, folder, begun } = openHost();
  // The second call starts after the first has answered, so this covers a later repeat, not two at
  // once.
  const [opened, repeated] = [
    await host.createSessionAndEnqueuePrompt({ ...request, workspacePath: folder }),
    await host.createSessionAndEnqueuePrompt({ ...request, workspacePath: folder }),
  ];
  expect(opened).toMatchObject({ session: { title: "Build a page" }, acceptance: { status: "running" } });
  expect(repeated.session?.id).toBe(opened.session?.id);
  expect(host.sessions.size).toBe(1);
  expect(host.activeSessionId).toBe(opened.session?.id);
  expect(host.recentProjects[0]).toMatchObject({ path: opened.session?.workspacePath, hasSession: true });
  // A single entry shows that the repeat started no second turn.
  await eventually(() => expect(begun()).toEqual([request.prompt]));
});

test("a title that comes with the first prompt stays", async () => {
  const { host, begun } = openHost();
  const { session } = await host.createSessionAndEnqueuePrompt({ ...request, title: "A form for\nguests" });
  await eventually(() => expect(begun()).toEqual([request.prompt]));
  expect(host.recentSessions.find(({ id }) => id === session?.id)?.title).toBe("A form for");
});

test("a first prompt that can't be taken in leaves no thread behind, and can be tried again", async () => {
  const { host, folder } = openHost();
  // With a draft already active, the test can tell that the refusal gives the view back to it.
  const { id } = host.createSessionDraft();
  const { recentProjects } = host;
  const check = host.assertVelmoraLlmRoute;
  host.assertVelmoraLlmRoute = () => {
    throw new Error("velmora_llm_unavailable");
  };
  const ask = () => host.createSessionAndEnqueuePrompt({ ...request, workspacePath: folder });
  await expect(ask()).rejects.toThrow("velmora_llm_unavailable");
  expect([...host.sessions.keys()]).toEqual([id]);
  expect(host.activeSessionId).toBe(id);
  expect(host.recentProjects).toEqual(recentProjects);
  host.assertVelmoraLlmRoute = check;
  // The same mutation id succeeds now, so the earlier failure was not kept as its answer.
  expect(await ask()).toMatchObject({ acceptance: { status: "running" } });
});

test("while no model is set up, the thread says so, and the prompt waits", async () => {
  const host = new CorvantaBackendHost(createTestFolder());
  const { session, acceptance } = await host.createSessionAndEnqueuePrompt(request);
  await host.inferenceScheduler.waitForIdle();
  expect(host.sessions.get(session!.id)).toMatchObject({
    messages: [
      { role: "user", content: request.prompt },
      { role: "system", blocks: [{ kind: "failure", code: "no_model" }] },
    ],
  });
  const submission = host.getSessionInbox(session!.id).get(acceptance.submission!.submissionId);
  // The paused submission points at the user message already in the thread, so the two belong to
  // the same turn.
  expect(submission).toMatchObject({
    status: "paused",
    turnMessageId: host.sessions.get(session!.id)!.messages[0]!.id,
  });
});
