/*
 * Checks the decisions of the handoffs and one way into the studio. Small builders make threads,
 * messages and galleries, which go straight into the resolvers without a page or a server. Most
 * refusals are compared by their Chinese wording, so a change in the texts has to be made here as
 * well. The way into the studio runs against a fake panel.
 */
import { expect, test, vi } from "vitest";
import { CHARGED_WITHOUT_IMAGE } from "../../../../shared/media/generation.ts";
import { imageContext, proposalFor, videoContext } from "../../../../shared/media/revision/contexts.fixture.ts";
import type { PromptCorvantaRevisionContext } from "../../../../shared/media/revision/records.ts";
import { isVideoCreationRequest } from "../../../../shared/media/video-turn.ts";
import type { GalleryItem, MessageBlock } from "../../../../shared/session/message-block.ts";
import type { Session, SessionMessage } from "../../../../shared/session/session.ts";
import { creativeCategories } from "../../../composer/starter/catalog/creative.ts";
import { filmPrompts } from "../../../composer/starter/catalog/lookups.ts";
import type { StudioPanel } from "../panel.ts";
import { createChatTargets } from "./chat-target.ts";
import { resolvePromptCorvantaComposerAction } from "./gallery-target.ts";
import {
  isKnownVideoStarterReply,
  isOperationalRefusal,
  resolvePromptCorvantaMessageVideoDraft,
} from "./message-to-video.ts";
import { openContinuation } from "./open-in-studio.ts";
import { legacyPromptCorvantaRevisionProposal, resolvePromptCorvantaComposerRevision } from "./revision-target.ts";

/**
 * The blocks are left out when none are passed, so a plain reply has no such member, as opposed to
 * an empty list.
 */
const message = (
  id: string,
  role: SessionMessage["role"],
  content: string,
  blocks?: MessageBlock[],
): SessionMessage => ({
  ...{ id, role, content, title: "", timestampLabel: "" },
  ...(blocks && { blocks }),
});

/**
 * The cast allows a thread with only the members that a test needs. Code that reads further
 * members finds them undefined here.
 */
const threadOf = (messages: SessionMessage[], members: Partial<Session> = {}) =>
  ({ id: "chat", messages, ...members }) as Session;

const gallery = (items: GalleryItem[]): MessageBlock => ({ kind: "image_gallery", galleryId: "g", items });
/**
 * The changes are spread last and replace whole members: a new promptCorvanta drops the given task
 * id instead of merging with it.
 */
const picture = (id: string, taskId: string, changes: Partial<GalleryItem> = {}): GalleryItem => ({
  ...{ id, path: `/${id}.png`, status: "completed", promptCorvanta: { taskId } },
  ...changes,
});

/**
 * Asks for a video script, so that a reply after it passes the subject check and the later checks
 * decide.
 */
const request = message("ask", "user", "为新款咖啡写一个 30 秒的视频脚本");
/**
 * A system message counts as a public reply only with both: a shell command that ended with 0 and
 * a Markdown file that was created or updated. The upper-case ending shows that the case of the
 * extension is ignored.
 */
const written: MessageBlock[] = [
  { kind: "shell", command: "", output: "", status: "completed", exitCode: 0 },
  { kind: "artifact", path: "/plan.MD", artifactKind: "created", added: 1, removed: 0 },
];

