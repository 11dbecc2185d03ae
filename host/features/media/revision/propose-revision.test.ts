/*
 * Runs a revision against a scripted model gateway and looks at three results: the response, the
 * events for the log and the calls that were sent. startReviser sets up one host for a test. Its
 * `revise` scripts the replies, makes one revision and returns only what that revision caused, so
 * many cases can share the host.
 */
import { join } from "node:path";
import { expect, test } from "vitest";
import type { Answer } from "../../../../dev/gateway/answer.ts";
import type { ModelReply } from "../../../../dev/gateway/model-call.ts";
import { imageContext, proposalFor } from "../../../../shared/media/revision/contexts.fixture.ts";
import { fullPromptRequest } from "../../../../shared/media/revision/request.ts";
import { onePixel, startScriptedHost } from "../../../agent/turn/scripted-host.fixture.ts";
import { proposePromptCorvantaRevision, type RevisionDiagnostic, type RevisionOptions } from "./propose-revision.ts";

const context = imageContext();
const saying = (answer: object): ModelReply => ({ text: JSON.stringify(answer) });
/**
 * Starts from a proposal that passes, so a change breaks just the rule a case is about.
 */
const proposing = (change = {}) => saying({ kind: "proposal", proposal: proposalFor(context, change) });

async function startReviser() {
  const thread = await startScriptedHost({ files: { "cat.png": onePixel } });
  // `asked` is used twice: its context and request are laid over the defaults, and the whole
  // object is also passed as the options.
  async function revise(
    replies: (ModelReply | Answer)[],
    asked: { context?: object; request?: object } & RevisionOptions = {},
  ) {
    const events: RevisionDiagnostic[] = [];
    // The list of requests keeps growing over the test. Its length before the call marks where
    // this revision's own requests begin.
    const before = thread.requests().length;
    thread.gateway.scriptReplies(...replies);
    const request = { ...fullPromptRequest(context, "warmer"), ...asked.request };
    const { providerService } = thread.host;
    const response = await proposePromptCorvantaRevision(
      { ...context, ...asked.context },
      request,
      providerService,
      (event) => events.push(event),
      asked,
    );
    return {
      response,
      events,
      sent: thread
        .requests()
        .slice(before)
        .map((call) => JSON.stringify(call.turns)),
    };
  }
  return { thread, revise };
}

test("a refused answer is repaired once, with a message that tells the model how", async () => {
  const { revise } = await startReviser();
  const locked = { context: { preservedConstraints: ["red collar"] } };
  // The first nine characters, "A cat at ", lie outside this selection, so "A dog at dusk" breaks
  // the rule and "A cat at dusk" keeps it.
  const selected = { request: { scope: { kind: "selection", start: 9, end: 13 } } };
  // A row holds the refused answer, its code, a piece of the advice, and where needed the options
  // and the change that mends the answer. Only the locked constraint needs a mended proposal; in
  // the other rows the unchanged one already passes.
  for (const [first, code, advice, asked, mended] of [
    [proposing({ changeSummary: ["Warmer"] }), "summary_language_invalid", "concise Simplified Chinese, not English"],
    [proposing({ constraintConflicts: ["noon"] }), "invented_constraint_conflict", "editable, not locked"],
    [proposing({ contextVersion: 0 }), "context_version_stale", "copy contextVersion"],
    [saying({ kind: "recoverable_error" }), "host_error_reserved", "reserved for the host"],
    [
      proposing({ prompt: "A dog at dusk" }),
      "selection_changed_outside_range",
      "after the selection unchanged",
      selected,
    ],
    [proposing(), "locked_constraint_missing", "copy every item", locked, locked.context],
  ] as const) {
    const { response, events, sent } = await revise([first, proposing(mended)], asked);
    expect(response).toMatchObject({ proposal: { prompt: "A cat at dusk" } });
    // The advice must be missing from the first call and present in the second. This shows that it
    // comes from the repair message and not from the instruction sent at the start.
    expect(sent).toEqual([expect.not.stringContaining(advice), expect.stringContaining(advice)]);
    // Exactly two events, although two answers came. The last one keeps the code of the refused
    // answer even though the revision succeeded.
    expect(events).toMatchObject([
      { phase: "started", route: "reasoning", imageCount: 0 },
      { phase: "completed", repairCount: 1, validationErrors: [code] },
    ]);
    // Neither the prompt nor the wish of the user may reach the log.
    expect(JSON.stringify(events)).not.toMatch(/A cat|warmer/);
  }
  // The summary that was refused above passes in English, and with a single scripted reply there
  // is no room for a repair.
  const english = await revise([proposing({ changeSummary: ["Warmer"] })], { language: "en-US" });
  expect(english.response.kind).toBe("proposal");
});

