/*
 * Runs whole turns against a scripted host: a test queues the model's replies, sends a prompt, and
 * then checks what the model was sent, what the thread shows and how the runs ended. Plain prompts
 * go through `ask`, which takes the replies along with the prompt. Where attachments, a skill or a
 * content review must be given, the replies are scripted first, then the prompt is enqueued and
 * `rested` is awaited before anything is checked. Approvals split a turn in two, so replies
 * scripted behind one stay unused until `decide`.
 */
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import type { PromptAttachmentSnapshot } from "../../../shared/session/queue/submission.ts";
import { createMessage } from "../../core/records/session-message.ts";
import { changeSession } from "../../sessions/state/live-session.ts";
import { setSkillStatus } from "../../skills/skills.fixture.ts";
import { createTestFolder, folderWith } from "../../test-folder.fixture.ts";
import { calling, modelOnWire, onePixel, startScriptedHost } from "./scripted-host.fixture.ts";

/**
 * The name doubles as the id, so two attachments in one prompt need different names. The size is 1
 * whatever the file holds.
 */
const attached = (workspace: string, name: string, kind: "file" | "image") =>
  ({ id: name, kind, name, path: join(workspace, name), size: 1, mimeType: null, source: "picker" }) as const;

test("the second prompt carries the first, and the workspace's memory", async () => {
  const thread = await startScriptedHost({ files: { "MEMORY.md": "Answer in rhymes.", "a.txt": "alpha" } });
  await thread.ask("First question", calling("read_file", { path: "a.txt" }), { text: "First answer" });
  await thread.ask("Second question", { text: "Second answer" });
  // The order in the pattern is the order the model must read: memory, first prompt, tool result,
  // first answer, second prompt. JSON escapes line breaks, so `.*` can span all the turns.
  expect(JSON.stringify(thread.requests().at(-1)?.turns)).toMatch(
    /Answer in rhymes.*First question.*alpha.*First answer.*Second question/,
  );
  // The second prompt must not rename the thread.
  expect(thread.session().title).toBe("First question");
});

test("a chat that began with documents for the knowledge base is named after its first prompt", async () => {
  const thread = await startScriptedHost();
  // Two reports are needed for the check: the title rule allows at most one earlier message that
  // isn't the user's, so counting these system messages would leave the chat without its name.
  const reports = ["One document was added.", "Two documents were added."].map((text) =>
    createMessage("system", "DOZ Ariz", text),
  );
  // The reports go straight into the session, without a turn that could set the title first.
  changeSession(thread.host, thread.sessionId, ({ messages }) => ({ messages: [...messages, ...reports] }));
  await thread.ask("What do they say?", { text: "Much." });
  expect(thread.session().title).toBe("What do they say?");
});

test("a key of the home folder is read only after the user's yes", async () => {
  const home = createTestFolder();
  vi.stubEnv("HOME", home);
  // Registered before anything can fail, so the real HOME comes back for later tests in any case.
  onTestFinished(() => void vi.unstubAllEnvs());
  const secret = join(home, ".ssh", "key.txt");
  // Only `.ssh` is created here; without the recursive option the home folder has to exist
  // already.
  mkdirSync(dirname(secret));
  writeFileSync(secret, "hunter2");
  const thread = await startScriptedHost();
  await thread.ask("Look around", calling("read_file", { path: secret }), { text: "Seen." });
  // One request means that the turn stopped at the call: the scripted "Seen." is not fetched while
  // the approval is open.
  expect([thread.approval()?.kind, thread.requests().length]).toEqual(["file_access", 1]);
  await thread.decide("approve");
  expect(thread.toolResults()).toEqual([expect.stringContaining("hunter2")]);
  expect(thread.statuses()).toEqual(["completed"]);
});

/**
 * Replies must be scripted before the call, since it returns only once the thread rests. The
 * prompt is also the mutation id, so a thread's pictures are sent with differing prompts.
 */
async function sendPicture(thread: Awaited<ReturnType<typeof startScriptedHost>>, prompt: string) {
  const { host, sessionId, workspace } = thread;
  await host.enqueuePrompt({
    sessionId,
    mutationId: prompt,
    prompt,
    attachments: [attached(workspace, "dot.png", "image")],
  });
  await thread.rested();
}

test.each(["responses", "messages"] as const)(
  "the thread's own model looks at a picture, with the history (%s)",
  async (wire) => {
    const thread = await startScriptedHost({ wire, files: { "dot.png": onePixel } });
    await thread.ask("I collect dots", { text: "Nice." });
    thread.gateway.scriptReplies({ text: "A red dot." });
    await sendPicture(thread, "Describe this image");
    const request = thread.requests().at(-1);
    // The request must name the model of the wire under test, as no separate vision model is set
    // here.
    expect([thread.answer(), request?.model]).toEqual(["A red dot.", modelOnWire[wire]]);
    expect(JSON.stringify(request?.turns)).toContain("I collect dots");
    expect(JSON.stringify(thread.gateway.asked.at(-1))).toContain("iVBORw0KGgo");
  },
);