// The last column is null where a draft is expected, otherwise a fragment of the refusal. The
// gallery row also has Markdown words, which shows that a gallery rules a reply out whatever else
// it holds.
test.each<[string, SessionMessage, string | null]>([
  ["a plan", message("reply", "assistant", " 镜头一：晨光 "), null],
  ["a file that the turn wrote", message("reply", "system", "done", written), null],
  [
    "a failed command",
    message("reply", "system", "done", [{ ...written[0]!, exitCode: 1 } as MessageBlock, written[1]!]),
    "公开回复",
  ],
  ["a gallery", message("reply", "assistant", "镜头", [{ kind: "markdown", text: "镜头" }, gallery([])]), "公开回复"],
  ["blocks without words", message("reply", "assistant", "镜头", [{ kind: "markdown", text: " " }]), "公开回复"],
  [
    "a refusal of the system",
    message("reply", "assistant", "当前环境由 Host 统一管理，已拦截直接使用 pip"),
    "权限或运行时",
  ],
])("%s as the start of a film", (_, reply, refusal) => {
  const draft = resolvePromptCorvantaMessageVideoDraft({
    session: threadOf([request, reply]),
    messageId: "reply",
    completed: true,
  });
  // The prompt has to equal the content with its outer spaces, as in the first row: trimming
  // serves the checks, not the draft.
  if (refusal) expect(draft).toMatchObject({ kind: "error", message: expect.stringContaining(refusal) });
  else expect(draft).toMatchObject({ kind: "video-draft", prompt: reply.content, source: { messageId: "reply" } });
});

// The order of the refusals matters. The unfinished reply is also about the weather, yet it is
// refused as unfinished, since that check comes before the one for the subject.
test("a reply that isn't finished, or has another subject, starts no film", () => {
  const session = threadOf([message("ask", "user", "今天天气怎么样"), message("reply", "assistant", "晴")]);
  const ask = (completed: boolean, messageId = "reply") =>
    resolvePromptCorvantaMessageVideoDraft({ session, messageId, completed });
  expect([ask(true, "gone"), ask(false), ask(true)]).toMatchObject([
    { message: "原回复已删除或不可用，请返回会话后重试。" },
    { message: "这条回复尚未完成，请等待回复结束后再制作。" },
    { message: "这条回复不属于视频创作任务，请选择视频方案。" },
  ]);
  // The pattern allows up to 80 characters between the two parts, so 81 are one too many and the
  // text isn't taken for a refusal.
  expect(isOperationalRefusal(`无法执行${"这".repeat(81)}命令`)).toBe(false);
});

test("a film idea of the starter leads to the studio in every language or in none", () => {
  const ideas = creativeCategories.find(({ id }) => id === "film")!.examples;
  // The answers for one idea shrink to their distinct values: one entry if its prompts agree, two
  // if some lead to the studio and others don't.
  const languages = ideas.map((idea) => [...new Set(idea.everyPrompt().map(isVideoCreationRequest))]);
  // Reads the first answer of each idea. The count has to be changed when the catalog gains or
  // loses such an idea.
  expect(languages.filter(([leads]) => leads)).toHaveLength(5);
  expect(languages.filter((answers) => answers.length > 1)).toEqual([]);
});

// The thread ends with a message of the user, where the search for later replies stops.
test("only the last usable reply to one of the starter's film ideas is shown at once", () => {
  // Needs an idea without a numbered list of its own, or the mark appended below would fall behind
  // the cut and the opening would still match.
  const idea = filmPrompts().find((prompt) => prompt.includes("分镜"))!;
  const thread = (prompt: string, ...replies: string[]) =>
    threadOf([
      message("ask", "user", prompt),
      ...replies.map((content, index) => message(`reply-${index}`, "assistant", content)),
      message("next", "user", "谢谢"),
    ]);
  const known = (session: Session, id: string) => isKnownVideoStarterReply(session, id);
  // The list is cut off at the white space before "1.", so the filled-in prompt still has the
  // opening of the idea.
  const two = thread(`${idea}\n1. 我的城市是武汉`, "方案一", "方案二");
  // The first reply loses to the second, which could be filmed too. The added exclamation mark
  // makes the opening differ, and the lookup wants an exact match.
  expect([known(two, "reply-0"), known(two, "reply-1"), known(thread(`${idea}！`, "方案"), "reply-0")]).toEqual([
    false,
    true,
    false,
  ]);
  // A later reply that can't be filmed doesn't count.
  expect(known(thread(idea, "方案一", "此动作超出当前允许范围"), "reply-0")).toBe(true);
});

