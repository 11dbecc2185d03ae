/*
 * Drives the collaboration directly, without an assistant or a model: the tests make a request,
 * play an answer into `receive`, and read the outcome from return values and `snapshot`. The
 * fixture context starts at version 1 with the prompt "A cat at noon", and the expected versions
 * count the changes from there. Answers are built from a context of a chosen version, which makes
 * them match or miss on purpose. The last test passes built requests to the shared validation that
 * the host's side uses.
 */
import { expect, test } from "vitest";
import { imageContext, proposalFor, videoContext } from "../../../../shared/media/revision/contexts.fixture.ts";
import { identityOf } from "../../../../shared/media/revision/identity.ts";
import type { PromptCorvantaRevisionResponse, RevisionErrorCode } from "../../../../shared/media/revision/records.ts";
import { validatePromptCorvantaRevisionRequest } from "../../../../shared/media/revision/request.ts";
import { createPromptCorvantaAiCollaboration, type PendingRevision } from "./collaboration.ts";
import { PROMPT_CORVANTA_AI_MEDIA_PROFILES } from "./media-profiles.ts";

const start = (change = {}) => createPromptCorvantaAiCollaboration({ context: imageContext(change) });
/**
 * `of` decides which context the proposal claims to answer, and `change` overrides single fields,
 * such as the task, to make it miss.
 */
const proposed = (change = {}, of = imageContext()): PromptCorvantaRevisionResponse => ({
  kind: "proposal",
  proposal: proposalFor(of, change),
});

test("an answer is taken once, and only for the version that it was asked for", () => {
  const collaboration = start();
  collaboration.open();
  const first = collaboration.request({ instruction: "warmer" });
  expect(first).toMatchObject({ token: 1, request: { taskId: "cat", jobId: null, scope: { kind: "full_prompt" } } });
  // `toBe` checks for the same object: the second instruction is dropped while the first request
  // is pending.
  expect(collaboration.request({ instruction: "colder" })).toBe(first);
  expect(collaboration.receive(2, proposed())).toBe(false);
  // The token is right here and the task is wrong, so a token alone doesn't let an answer in.
  expect(collaboration.receive(1, proposed({ taskId: "dog" }))).toBe(false);
  expect(collaboration.snapshot()).not.toHaveProperty("proposal");

  // The edit raises the version from 1 to 2 and drops the pending request, so even the answer with
  // the right token is refused below.
  collaboration.editPrompt("A cat at night");
  expect(collaboration.snapshot().state).toBe("stale");
  expect(collaboration.receive(1, proposed())).toBe(false);

  const second = collaboration.request({ instruction: "warmer" }) as PendingRevision;
  // This succeeds because both parts fit: the token of the second request and version 2. The
  // repeat on the next line fails since the state has left "requesting".
  expect(collaboration.receive(second.token, proposed({}, imageContext({ contextVersion: 2 })))).toBe(true);
  expect(collaboration.receive(second.token, proposed())).toBe(false);
  expect(collaboration.snapshot().state).toBe("proposal");
});

test("one applied revision can be undone, until the prompt is edited", () => {
  const collaboration = start();
  const apply = () => {
    const { token, context } = collaboration.request({ instruction: "warmer" }) as PendingRevision;
    // The proposal is made for the version that the request saw, which has grown by the time of
    // the second round.
    collaboration.receive(token, proposed({}, imageContext({ contextVersion: context.contextVersion })));
    collaboration.editProposal("A cat at sunset");
    return collaboration.apply();
  };
  expect(apply()).toBe("A cat at sunset");
  // Equal to the applied text, so it is no edit: it keeps the undo step and adds no version.
  collaboration.editPrompt("A cat at sunset");
  collaboration.setConstraints(["保持主体不变"]);
  expect([collaboration.undo(), collaboration.undo()]).toEqual(["A cat at noon", undefined]);
  // Version 4 comes from 1 plus the apply, the new constraint and the undo. Undoing counts upwards
  // too and doesn't bring back version 1.
  expect(collaboration.snapshot()).toMatchObject({ state: "editing", contextVersion: 4, prompt: "A cat at noon" });
  apply();
  // A real edit discards the undo step, since going back would overwrite what was typed.
  collaboration.editPrompt("A dog");
  expect(collaboration.undo()).toBeUndefined();
});