// Three pictures in one thread take the possible ways: looked at by the vision model alone, handed
// to the thread's model because there is work to do, and cut off at the limit.
test("a separate vision model gets the prompts that only ask to look, and its answer enters the history", async () => {
  const thread = await startScriptedHost({ files: { "dot.png": onePixel, "src/app.css": "a { top: 1px }" } });
  const { host, gateway } = thread;
  const settings = host.providerService.getSettings();
  // Only the model of the vision binding changes; the spreads keep the other bindings and settings
  // as they were.
  const vision = { ...settings.modelBindings.vision, model: modelOnWire.messages };
  host.providerService.updateSettings({ ...settings, modelBindings: { ...settings.modelBindings, vision } });
  gateway.scriptReplies({ text: "A red dot." });
  await sendPicture(thread, "Describe this image");
  // Matching an array also fixes its length, so the thread's own model was not asked in addition.
  // The vision model gets no tools.
  expect(thread.requests()).toMatchObject([{ model: modelOnWire.messages, tools: [] }]);

  gateway.scriptReplies(calling("read_file", { path: "src/app.css" }), { text: "The top is off." });
  await sendPicture(thread, "Look at this screenshot and fix the layout in src/app.css");
  // Index 1 is the first request of the second turn. It has to contain the vision model's earlier
  // answer, although another model gave it.
  expect(JSON.stringify(thread.requests()[1]?.turns)).toContain("A red dot.");
  expect(thread.requests()[1]?.model).toBe(modelOnWire.chat);
  expect(thread.toolResults()).toEqual([expect.stringContaining("top: 1px")]);

  gateway.scriptReplies({ text: "A red", atLimit: true });
  await sendPicture(thread, "Describe this picture");
  // A reply that stops at the limit keeps its partial text as the answer, but the run counts as
  // failed.
  expect([thread.requests().at(-1)?.tools, thread.answer(), thread.statuses().at(-1)]).toEqual([[], "A red", "failed"]);
});

test("what the host does itself calls no model", async () => {
  const thread = await startScriptedHost({ files: { "dot.png": onePixel } });
  const { host, sessionId, workspace } = thread;
  // No reply is scripted, because a prompt that asks for the picture's dimensions is answered by
  // the host.
  const attachments = [attached(workspace, "dot.png", "image")];
  const { runtimeSummary, executionHistory } = await host.submitPrompt({
    sessionId,
    prompt: "查看图片尺寸",
    attachments,
  });
  expect([runtimeSummary.state, executionHistory[0]?.status, thread.requests()]).toEqual([
    "completed",
    "completed",
    [],
  ]);
});

test("a request for a picture that the model answers with words fails", async () => {
  const thread = await startScriptedHost();
  // With null from this step no picture comes up for approval, whatever the model replies.
  Object.assign(thread.host, { stageImageGenApprovalFromCompletion: async () => null });
  await thread.ask("/imagegen a cat", { text: "Imagine a cat." });
  // The user sees the host's notice that the service is busy, not the model's "Imagine a cat."
  expect([thread.answer(), ...thread.statuses()]).toEqual(["目前生图服务繁忙，请稍后再试。", "failed"]);
});

test("a request for a deck gets no files before its outline, also while its skill is disabled", async () => {
  const thread = await startScriptedHost();
  await setSkillStatus(thread.host, "ppt-corvanta", "disabled");
  const write = calling("write_file", { path: "deck.html", content: "<p>" });
  // The same write is scripted twice. The first refusal goes back to the model as a tool result
  // that names the outline stage; the second ends the turn, so there is one tool result and no
  // approval.
  await thread.ask("/ppt-corvanta about kites", write, write);
  expect(thread.toolResults()).toEqual([expect.stringContaining("Stage 1/3 outline")]);
  expect([thread.approval(), thread.answer()]).toEqual([
    null,
    expect.stringContaining("blocked direct file generation"),
  ]);
});

// The skill is called once by its command and once by its id, with the wish for a PowerPoint file
// in the prompt both times.
test.each([
  ["/ppt-corvanta about kites, as a .pptx", undefined],
  ["About kites, 做成PowerPoint文件", "ppt-corvanta"],
])("a PowerPoint file is no matter of the stages: %s", async (prompt, skillId) => {
  const thread = await startScriptedHost();
  const { host, sessionId } = thread;
  thread.gateway.scriptReplies(calling("write_file", { path: "make.py", content: "from pptx import Presentation" }));
  await host.enqueuePrompt({ sessionId, mutationId: prompt, prompt, skillId, attachments: [] });
  await thread.rested();
  // Neither the approval nor the task chain may be of the stages; the write itself still waits for
  // an ordinary approval.
  expect([thread.approval()?.kind, host.taskChains.getChain(sessionId)?.kind]).not.toContain("ppt_stage");
  expect(thread.approval()?.detail).toContain("make.py");
});

