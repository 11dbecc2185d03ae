/*
 * Plays out chat turns on a scripted host and asks for the video handoff of their last reply. A
 * test first makes the turn happen, with scripted answers, approvals or attachments, and reads the
 * prompt and references that come back. It then spoils one condition at a time, in the session or
 * on disk, and checks which refusal follows. The steps inside a test build on each other, so their
 * order matters.
 */
import { randomUUID } from "node:crypto";
import { renameSync, symlinkSync, truncateSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { calling, onePixel, startScriptedHost } from "../../../agent/turn/scripted-host.fixture.ts";
import { changeSession } from "../../../sessions/state/live-session.ts";

const wish = "请帮我制作一个产品宣传视频";

async function startChat(files = {}) {
  const thread = await startScriptedHost({ files });
  // Aims at the latest assistant message at the time of the call, so a further turn moves the
  // target. The overrides are spread last and can replace either id.
  const handOff = (more = {}) =>
    thread.host.preparePromptCorvantaVideoHandoff({
      sessionId: thread.sessionId,
      messageId: thread.session().messages.findLast(({ role }) => role === "assistant")!.id,
      ...more,
    });
  // Folds the result into one string, so that an assertion can check the code, the message or
  // both. A handoff that succeeds reads "none" and fails such an assertion.
  const refusal = async (more = {}) => {
    const result = await handOff(more);
    return result.ok ? "none" : `${result.code}: ${result.message}`;
  };
  return { ...thread, handOff, refusal };
}

test("a finished storyboard becomes the prompt, and nothing else does", async () => {
  const chat = await startChat();
  await chat.ask(wish, { text: "镜头一：清晨的海面。" });
  expect(await chat.handOff()).toMatchObject({
    source: { kind: "assistant-message" },
    prompt: "镜头一：清晨的海面。",
    references: [],
  });
  expect(await chat.refusal({ sessionId: "gone" })).toContain("原会话或回复已不可用");
  expect(await chat.refusal({ messageId: chat.session().messages.find(({ role }) => role === "user")?.id })).toContain(
    "请选择已完成的",
  );
  expect(await chat.refusal({ artifactPath: join(chat.workspace, "plan.md") })).toContain("没有本轮成功写入证据");

  // The reply's text is complete, but no later prompt follows it, so an active session still
  // counts as working on this turn.
  changeSession(chat.host, chat.sessionId, () => ({ lifecycleState: "active" }));
  expect(await chat.refusal()).toContain("尚未完成");
  await chat.ask("今天天气如何", { text: "晴。" });
  expect(await chat.refusal()).toContain("不属于视频创作任务");
});

test("of several plans that the turn wrote the user chooses one, which has to be a plain text of the workspace", async () => {
  const chat = await startChat();
  const write = (path: string) => calling("write_file", { path, content: `# ${path}\n` });
  await chat.ask(`${wish}，把方案保存为文件`, write("plans/a.md"), write("plans/b.md"), { text: "写好了。" });
  // Approvals come one after another, so the loop goes on until no write waits for a decision.
  while (chat.approval()) await chat.decide("approve");

  const artifactPath = join(chat.workspace, "plans", "a.md");
  expect(await chat.handOff()).toMatchObject({
    code: "artifact_selection_required",
    artifactChoices: expect.arrayContaining([{ path: artifactPath, name: "a.md" }]),
  });
  expect(await chat.handOff({ artifactPath })).toMatchObject({
    source: { kind: "assistant-artifact", artifactPath },
    prompt: "# plans/a.md\n",
  });

  // Each content fails for its own reason: a NUL character, nothing but white space, too many
  // characters, and bytes that aren't UTF-8. The 100,001 letters are far below the limit of
  // 400,000 bytes, so the limit on the decoded text has to catch them.
  for (const content of ["a\0b", " ", "a".repeat(100_001), Buffer.from([0xff, 0x41])]) {
    writeFileSync(artifactPath, content);
    expect(await chat.refusal({ artifactPath })).toContain("artifact_unavailable: 方案 MD");
  }
  // The content is usable again, and the old path still leads to it through the link. The refusal
  // can thus only come from the link.
  writeFileSync(artifactPath, "fine");
  renameSync(join(chat.workspace, "plans"), join(chat.workspace, "moved"));
  symlinkSync(join(chat.workspace, "moved"), join(chat.workspace, "plans"), "junction");
  expect(await chat.refusal({ artifactPath })).toContain("artifact_unavailable: 方案 MD");
});

test("the turn's pictures become references while they are what their names say", async () => {
  const chat = await startChat({ "a.png": onePixel, "b.png": onePixel, "c.png": onePixel, "notes.txt": "text" });
  const at = (name: string) => join(chat.workspace, name);
  const attachments = ["a.png", "b.png", "c.png", "notes.txt"].map((name, index) => ({
    id: `attached-${index}`,
    name,
    path: at(name),
    source: "picker" as const,
    size: null,
    ...(index < 3 ? ({ kind: "image", mimeType: "image/png" } as const) : ({ kind: "file", mimeType: null } as const)),
  }));
  // The text file is attached along with the pictures but must be passed over silently: three
  // references come back, not four and not an error.
  await chat.host.enqueuePrompt({ sessionId: chat.sessionId, mutationId: randomUUID(), prompt: wish, attachments });
  await chat.rested();
  expect(await chat.handOff()).toMatchObject({
    references: [{ id: "attached-0", path: at("a.png"), role: "reference_image", size: onePixel.length }, {}, {}],
  });

  // Truncating to a greater length pads the files with zeros and keeps their first bytes, so they
  // still pass as PNG. Three times 22 MiB is 66 MiB, just over the limit.
  for (const name of ["a.png", "b.png", "c.png"]) truncateSync(at(name), 22 * 1024 * 1024);
  expect(await chat.refusal()).toContain("总大小超过 64 MiB");
  // These are the first bytes of a JPEG under a PNG name. The file is tiny now, so the total is
  // back under the limit as well.
  writeFileSync(at("a.png"), Buffer.from([0xff, 0xd8, 0xff, 0xe0]));
  expect(await chat.refusal()).toContain("内容与文件类型不匹配");
  // The failure underneath is in English, so the user gets the general sentence instead. The exact
  // comparison shows that nothing of the original leaks into it.
  renameSync(at("a.png"), at("gone.png"));
  expect(await chat.refusal()).toBe("reference_unavailable: 本轮参考图片已不可用，请重新添加后重试。");
});