test("what is to stay unchanged stops an adjustment of it, and a revision that broke it", () => {
  const preservedConstraints = ["保持场景不变", "保持构图不变"];
  const collaboration = start({ preservedConstraints });
  const change = { instruction: "a beach", actionKey: "replace-background" };
  // Just the constraint that the action touches is reported; the one on composition doesn't stand
  // in its way.
  expect(collaboration.request(change)).toEqual({ kind: "conflict", conflicts: ["保持场景不变"] });
  // A refused adjustment doesn't block the next one, and it used up no token: the answer below is
  // taken with token 1.
  expect(collaboration.request({ ...change, actionKey: "refine-from-result" }).kind).toBe("request");
  collaboration.receive(1, proposed({ constraintConflicts: ["保持场景不变"] }));
  expect([collaboration.snapshot().state, collaboration.apply()]).toEqual(["conflict", undefined]);
  // An equal list in a new array is no change, so the version stays at 1.
  collaboration.setConstraints([...preservedConstraints]);
  expect(collaboration.snapshot().contextVersion).toBe(1);
  // Unlocking changes the constraints, which raises the version and drops the proposal that broke
  // them.
  collaboration.unlockConstraints(["保持场景不变"]);
  expect(collaboration.snapshot()).toMatchObject({
    state: "editing",
    constraints: ["保持构图不变"],
    contextVersion: 2,
  });
});

test("a request that makes no sense is refused and changes nothing", () => {
  const collaboration = start();
  // Characters 2 to 5 of "A cat at noon" are "cat", so the text "dog" shows an outdated selection.
  // The variant ending at 99 runs past the prompt's 13 characters.
  const selection = { start: 2, end: 5, text: "dog" };
  for (const [input, message] of [
    [{ instruction: " " }, "请输入调整要求。"],
    [{ instruction: "x", actionKey: "replace-scene" }, "不支持此调整操作。"],
    [{ instruction: "x", referenceRole: "smart" }, "不支持此参考角色。"],
    [{ instruction: "x", selection }, "选中文本已变化，请重新选择。"],
    [{ instruction: "x", selection: { ...selection, end: 99 } }, "选中文本已变化，请重新选择。"],
  ] as const) {
    expect(collaboration.request(input)).toEqual({ kind: "error", message });
  }
  expect(start({ prompt: "\n" }).request({ instruction: "x" })).toMatchObject({ message: "请先输入 Prompt" });
  // The collaboration was never opened, and a refusal returns before any state is set, so it is
  // still closed.
  expect(collaboration.snapshot().state).toBe("closed");
});

test("a failure, a question and an outdated proposal each say what they are", () => {
  const context = imageContext();
  const answered = (response: PromptCorvantaRevisionResponse) => {
    const collaboration = start();
    collaboration.request({ instruction: "x" });
    collaboration.receive(1, response);
    return collaboration.snapshot();
  };
  const failed = (code: RevisionErrorCode) =>
    answered({ kind: "recoverable_error", ...identityOf(context), code, message: "为什么" });
  // Of the error codes, a stale context gets a state of its own; a provider failure ends in
  // "error".
  expect(failed("stale_context")).toMatchObject({ state: "stale", message: "为什么" });
  expect(failed("provider_unavailable").state).toBe("error");
  const question = { kind: "clarification", ...identityOf(context), question: "哪种光？", options: ["柔光"] } as const;
  expect(answered({ ...question, options: ["柔光"] })).toMatchObject({
    state: "clarification",
    clarification: question,
  });

  const restored = (change: object) =>
    createPromptCorvantaAiCollaboration({ context, proposal: proposalFor(context, change) }).snapshot();
  expect(restored({}).state).toBe("proposal");
  // Version 0 doesn't match the context's 1. The saved proposal is not shown, and the message says
  // why.
  expect(restored({ contextVersion: 0 })).toMatchObject({ state: "stale", message: expect.stringContaining("已变化") });
  expect(restored({ contextVersion: 0 })).not.toHaveProperty("proposal");
});

test("the host takes a request of every quick action", () => {
  for (const context of [imageContext(), videoContext()]) {
    const { actions, references } = PROMPT_CORVANTA_AI_MEDIA_PROFILES[context.mediaType];
    for (const { key } of actions) {
      // A new collaboration for each action, because a used one would return its pending request
      // and the later actions would go untested.
      const collaboration = createPromptCorvantaAiCollaboration({ context });
      const input = { instruction: "x", actionKey: key, referenceRole: references.roles[0]! };
      const { request } = collaboration.request(input) as PendingRevision;
      // The key is passed as the failure message, so a failing run names the action at fault.
      expect(validatePromptCorvantaRevisionRequest({ context, request }), key).toMatchObject({ ok: true });
    }
  }
});