test("every failure is a response that says what to do, and none is retried", async () => {
  const { revise } = await startReviser();
  const stale = proposing({ contextVersion: 0 });
  const invalid = proposing({ changeSummary: [] });
  // A row holds the model's replies, the expected code, a piece of the message and the options.
  // Rows without replies have to fail before any model is called. In the second row the first
  // answer is stale and the repaired one invalid, and the later one decides.
  const cases: [(ModelReply | Answer)[], string, string, Parameters<typeof revise>[1]?][] = [
    [[stale, stale], "stale_context", "已发生变化"],
    [[stale, invalid], "provider_invalid", "没有给出可用的修订"],
    [[{ status: 401 }], "provider_unavailable", "请检查设置中的推理模型。"],
    [[{ status: 429 }], "provider_unavailable", "服务繁忙"],
    [[{ status: 500 }], "provider_unavailable", "请求失败"],
    [[], "stale_context", "已发生变化", { request: { contextVersion: 7 } }],
    [[], "invalid_request", "请求无效", { request: { instruction: " " } }],
    [[], "provider_unavailable", "推理模型", { frozenRoute: null }],
    [[], "provider_unavailable", "暂时不可用", { abortSignal: AbortSignal.abort() }],
  ];
  for (const [replies, code, message, asked] of cases) {
    const { response, sent } = await revise(replies, asked);
    expect(response).toMatchObject({
      kind: "recoverable_error",
      taskId: "cat",
      code,
      message: expect.stringContaining(message),
    });
    // As many calls as scripted replies: one for each refused status, two where an answer was
    // repaired, none where the revision could not start.
    expect(sent).toHaveLength(replies.length);
  }
});

test("a reference image goes to the vision route", async () => {
  const { thread, revise } = await startReviser();
  // The id has to equal that of the attachment below, since this is how a reference finds its
  // file.
  const withImage = { context: { references: [{ id: "cat", name: "cat.png", kind: "image", role: "subject" }] } };
  const attached = (name: string) => ({
    ...withImage,
    attachments: [
      {
        id: "cat",
        name,
        path: join(thread.workspace, name),
        kind: "image",
        source: "picker",
        mimeType: null,
        size: onePixel.length,
      } as const,
    ],
  });

  // Without a reasoning route a revision in text alone fails, so success here shows that the
  // vision route was enough.
  const seen = await revise([proposing()], { ...attached("cat.png"), frozenRoute: null });
  expect([seen.response.kind, seen.events[0]?.route]).toEqual(["proposal", "vision"]);
  // The picture's own bytes have to be in the request, not just its name or path.
  expect(JSON.stringify(thread.gateway.asked.at(-1)?.body)).toContain(onePixel.toString("base64"));

  // With no attachment for the reference the revision ends before it starts, so not even a
  // "started" event is logged.
  expect(await revise([], withImage)).toMatchObject({
    response: { message: expect.stringContaining("已不可用") },
    events: [],
  });
  // The attachment is listed, but no file of that name was ever written, so it fails on reading.
  expect((await revise([], attached("gone.png"))).response).toMatchObject({
    message: expect.stringContaining("无法读取"),
  });
  // With a readable picture but no vision route, the message must point to the vision model and
  // not to the reasoning model.
  expect((await revise([], { ...attached("cat.png"), frozenVisionRoute: null })).response).toMatchObject({
    message: expect.stringContaining("视觉模型"),
  });
});
