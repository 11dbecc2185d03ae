/*
 * Drives a scripted host through confirmation, prompt, tool call, stop and restart, and checks
 * what the thread, the model and the user are told about the render. Each test takes its thread
 * from `confirmedThread`, may swap the executor, and scripts the model's replies in the order in
 * which they are used. An executor whose promise never settles keeps a render open until the test
 * stops or restarts the host. A second promise, resolved inside it, tells the test that this point
 * is reached.
 */
import { existsSync, mkdirSync, realpathSync, rmSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { attachment, collectionOf, freezeAvatarGrid } from "../../../../dev/video/selection.fixture.ts";
import { eventually } from "../../../../shared/eventually.fixture.ts";
import { boundAttachments } from "../../../../shared/video/context/envelope.ts";
import type { VideoCorvantaRenderRequest } from "../../../../shared/video/render.ts";
import { RENDER_FAILURES } from "../../../../shared/video/render-failure.ts";
import { calling, callingUnoffered, onePixel, startScriptedHost } from "../../../agent/turn/scripted-host.fixture.ts";
import { buildBootstrapData } from "../../../sessions/session-requests.ts";
import type { RenderExecutor } from "../render/local-renderer.ts";
import { renderScope } from "../render/output-folder.ts";
import { SceneFaultError } from "../render/scene-fault.ts";
import { VideoCorvantaSourceContractError } from "../scene/contract-error.ts";
import { normalizePersistedVideoCorvantaRenderAuthority } from "./restore-authority.ts";

const TOOL = "video_corvanta_render";
/** Its quotation of the chat would send any other prompt to the image generator. */
const prompt = "/clip-corvanta\nrender the confirmed video.\nObjective: 帮我生成一张海报图片";
/**
 * `input` is spread last, so a test can replace the source or add fields that the host compares
 * with the confirmed ones.
 */
const scene = (input: object = {}) => calling(TOOL, { compositionSource: "scene", ...input });
const done = { text: "Done." };

type ScriptedThread = Awaited<ReturnType<typeof startScriptedHost>>;

/** A thread with a confirmed video, whose executor registers files that exist already. */
async function confirmedThread() {
  // The project and the preview exist as folders, because each holds a file, and the video as a
  // plain file. Nothing is really rendered into them.
  const files = { "team.png": onePixel, "out/project/a": "", "out/preview/a": "", "out/video.mp4": "film" };
  const thread = await startScriptedHost({ files });
  const { sessionId, workspace } = thread;
  const picture = attachment("team.png", join(workspace, "team.png"));
  // A different wish gives a different envelope and thus a different hash, so a second call
  // confirms a new video on the same thread.
  async function confirm(wish = "Make it blue") {
    const frozen = freezeAvatarGrid(collectionOf([wish], [picture]).envelope, picture.id);
    await thread.host.confirmVideoSelection({ context: { sessionId, frozen }, attachments: [picture] });
    return frozen;
  }
  const rendered: VideoCorvantaRenderRequest[] = [];
  // Registers under the ids of the request, by which the host finds the render again after a stop
  // or restart. The paths are made real first, in case the workspace is reached through a link.
  function register(request: VideoCorvantaRenderRequest) {
    const { taskId, frozenEnvelopeHash, recipeHash } = request;
    const paths = { remotion_project: "project", html_preview: "preview", mp4: "video.mp4" };
    rendered.push(request);
    return thread.host.videoPrivateStore.registerRender({
      ...{ taskId, frozenEnvelopeHash, recipeHash, sceneHash: "s", runtimeVersion: "1", protocolVersion: "1" },
      status: "complete",
      artifacts: (["remotion_project", "html_preview", "mp4"] as const).map((kind) => ({
        kind,
        path: realpathSync(join(workspace, "out", paths[kind])),
        verificationState: "verified",
      })),
    });
  }
  const renderWith = (executor: RenderExecutor) =>
    Object.assign(thread.host, { videoCorvantaRenderExecutor: executor });
  renderWith(register);
  // The newest action comes first, so a failure followed by a success reads "succeeded", "failed".
  const actions = () =>
    (thread.session().toolActionResults ?? []).filter(({ adapterId }) => adapterId === "video_corvanta.render");
  // `confirm` runs before the thread is handed out, so each test starts with one render permitted.
  return { thread, frozen: await confirm(), confirm, rendered, register, renderWith, actions };
}

test("a confirmed video renders once, also across a restart, and is reported by its id alone", async () => {
  const { thread, rendered, actions, frozen } = await confirmedThread();
  await thread.ask(prompt, scene(), done);
  const { primaryArtifact } = JSON.parse(thread.toolResults()[0]!);
  // Only the mp4 is named, and by its id: the project and the preview are registered too but stay
  // out of the report.
  expect(thread.toolResults()[0]).toContain(
    `{"status":"complete","primaryArtifact":"${primaryArtifact}","artifacts":[{"kind":"mp4","artifactId":"${primaryArtifact}","verified":true}]}`,
  );
  expect(rendered).toMatchObject([{ durationSeconds: 5.6, attachmentBindings: boundAttachments(frozen.envelope) }]);
  expect(actions()).toMatchObject([
    { status: "succeeded", artifacts: [{ path: primaryArtifact, label: "video.mp4" }] },
  ]);
  expect([thread.answer(), thread.statuses()]).toEqual(["Done.", ["completed"]]);

  // A restart must not give the permission back. The same prompt is asked again, the tool refuses
  // it, and the number of actions stays at one.
  await thread.restart();
  await buildBootstrapData(thread.host);
  await thread.ask(prompt, scene(), done);
  expect(thread.toolResults().at(-1)).toContain("already consumed");
  expect(actions()).toHaveLength(1);
});

test("a confirmed video that the model never renders is demanded once, and then told as missing", async () => {
  const { thread, actions } = await confirmedThread();
  // The first `done` tries to end the turn without a video. The host answers with a reminder, and
  // the scene then comes in the second reply.
  await thread.ask(prompt, done, scene(), done);
  expect(JSON.stringify(thread.requests()[1])).toContain("isn't rendered yet");
  expect([actions().length, ...thread.statuses()]).toEqual([1, "completed"]);

  const { thread: other } = await confirmedThread();
  // Exactly two requests show that there is a single reminder. If the model ignores it, the turn
  // fails instead of counting as completed.
  await other.ask(prompt, done, done);
  expect([other.requests().length, ...other.statuses()]).toEqual([2, "failed"]);
});

test("only a prompt that calls the skill is offered the tool, or may use it", async () => {
  const { thread, rendered } = await confirmedThread();
  // The model calls the tool although its request doesn't list it, so the check at execution is
  // tested apart from the one that decides what is offered.
  await thread.ask("Render the video", callingUnoffered(TOOL, { compositionSource: "scene" }), done);
  expect(thread.requests()[0]?.tools.map(({ name }) => name)).not.toContain(TOOL);
  expect(thread.toolResults()[0]).toContain("the Host render authority is unavailable");
  expect(rendered).toEqual([]);
});

test("a miscopied request costs no render, and reordered props are taken as confirmed", async () => {
  const { thread, rendered, frozen } = await confirmedThread();
  const { styleKey, specHash, fields } = frozen.generation.clipCustomization!;
  // The refusal names both wrong fields, and the next call still renders, which shows that the
  // comparison comes before the render is spent.
  const miscopied = scene({ frozenEnvelopeHash: "v1-0", attachmentBindings: [] });
  await thread.ask(prompt, miscopied, scene({ props: { clipCustomization: { fields, specHash, styleKey } } }), done);
  expect(thread.toolResults()[0]).toContain(
    "attachmentBindings, frozenEnvelopeHash must equal what the user confirmed",
  );
  // Compared as text, since `toEqual` ignores key order. The model sent fields, specHash,
  // styleKey, and the executor must receive them in the confirmed order.
  expect(rendered.map(({ props }) => JSON.stringify(props))).toEqual([
    JSON.stringify({ clipCustomization: { styleKey, specHash, fields } }),
  ]);
});

test("a refused scene gets one correction", async () => {
  const { thread, renderWith } = await confirmedThread();
  const diagnostic = { identifier: "window", line: 3, column: 7 };
  // Rejects each scene it gets, so the three calls below show the whole course: an invitation to
  // correct, the failed correction, then a spent render.
  renderWith(() => Promise.reject(new VideoCorvantaSourceContractError("", "forbidden_global", diagnostic)));
  await thread.ask(prompt, ...["a", "b", "c"].map((compositionSource) => scene({ compositionSource })), done);
  expect(thread.toolResults()).toEqual([
    expect.stringMatching(
      /rejected \[forbidden_global\]: .* Rejected identifier window at line 3, column 7\. Submit one corrected Scene now\./,
    ),
    expect.stringContaining("The source correction is exhausted"),
    expect.stringContaining("already consumed"),
  ]);
});

test("a scene that can't be drawn comes back with its error, without paths, and gets the same one correction", async () => {
  const { thread, renderWith, register, actions } = await confirmedThread();
  // The folder must be gone when the model reads this: "/home/lin/logo.png" arrives as "logo.png",
  // while the frame and the error remain for the correction.
  const complaint = 'The scene failed at frame 7: Error: The picture "/home/lin/logo.png" can\'t be shown.';
  let scenes = 0;
  // The counter rises before it is compared: the first call sees 1 and is rejected, the second
  // sees 2 and registers its files.
  renderWith((request) =>
    ++scenes < 2 ? Promise.reject(new SceneFaultError("scene_threw", complaint)) : register(request),
  );
  await thread.ask(prompt, scene(), scene({ compositionSource: "corrected" }), done);
  const [refusal, report] = thread.toolResults();
  expect(refusal).toMatch(
    /rejected \[scene_threw\]: .*frame 7: Error: The picture "logo\.png".*Submit one corrected Scene now\./,
  );
  expect(report).toContain('"status":"complete"');
  expect(actions().map(({ status }) => status)).toEqual(["succeeded", "failed"]);
});

test("any other failure spends the render, and its message reaches neither model nor page", async () => {
  const { thread, renderWith, actions } = await confirmedThread();
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  renderWith(() => Promise.reject(new Error("ENOENT /secret/place")));
  // The second call has another source, to show that an ordinary error, unlike a scene fault,
  // leaves no correction.
  await thread.ask(prompt, scene(), scene({ compositionSource: "again" }), done);
  warn.mockRestore();
  expect(thread.toolResults()).toEqual([
    expect.stringContaining("Host render execution failed"),
    expect.stringContaining("already consumed"),
  ]);
  expect(actions()).toMatchObject([{ status: "failed" }]);
  // Searches the model's requests, the events and the stored session, since the message could leak
  // through each of them.
  expect(JSON.stringify([thread.requests(), thread.events, thread.session()])).not.toContain("/secret/place");
});

// Each row makes its executor from the thread, because the last one needs its host and workspace.
// The reasons arrive in different ways: in a partial result, as a thrown contract error, and from
// the host's own renderer.
test.each<[keyof typeof RENDER_FAILURES, (thread: ScriptedThread) => RenderExecutor]>([
  ["scene_hung", () => async () => ({ status: "partial", artifacts: [], failure: "scene_hung" })],
  ["scene_refused", () => () => Promise.reject(new VideoCorvantaSourceContractError("", "forbidden_global"))],
  [
    "material_changed",
    ({ host, workspace }) => {
      // The picture was pinned when the selection was confirmed, so its removal now counts as a
      // change of the material.
      rmSync(join(workspace, "team.png"));
      return host.videoRenderer.render;
    },
  ],
])("the user is told why there is no video, whatever the model says: %s", async (failure, executorOf) => {
  const { thread, renderWith } = await confirmedThread();
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  renderWith(executorOf(thread));
  await thread.ask(prompt, scene(), done);
  warn.mockRestore();
  const detail = RENDER_FAILURES[failure];
  expect(thread.session().messages.at(-1)?.blocks).toContainEqual(expect.objectContaining({ kind: "callout", detail }));
  // For a refused scene the model gets the request for a correction instead, so there the reason
  // is only looked for in the user's callout.
  if (failure !== "scene_refused") expect(thread.toolResults()[0]).toContain(detail);
});

test("a render that left only its project is shown as failed, not as done in part", async () => {
  const { thread, renderWith, actions } = await confirmedThread();
  // No artifacts and no reason are given, so the failure has to follow from the missing video
  // alone.
  renderWith(async () => ({ status: "partial", artifacts: [] }));
  await thread.ask(prompt, scene(), done);
  expect(actions()).toMatchObject([{ status: "failed", summary: "Video render failed", resultSummary: null }]);
});

test("a stop doesn't wait for the executor, and a video that still finishes is shown afterwards, once", async () => {
  const { thread, renderWith, register, actions } = await confirmedThread();
  // Hands the request and the signal out of the executor, so the test can check the abort and
  // later register the very same render.
  const running = Promise.withResolvers<[VideoCorvantaRenderRequest, AbortSignal]>();
  renderWith((request, _authority, { signal, onProgress } = {}) => {
    // 42.5 is shown as "42%": the fraction is dropped, not rounded up.
    onProgress?.(42.5);
    running.resolve([request, signal!]);
    // Never settles, even after the abort. If the stop waited for the executor, `rested` below
    // would never return.
    return new Promise(() => {});
  });
  thread.gateway.scriptReplies(scene());
  await thread.send(prompt);
  const [request, signal] = await running.promise;
  expect(thread.events.at(-1)).toMatchObject({ timelineEntry: { status: "running", detail: "42%" } });
  await thread.host.pauseSession(thread.sessionId);
  await thread.rested();
  expect(signal.aborted).toBe(true);
  // The cancelled entry may be written a little after the thread has come to rest, hence the
  // repeated look.
  await eventually(() => expect(actions()).toMatchObject([{ status: "cancelled" }]));

  // Plays an executor that finishes in spite of the stop. The data is built twice because the
  // second time must not add the video again, and the cancelled entry stays beside the new one.
  await register(request);
  for (const _ of [1, 2]) await buildBootstrapData(thread.host);
  expect(actions().map(({ status }) => status)).toEqual(["succeeded", "cancelled"]);
});

test("a render that the user stopped begins again with the resumed task", async () => {
  const { thread, renderWith, register, actions } = await confirmedThread();
  const running = Promise.withResolvers<void>();
  renderWith(() => new Promise(() => running.resolve()));
  thread.gateway.scriptReplies(scene());
  await thread.send(prompt);
  await running.promise;
  await thread.host.pauseSession(thread.sessionId);
  await eventually(() => expect(actions()).toMatchObject([{ status: "cancelled" }]));

  // The executor is replaced before the task resumes, so the new attempt ends. That it may start
  // at all shows that a cancelled render doesn't use up the permission.
  renderWith(register);
  // The model is reminded of the video before it may end the task.
  thread.gateway.scriptReplies(done, scene(), done);
  await thread.resume();
  expect(actions().map(({ status }) => status)).toEqual(["succeeded", "cancelled"]);
  expect([thread.answer(), ...thread.statuses()]).toEqual(["Done.", "completed"]);
});

test("a thread's second video, finished just before a crash, is shown after the start", async () => {
  const { thread, confirm, renderWith, register, actions } = await confirmedThread();
  await thread.ask(prompt, scene(), done);
  await confirm("Make it red");
  const registered = Promise.withResolvers<void>();
  // The files are registered but the promise stays open, so the store knows of the video while the
  // waiting tool call doesn't. That is the state in which the restart finds it.
  renderWith(async (request) => {
    await register(request);
    registered.resolve();
    return new Promise(() => {});
  });
  thread.gateway.scriptReplies(scene());
  await thread.send(prompt);
  await registered.promise;
  await buildBootstrapData(thread.host);
  // While the host still waits for its executor, building the page's data must not take the render
  // for an abandoned one.
  expect(actions()[0]?.status).toBe("running");

  await thread.restart();
  await buildBootstrapData(thread.host);
  const { lifecycleState, runtimeSteps, messages } = thread.session();
  // The recovered video must hang on the second prompt. Tied to the first user message, it would
  // appear under the earlier video.
  expect(actions()[0]).toMatchObject({
    summary: "Video render complete",
    turnMessageId: messages.findLast(({ role }) => role === "user")?.id,
  });
  expect([lifecycleState, runtimeSteps?.[0]?.title]).toEqual(["completed", "Video render recovered"]);

  // Nothing is left to resume, and the thread takes its next prompt.
  expect(thread.statuses()).toEqual(["completed", "completed"]);
  // An unchanged number of requests proves that resuming didn't call the model again for a turn
  // that is complete.
  const asked = thread.requests().length;
  await thread.resume();
  expect(thread.requests()).toHaveLength(asked);
  await thread.ask("Thanks", { text: "You are welcome." });
  expect(thread.answer()).toBe("You are welcome.");
});

test("a crash between the thread's report and the model's leaves nothing to resume either", async () => {
  const { thread, actions } = await confirmedThread();
  const reported = Promise.withResolvers<unknown>();
  // Taken before the spy is set, as the replacement would otherwise call itself. The real tool
  // call runs to its end and the test gets its promise, but the caller waits forever, so the model
  // never receives the report.
  const render = thread.host.executeVideoCorvantaRenderToolCall;
  vi.spyOn(thread.host, "executeVideoCorvantaRenderToolCall").mockImplementation(
    (...call) => new Promise(() => reported.resolve(render(...call))),
  );
  thread.gateway.scriptReplies(scene(), done);
  await thread.send(prompt);
  await reported.promise;

  await thread.restart();
  await buildBootstrapData(thread.host);
  // The action was reported before the restart, so the recovery must recognise it and not add a
  // second one.
  expect(actions().map(({ status }) => status)).toEqual(["succeeded"]);
  expect([thread.session().lifecycleState, ...thread.statuses()]).toEqual(["completed", "completed"]);
});

test("a render that a crash cut off is named with a way on, and leaves nothing to resume", async () => {
  const { thread, renderWith, confirm } = await confirmedThread();
  // The notice is looked up by its English title, so the language mustn't depend on the machine.
  thread.host.updateDesktopPreferences({ language: "en-US" });
  const running = Promise.withResolvers<string>();
  // Makes the folder of this render and puts nothing in it, so that the cleaning up after the
  // restart has something to remove.
  renderWith((_, { outputRoot, taskId, frozenEnvelopeHash }) => {
    const folder = join(outputRoot, renderScope(taskId, frozenEnvelopeHash));
    mkdirSync(folder, { recursive: true });
    return new Promise(() => running.resolve(folder));
  });
  thread.gateway.scriptReplies(scene());
  await thread.send(prompt);
  const emptyFolder = await running.promise;
  // Waits until the running render is on the disk. Otherwise the restarted host might know nothing
  // of it.
  await thread.host.saved();
  await thread.restart();
  // Built twice, because the notice must appear once and not with each load of the page.
  for (const _ of [1, 2]) await buildBootstrapData(thread.host);
  const told = () => thread.session().messages.filter(({ title }) => title.startsWith("Interrupted"));
  expect(told().map(({ content }) => content)).toEqual([expect.stringContaining("generate it again")]);
  expect([thread.session().runtimeSummary.state, ...thread.statuses()]).toEqual(["failed", "failed"]);
  expect(existsSync(emptyFolder)).toBe(false);

  // The way on that the notice names must work: a new confirmation permits a new render although
  // the last one was cut off.
  await confirm("Make it red");
  await thread.ask(prompt, scene(), done);
  expect(thread.toolResults().at(-1)).not.toContain("consumed");
});

test("a prompt that waited behind a recovered render runs once the user resumes", async () => {
  const { thread, renderWith, register } = await confirmedThread();
  const registered = Promise.withResolvers<unknown>();
  // `register` does its work, but the executor's promise stays open, so the first turn is still
  // running when the next prompt arrives.
  renderWith((request) => new Promise(() => registered.resolve(register(request))));
  // The second reply is for "Thanks". It stays unused until that prompt leaves the queue.
  thread.gateway.scriptReplies(scene(), { text: "You are welcome." });
  await thread.send(prompt);
  await registered.promise;
  await thread.send("Thanks");

  await thread.restart();
  await buildBootstrapData(thread.host);
  // The recovery completes the first turn but doesn't start the waiting one, which needs the
  // user's resume.
  expect(thread.statuses()).toEqual(["completed", "queued"]);
  await thread.resume();
  await eventually(() => expect(thread.answer()).toBe("You are welcome."));
});

test("a context that can't be written changes nothing", async () => {
  const { thread, confirm, frozen } = await confirmedThread();
  const { host, sessionId } = thread;
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  // Only the next write fails, and that is the one by which the second confirmation saves its
  // context.
  vi.spyOn(host.workbenchStateWriter, "write").mockImplementationOnce(() => {
    throw new Error("ENOSPC");
  });
  await confirm("Make it red");
  warn.mockRestore();
  // Both must still be those of the first confirmation. A new context beside the old authority
  // would permit a render of something other than what the thread shows.
  expect(thread.session().videoCorvantaContext).toEqual(frozen.envelope);
  expect(host.videoCorvantaRenderAuthorityBySession.get(sessionId)?.frozenEnvelopeHash).toBe(frozen.envelopeHash);
});

test("a saved authority is kept only if it describes the thread's context, and never chooses its folder", async () => {
  const { thread, frozen } = await confirmedThread();
  const { sessionId, workspace } = thread;
  const authority = thread.host.videoCorvantaRenderAuthorityBySession.get(sessionId)!;
  // Lays the changes over a valid authority, so each case differs from a good one only in what it
  // names.
  const restore = (changes: object, envelope = frozen.envelope) =>
    normalizePersistedVideoCorvantaRenderAuthority(sessionId, workspace, envelope, { ...authority, ...changes });
  // The bindings may also be stored as an object keyed by role. They come back as the list that
  // the authority has now.
  const byRole = { image: authority.confirmedAttachmentBindings[0]?.attachmentId };
  // The stored "/etc" is ignored: the folder is worked out again from the workspace, so the result
  // equals the unchanged authority.
  expect(restore({ outputRoot: "/etc", confirmedAttachmentBindings: byRole })).toEqual(authority);
  // A refresh that raises the envelope to version 2 keeps the authority as long as the
  // recommendation's version is still 1.
  const refresh = { ...frozen.envelope.refresh, recommendationVersion: 1 };
  expect(restore({}, { ...frozen.envelope, version: 2, refresh })).toEqual(authority);
  // Each change is tried alone, so one mismatch is enough for the whole authority to be dropped.
  for (const changes of [
    { taskId: "other" },
    { frozenEnvelopeHash: "other" },
    { confirmedAttachmentBindings: [] },
    { clipCustomization: {} },
  ])
    expect(restore(changes)).toBeNull();
});
