/*
 * Saves, revises and dismisses media drafts on a scripted host whose workspace holds one small
 * picture. Each test starts its own host through startStudio and goes through the host's public
 * methods, so the ownership checks and the draft store run together. The assertions look at the
 * answers as well as at the stored sessions and owners, because a refused save must also leave the
 * earlier state alone.
 */
import { rmSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { gatewayBilling } from "../../../../shared/account/media-billing.ts";
import { imageContext, videoContext } from "../../../../shared/media/revision/contexts.fixture.ts";
import { identityOf } from "../../../../shared/media/revision/identity.ts";
import type { PromptCorvantaRevisionContext } from "../../../../shared/media/revision/records.ts";
import { fullPromptRequest } from "../../../../shared/media/revision/request.ts";
import { revisionsOf } from "../../../../shared/media/targets/change-targets.ts";
import type { SaveDraftRequest } from "../../../../shared/media/targets/records.ts";
import { onePixel, startScriptedHost } from "../../../agent/turn/scripted-host.fixture.ts";

/**
 * The gateway billing sends a save down the path that binds an account. The session id is built
 * from the task id, since a first save only creates a thread whose id is the target's own draft
 * id.
 */
const billed = (taskId = "cat") =>
  imageContext({
    taskId,
    sessionId: `prompt-corvanta-draft-${taskId}`,
    settings: { aspectRatio: "1:1", model: "gpt-image-2-c", ...gatewayBilling, resolution: "1K" },
  });

async function startStudio() {
  const thread = await startScriptedHost({ files: { "cat.png": onePixel } });
  const save = (context: PromptCorvantaRevisionContext, more: Partial<SaveDraftRequest> = {}) =>
    thread.host.persistPromptCorvantaMediaDraft({ context, referenceFiles: [], ...more });
  return Object.assign(thread, { save });
}

test("a draft outlasts a crash, is revised as it was saved, and is dismissed only in its own thread", async () => {
  const studio = await startStudio();
  // The image studio counts versions itself, so the second save has to answer with 3, the number
  // it was given, and not with a count of the store.
  const context = { ...billed(), contextVersion: 3 };
  // Gives the thread a title made from "A dog". The next save must replace it, as it is still the
  // title made from the earlier prompt.
  await studio.save({ ...context, prompt: "A dog" });
  expect(await studio.save(context)).toEqual({ ok: true, context });
  await studio.restart();
  const { host } = studio;
  expect(host.sessions.get(context.sessionId)!.title).toBe(`Prompt Corvanta · ${context.prompt}`);
  // A fresh chat draft in the same workspace must not pick up the thread of the media draft.
  expect(host.createSessionDraft(studio.workspace).id).not.toBe(context.sessionId);
  expect(await host.proposePersistedPromptCorvantaRevision(fullPromptRequest(context, "warmer"))).toMatchObject({
    proposal: { prompt: "A cat at noon (warmer)" },
  });

  const draft = identityOf(context);
  // The session belongs to "cat", so a request that names "dog" doesn't match its draft thread and
  // is refused before any target is looked up.
  expect(host.dismissPromptCorvantaRevisionDraft({ ...draft, taskId: "dog" })).toMatchObject({
    code: "session_unavailable",
  });
  expect(host.dismissPromptCorvantaRevisionDraft(draft)).toEqual({ ok: true });
  // Dismissing stamps the target with a time; the entry itself stays in the session.
  expect(revisionsOf(host.sessions.get(context.sessionId)!).imageTasks.cat?.dismissedAtMs).toBeGreaterThan(0);
});

test("a revision names the reference whose file has gone, and one that the user removes is forgotten", async () => {
  const { host, workspace, save } = await startStudio();
  const reference = { name: "cat.png", kind: "image", role: "style" } as const;
  const context = imageContext({ references: [{ id: "one", ...reference }] });
  const path = join(workspace, "cat.png");
  await save(context, { referenceFiles: [{ clientReferenceId: "one", path, ...reference }] });
  const revise = () => host.proposePersistedPromptCorvantaRevision(fullPromptRequest(context, "warmer"));
  // Shows that the reference was accepted while its file existed, so the failure after rmSync
  // comes from the missing file.
  expect(await revise()).not.toMatchObject({ code: "invalid_request" });
  rmSync(path);
  expect(await revise()).toMatchObject({ message: "参考素材“cat.png”已删除或不可用，请重新选择。" });
  // In the target's own draft thread, a reference that leaves the context must also leave the
  // attachment memory, or it would still count as attached.
  await save({ ...context, references: [] });
  expect(host.sessions.get(context.sessionId)?.attachmentMemory).toEqual([]);
});

test("a billed draft is its account's alone, and no id or number of drafts can spoil the stored owners", async () => {
  const { host, save } = await startStudio();
  const refused = { ok: false, code: "session_unavailable" };
  await save(billed());
  // Without billing settings the save asks for a thread with no owner, and this one already has an
  // account.
  expect(await save(imageContext())).toMatchObject(refused);
  // The owner table doesn't take an id with a dot, so the save is refused before such an entry can
  // get in.
  expect(await save(billed("a.b"))).toMatchObject(refused);

  const [[identity, owner]] = Object.entries(host.velmoraMediaDraftOwners) as [[string, string]];
  // With the 9999 entries t0 to t9998 and the cat's own, the table holds 10,000. Saving "dog" adds
  // one more and pushes out the oldest, t0, so t1 comes first; saving "cat" again adds nothing.
  const others = Array.from({ length: 9999 }, (_, index) => [`["s","image","t${index}"]`, owner]);
  host.velmoraMediaDraftOwners = { ...Object.fromEntries(others), [identity]: owner };
  expect([(await save(billed("dog"))).ok, (await save(billed())).ok]).toEqual([true, true]);
  const kept = Object.keys(host.velmoraMediaDraftOwners);
  expect([kept.length, kept[0], kept.includes(identity)]).toEqual([10_000, '["s","image","t1"]', true]);
  // Now another owner is on record for the same target, and a single differing owner is enough to
  // refuse.
  host.velmoraMediaDraftOwners = { [identity]: "0".repeat(64) };
  expect(await save(billed())).toMatchObject(refused);
  await host.disconnectAccount();
  expect(await save(billed("dog"))).toMatchObject(refused);
});

test("a video draft with another source than its first is refused, not reported as saved", async () => {
  const { save } = await startStudio();
  const from = (messageId: string) => ({
    videoDraftSource: { kind: "assistant-message", sessionId: "chat", messageId } as const,
  });
  // An empty prompt is allowed here, because saving accepts an incomplete video draft.
  expect((await save(videoContext({ prompt: "" }), from("one"))).ok).toBe(true);
  expect((await save(videoContext(), from("two"))).ok).toBe(false);
  // A save that names no source skips the comparison of sources. Version 2 shows that the refused
  // save before it didn't count.
  expect(await save(videoContext())).toMatchObject({ context: { prompt: "Waves at dawn", contextVersion: 2 } });
});
