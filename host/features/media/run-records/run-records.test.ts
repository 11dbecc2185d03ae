/*
 * Covers the redaction of prompts, the division of a thread's record into generated and
 * ungenerated parts, and the checks before a direction is staged. The record test calls
 * sessionRecord on plain session objects, while the approval test goes through the host and
 * depends on the order of its requests.
 */
import { expect, test } from "vitest";
import { imageContext, proposalFor, videoContext } from "../../../../shared/media/revision/contexts.fixture.ts";
import { upsertPromptCorvantaRevisionTarget, withTarget } from "../../../../shared/media/targets/change-targets.ts";
import type { GalleryItem } from "../../../../shared/session/message-block.ts";
import { createMessage } from "../../../core/records/session-message.ts";
import { addTestSession, createTestHost } from "../../../test-host.fixture.ts";
import { redactPrompt } from "./redact-secrets.ts";
import { sessionRecord } from "./session-record.ts";

/**
 * Its task is "cat", like that of the gallery items below, so draft and items meet in one target.
 */
const context = imageContext();
/**
 * Each argument changes members of the same finished cat item, and the items of one call share a
 * gallery.
 */
const gallery = (...items: Partial<GalleryItem>[]) => {
  const made = {
    id: "cat",
    path: "C:\\art\\cat.png",
    status: "completed",
    promptCorvanta: { taskId: "cat", batchId: "b1" },
  } as const;
  return createMessage("assistant", "", "", [
    { kind: "image_gallery", galleryId: "g", items: items.map((item) => ({ ...made, ...item })) },
  ]);
};

// The separator becomes "=" and the key word keeps its case. In the JSON row the match takes in
// the quote after the key, so only the opening one remains. In the Chinese row the full-width
// comma ends the ASCII value, and 花园 isn't ASCII, so it stays.
test.each([
  ["PASSWORD: hunter2, then", "PASSWORD=[redacted], then"],
  ["capi-key = abc;x", "capi-key=[redacted];x"],
  ["token: Bearer abcdefghijklmnop", "token=[redacted] [redacted-token]"],
  ["OPENAI_API_KEY=abc access_token:\tabc", "OPENAI_API_KEY=[redacted] access_token=[redacted]"],
  ['{"password": "two words"}', '{"password=[redacted]}'],
  ["password：hunter2，标题是 secret：花园", "password=[redacted]，标题是 secret：花园"],
  ["a secret garden, sk-or-v1-abcdefghijkl", "a secret garden, [redacted-api-key]"],
])("%s is stored as %s", (text, stored) => {
  expect(redactPrompt(text)).toBe(stored);
});

test("a record keeps what was generated apart from what was only drafted or proposed", () => {
  const empty = addTestSession(createTestHost(), context.sessionId);
  expect(sessionRecord(empty)).toBeNull();
  const proposal = { status: "current", proposal: proposalFor(context, { prompt: "Dusk password=x" }) } as const;
  const drafted = withTarget(empty, { context, iterations: [], proposal });
  // The first two items agree in batch, id and path, so the later prompt "First cat" replaces
  // "Old". The third names another thread and has to vanish.
  const messages = [
    gallery({ prompt: "Old" }),
    gallery({ prompt: "First cat" }, { id: "foreign", sessionId: "other" }),
  ];
  const { content, articleId } = sessionRecord({ ...drafted, messages })!;
  // With a single target the heading occurs once, which gives two parts.
  const [unmade, made] = content.split("## Generated Media Facts");
  expect(articleId).toBe(`40_AgentRuns/prompt-corvanta-session-${context.sessionId}`);
  // The s flag lets the dots cross lines, so the pattern also checks the order of draft, proposal
  // heading and redacted proposal.
  expect(unmade).toMatch(
    /\n## Prompt Corvanta image run: cat\n.*Draft Awaiting.*A cat at noon.*尚未生成.*Dusk password=\[redacted\]/s,
  );
  expect(made).toMatch(/- outputDirectory: C:\\art\n.*First cat.*- model: unknown/s);
  expect(made).not.toMatch(/Old|foreign|noon|Dusk/);
  // The last item now has the draft's prompt, so nothing waits for generation.
  expect(sessionRecord({ ...drafted, messages: [gallery({ prompt: context.prompt })] })?.content).not.toContain(
    "Draft Awaiting",
  );
});

test("a direction is put to the user, unless the request, its draft or another approval is in the way", async () => {
  const host = createTestHost();
  const unfinished = videoContext({ prompt: "" });
  for (const one of [context, unfinished]) {
    host.sessions.set(one.sessionId, upsertPromptCorvantaRevisionTarget(addTestSession(host, one.sessionId), one));
  }
  const confirmed = { intent: "remember_this_direction", confirmed: true, direction: "adjust_color" };
  const remember = (change = {}) =>
    host.rememberPromptCorvantaDirection({
      ...confirmed,
      sessionId: context.sessionId,
      mediaType: "image",
      taskId: "cat",
      jobId: null,
      ...change,
    });
  // One fault at a time: an extra member, no confirmation, an unknown direction, and an empty
  // string where null is required.
  for (const change of [{ more: 1 }, { confirmed: false }, { direction: "up" }, { jobId: "" }]) {
    await expect(remember(change)).rejects.toThrow("尚未确认或格式无效");
  }
  await expect(remember({ taskId: "dog" })).rejects.toThrow("所选 Prompt 草稿已不可用");
  const video = { sessionId: unfinished.sessionId, mediaType: "video", taskId: null, jobId: "sea" };
  // The target exists, but its empty prompt fails the strict check.
  await expect(remember(video)).rejects.toThrow("无法进入知识库审批");

  // No gallery shows the task, so "draft" stands where the batch id would be.
  expect((await remember()).pendingApproval).toMatchObject({
    knowledgeBase: { articleId: "40_AgentRuns/prompt-corvanta-image-draft-cat" },
    editableText: expect.stringMatching(/No generated output.*## 本次调整方向.*- 调整色彩/s),
  });
  // The approval staged just above blocks an identical request, so the successful one has to come
  // after the other refusals.
  await expect(remember()).rejects.toThrow("请先处理当前会话中等待确认的操作。");
});