// The changes apply to the picture, the gallery id to the request. A task id of one space is empty
// after trimming and counts as none.
test.each([
  ["its task", {}, "g", { kind: "image", selector: { mediaType: "image", taskId: "cat", jobId: null } }],
  ["another gallery", {}, "gone", { message: "未找到所选结果，请返回会话后重试。" }],
  ["a deleted thread", { sessionId: "gone" }, "g", { message: "原会话已删除或不可用，请在当前会话中重新开始调整。" }],
  ["no task", { promptCorvanta: { taskId: " " } }, "g", { message: "所选结果缺少调整标识，请重新生成后重试。" }],
])("a result of a chat with %s", (_, changes, galleryId, expected) => {
  // The spaces around the id have to be gone from the selector that comes back.
  const items = [picture("one", " cat ", changes)];
  const galleries = [{ id: "g", kind: "image" as const, items }];
  expect(
    resolvePromptCorvantaComposerAction({ galleries, galleryId, resultId: "one", availableSessionIds: ["chat"] }),
  ).toMatchObject(expected);
});

/**
 * Builds a thread whose one stored target holds the given context and a proposal for it. Both
 * galleries show the task "cat", so a test can tell the latest result from an older one. The
 * members come last and can replace the file list.
 */
function threadWith(context: PromptCorvantaRevisionContext, status: "current" | "stale" = "current", members = {}) {
  const proposal = proposalFor(context, { prompt: "A dog" });
  const target = { context, iterations: [], proposal: { status, proposal } };
  const isImage = context.mediaType === "image";
  const session = threadOf(
    [
      message("old", "assistant", "", [gallery([picture("old", "cat")])]),
      message("new", "assistant", "", [gallery([picture("new", "cat")])]),
    ],
    {
      promptCorvantaRevisionContext: {
        schemaVersion: 1,
        imageTasks: isImage ? { [context.taskId]: target } : {},
        videoJobs: isImage ? {} : { [context.jobId]: target },
      },
      attachmentMemory: context.references.map(({ id }) => ({
        id,
        path: `/${id}`,
        name: id,
      })) as Session["attachmentMemory"],
      ...members,
    },
  );
  return { session, proposal };
}

// The picture "new" has to win over "old" although both belong to the task, and the path of the
// reference comes from the thread's attachments, not from the context.
test("a revision finds its task, the latest result and its files", () => {
  const references = [{ id: "ref", name: "a.png", kind: "image", role: "style" }] as const;
  const context = imageContext({ sessionId: "chat", taskId: "cat", references: [...references] });
  const { session, proposal } = threadWith(context);
  expect(resolvePromptCorvantaComposerRevision(session, proposal)).toMatchObject({
    kind: "image",
    sourceResult: { id: "new" },
    referenceImages: [{ id: "ref", path: "/ref", role: "style", dataUrl: null }],
  });
  const stale = threadWith(context, "stale");
  // The context still names the reference, but no file has its id any more.
  const withoutFiles = threadWith(context, "current", { attachmentMemory: [] });
  // Each case breaks one thing, in the order of the checks: the thread, the task, the state of the
  // proposal, the files.
  expect([
    resolvePromptCorvantaComposerRevision(undefined, proposal),
    resolvePromptCorvantaComposerRevision(session, { ...proposal, taskId: "dog" }),
    resolvePromptCorvantaComposerRevision(stale.session, stale.proposal),
    resolvePromptCorvantaComposerRevision(withoutFiles.session, withoutFiles.proposal),
  ]).toMatchObject([
    { message: "原线程已删除或不可用，无法打开这份修订。" },
    { message: "这份修订对应的任务已不可用，请重新选择生成结果。" },
    { message: "这份修订对应的 Prompt 已变化，请重新生成修订。" },
    { message: "这份修订的参考素材已不可用，请重新添加后调整。" },
  ]);
  // The galleries of this thread hold images only, so a video job finds no source result, and an
  // empty reference list gives null.
  const film = threadWith(videoContext({ sessionId: "chat", jobId: "sea", references: [] }));
  expect(resolvePromptCorvantaComposerRevision(film.session, film.proposal)).toMatchObject({
    kind: "video",
    sourceResult: null,
    reference: null,
  });
});