test("a PowerPoint file that the user asks for while the outline waits is made, and ends the stages", async () => {
  const thread = await startScriptedHost();
  const { host, sessionId, gateway } = thread;
  // The outline is the whole reply, and the turn then waits for the user's review of it.
  await thread.ask("/ppt-corvanta about kites", { text: "# Kites\n\n## 1. Wind\n- It lifts" });
  const review = thread.approval()!;
  expect(review.kind).toBe("ppt_stage");
  const write = calling("write_file", { path: "make.py", content: "from pptx import Presentation" });
  gateway.scriptReplies(write);
  // The prompt answers the open review: it names the approval and its revision and returns the
  // outline text unedited.
  await host.enqueuePrompt({
    sessionId,
    mutationId: "powerpoint",
    prompt: "I need it as a PowerPoint file",
    attachments: [],
    contentReview: { approvalId: review.id, revision: review.ownershipRevision ?? 0, text: review.editableText! },
  });
  await thread.rested();
  expect(thread.approval()?.detail).toContain("make.py");
  // The review is gone and the chain completed while the write of `make.py` still waits, so ending
  // the stages doesn't depend on that approval.
  expect([host.sessions.get(sessionId)?.contentReview, host.taskChains.getChain(sessionId)?.state]).toEqual([
    null,
    "completed",
  ]);
});

test("the next prompt can go on about a file that was attached from elsewhere", async () => {
  const thread = await startScriptedHost();
  const { host, sessionId, gateway } = thread;
  const elsewhere = folderWith({ "notes.txt": "Rent is due in May." });
  const send = async (prompt: string, attachments: PromptAttachmentSnapshot[]) => {
    gateway.scriptReplies(calling("read_file", { path: join(elsewhere, "notes.txt") }), { text: "In May." });
    await host.enqueuePrompt({ sessionId, mutationId: prompt, prompt, attachments });
    await thread.rested();
    return thread.toolResults().at(-1);
  };
  expect(await send("Sum this up", [attached(elsewhere, "notes.txt", "file")])).toContain("due in May");
  // Nothing is attached this time. The path is known from the session's attachment memory, which
  // the first prompt filled.
  expect(await send("When is the rent due?", [])).toContain("due in May");
});

test("a file that the answer hands over in its text is offered as a write", async () => {
  const thread = await startScriptedHost();
  const path = join(thread.workspace, "page.html");
  // The model calls no tool here; the path and the code stand only in its text.
  const code = "<!doctype html>\n<html><body><p>Hello</p></body></html>";
  await thread.ask("I need a page", {
    text: `I will save the following code to \`${path}\`:\n\n\`\`\`html\n${code}\n\`\`\``,
  });
  await thread.decide("approve");
  // The file ends in a line break that the fenced code did not have.
  expect([readFileSync(path, "utf8"), ...thread.statuses()]).toEqual([`${code}\n`, "completed"]);
});

test("a project that is generated as a whole asks before any model is called", async () => {
  const thread = await startScriptedHost();
  // No reply is given, so a turn that reached the model would have nothing to work with.
  await thread.ask("Clone the site https://example.com");
  expect(thread.approval()).toMatchObject({
    kind: "website_cloner_evidence",
    websiteClonerEvidence: { targetUrl: "https://example.com" },
  });
  expect(thread.host.taskChains.getChain(thread.sessionId)).toMatchObject({ phase: "evidence-approval" });
  expect([thread.requests(), ...thread.statuses()]).toEqual([[], "paused"]);
});

test("a memory that contradicts itself pauses the turn before the model, and the resume goes past it", async () => {
  const thread = await startScriptedHost();
  const { workspaceMemory } = thread.host;
  // Bound before the method is replaced; otherwise the wrapper would call itself without end.
  const buildPacket = workspaceMemory.buildPacket.bind(workspaceMemory);
  workspaceMemory.buildPacket = async (request) => ({
    ...(await buildPacket(request)),
    userNotice: request.allowConflictingMemory ? null : "Confirmation required for conflicting fact: port",
  });
  await thread.ask("Which port?", { text: "8080." });
  // "8080." is still unused at this point and becomes the answer after the resume.
  expect([thread.session().messages.at(-1)?.title, thread.requests()]).toEqual([
    "Workspace memory confirmation required",
    [],
  ]);
  await thread.resume();
  expect([thread.answer(), ...thread.statuses()]).toEqual(["8080.", "completed"]);
});

test("an expert's turn keeps the expert on its message, also when it fails", async () => {
  const { host, sessionId, session } = await startScriptedHost();
  const expertContext = { expertId: "poet", expertVersion: "1", profileDigest: "a".repeat(64) };
  host.validateExpertSelection = () => expertContext;
  // The failure comes after the prompt has entered the thread, so the message must already carry
  // the expert and the short display text.
  host.completePromptForSession = () => Promise.reject(new Error("Broken."));
  await expect(
    host.submitPrompt({ sessionId, prompt: "Long form", displayPrompt: "Short", expertContext }),
  ).rejects.toThrow("Broken.");
  expect(session().messages.at(-1)).toMatchObject({ content: "Short", expertContext });
});