// The stored proposal has the prompt "A dog". Both replies contain it, but only the last one with
// the title may claim it; "A cat" quotes no proposal.
test("an older thread's revision is found by the prompt that the latest reply quotes", () => {
  const { session, proposal } = threadWith(imageContext({ sessionId: "chat", taskId: "cat", references: [] }));
  const reply = (id: string, content: string) => ({ ...message(id, "assistant", content), title: "Prompt Corvanta" });
  const replies = [reply("first", "A dog"), reply("last", "建议：A dog")];
  const older = { ...session, messages: replies };
  expect(replies.map((one) => legacyPromptCorvantaRevisionProposal(older, one))).toEqual([null, proposal]);
  expect(
    legacyPromptCorvantaRevisionProposal({ ...older, messages: [reply("last", "A cat")] }, reply("last", "A cat")),
  ).toBeNull();
});

test("a revision asked for in a chat means the result adjusted last, until there is a newer one", () => {
  const { session } = threadWith(imageContext({ sessionId: "chat", taskId: "cat" }));
  // Stores "cat" and "dog" as known tasks, whatever the messages show. The dog has no proposal,
  // since a result can be adjusted before anything was proposed for it.
  const withTasks = (messages: SessionMessage[]): Session => {
    const { cat } = session.promptCorvantaRevisionContext!.imageTasks as Record<string, { context: object }>;
    const dog = { ...cat, context: { ...cat!.context, taskId: "dog" }, proposal: undefined };
    return {
      ...session,
      messages,
      promptCorvantaRevisionContext: { schemaVersion: 1, imageTasks: { cat, dog }, videoJobs: {} },
    };
  };
  const [cat, dog] = ["cat", "dog"].map((id) => message(id, "assistant", "", [gallery([picture(id, id)])]));
  // Two tasks in one gallery leave open which is meant, so the answer is undefined rather than a
  // guess or an older gallery.
  const both = message("both", "assistant", "", [gallery([picture("1", "cat"), picture("2", "dog")])]);
  const targets = createChatTargets();
  const ask = (messages: SessionMessage[], prompt = "/prompt-corvanta warmer") =>
    targets.targetOf(prompt, withTasks(messages))?.taskId;

  // The third prompt fails on the letter after the command: the pattern allows no word character
  // or hyphen there.
  expect([ask([cat!, dog!]), ask([cat!, both]), ask([cat!, dog!], "/prompt-corvantas")]).toEqual([
    "dog",
    undefined,
    undefined,
  ]);
  // The choice is made while "dog" is the latest, and it holds as long as that stays so.
  targets.choose(withTasks([cat!, dog!]), { mediaType: "image", taskId: "cat", jobId: null });
  // Both answers are "cat", by different ways. In the first thread the choice still holds; in the
  // second the latest gallery has changed from "dog" to "cat", so the choice lapses and the
  // gallery decides.
  expect([ask([cat!, dog!]), ask([cat!, dog!, cat!])]).toEqual(["cat", "cat"]);
  // The latest gallery shows "bird", which isn't stored. Neither the old choice nor an earlier
  // gallery steps in.
  expect(ask([dog!, cat!, message("new", "assistant", "", [gallery([picture("3", "bird")])])])).toBeUndefined();
});

test("a paid picture that is missing from a chat leads to its result, not to a new order", async () => {
  const openResult = vi.fn(async () => true);
  // The fake panel has no studio, only what the way to an existing result uses. Its open function
  // has to resolve to something other than undefined, or the answer would be false.
  const panel = { load: async () => ({ openResult }), open: async () => ({}) } as unknown as StudioPanel;
  const info = { taskId: "task", batchId: "batch" };
  const missing = {
    id: "task",
    path: "",
    status: "failed",
    error: CHARGED_WITHOUT_IMAGE,
    promptCorvanta: info,
  } as const;
  expect(await openContinuation(panel, "image", { ...missing, sessionId: "chat" })).toBe(true);
  // The result is looked up by thread and batch; the task id isn't passed.
  expect(openResult).toHaveBeenCalledWith({ kind: "prompt-image-result", sessionId: "chat", batchId: "batch" });
});
