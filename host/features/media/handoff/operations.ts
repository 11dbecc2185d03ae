/*
 * Decides whether a chat reply can be turned into a video order and collects what the order needs.
 * The checks run from cheap to costly: the session and message, the state and subject of the turn,
 * the choice of a plan, and only then the files on disk. The first check that fails ends the work
 * with a refusal, which is returned and not thrown, so the caller can show its message. The turn's
 * id, found on the way, ties the plan files and the pictures to the same prompt.
 */
import { basename } from "node:path";
import type {
  HandoffFailure,
  PromptCorvantaVideoHandoff,
  VideoHandoffRequest,
} from "../../../../shared/media/feed-media.ts";
import { isPromptCorvantaVideoCreationTurn } from "../../../../shared/media/video-turn.ts";
import { isNonBlank } from "../../../../shared/rules.ts";
import type { Session, SessionMessage } from "../../../../shared/session/session.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { isSamePath } from "./real-files.ts";
import { isSafeId, turnReferences } from "./turn-images.ts";
import { readMarkdown, writtenMarkdownFiles } from "./written-markdown.ts";

const refuse = (code: HandoffFailure["code"], message: string): HandoffFailure => ({ ok: false, code, message });

/** Makes the prompt and the references of a video from a finished reply, or from the plan that its turn wrote. */
export async function preparePromptCorvantaVideoHandoff(
  host: CorvantaBackendHost,
  request: VideoHandoffRequest | undefined,
): Promise<PromptCorvantaVideoHandoff> {
  const { sessionId, messageId, artifactPath } = request ?? {};
  const session = isSafeId(sessionId) ? host.sessions.get(sessionId) : undefined;
  // A missing artifactPath means that the user has chosen nothing yet. A blank one is refused here
  // and doesn't fall back to the automatic choice.
  if (!session || !isSafeId(messageId) || (artifactPath !== undefined && !isNonBlank(artifactPath))) {
    return refuse("source_unavailable", "原会话或回复已不可用，请返回会话后重试。");
  }
  const message = session.messages.find(({ id }) => id === messageId);
  if (!message || !(publicAssistant(message) || message.role === "system")) {
    return refuse("source_unavailable", "请选择已完成的公开文字方案或真实文件写入结果。");
  }
  const turnMessageId = finishedTurnOf(session, message);
  if (!turnMessageId) return refuse("source_unavailable", "这条回复尚未完成，请等待回复结束后重试。");
  if (!isPromptCorvantaVideoCreationTurn(session.messages, messageId)) {
    return refuse("source_unavailable", "这条回复不属于视频创作任务，请选择视频方案。");
  }

  const plan = choosePlan(writtenMarkdownFiles(session, turnMessageId, message), artifactPath);
  // A string is the path of the plan, undefined means that the turn wrote none, and an object is a
  // refusal to pass on.
  if (typeof plan === "object") return plan;
  // A system message has no words of its own to offer as a prompt, so it needs a plan file behind
  // it.
  if (!plan && message.role === "system")
    return refuse("source_unavailable", "这条系统消息没有可验证的 MD 文件写入结果。");
  // A plan takes precedence over the words of the reply, which often just announce the file.
  // Whatever goes wrong while reading it becomes null and ends in one refusal.
  const prompt = plan ? await readMarkdown(host, plan, session.workspacePath).catch(() => null) : message.content;
  if (prompt === null) {
    return refuse("artifact_unavailable", "方案 MD 已删除、超出大小限制或无法安全读取，请重新生成方案。");
  }

  // On success this is an array, on failure the text of the error, which is why the type tells
  // them apart below.
  const references = await turnReferences(session, turnMessageId).catch(errorMessage);
  if (typeof references === "string") {
    // Chinese characters alone don't prove that a text was written for the user, since a system
    // error can quote a Chinese file name. "ENOENT: … '/图.png'" has one but starts with an error
    // code, so it is replaced by the general sentence.
    const isForUser = /[\u4e00-\u9fff]/.test(references) && !/^E[A-Z]+:/.test(references);
    return refuse("reference_unavailable", isForUser ? references : "本轮参考图片已不可用，请重新添加后重试。");
  }
  const reply = { sessionId: session.id, messageId };
  const source = plan
    ? ({ kind: "assistant-artifact", ...reply, artifactPath: plan } as const)
    : ({ kind: "assistant-message", ...reply } as const);
  return { ok: true, source, prompt, references, turnMessageId };
}

/** A reply in words, as opposed to a gallery or a proposal. */
function publicAssistant({ role, content, blocks = [] }: SessionMessage): boolean {
  // A reply without blocks passes on its content alone. One with blocks needs at least one
  // markdown block that has text, and a single gallery or revision block rules it out.
  return (
    role === "assistant" &&
    isNonBlank(content) &&
    !blocks.some(({ kind }) => ["image_gallery", "video_gallery", "prompt_corvanta_revision"].includes(kind)) &&
    (blocks.length === 0 || blocks.some((block) => block.kind === "markdown" && isNonBlank(block.text)))
  );
}

/** The id of the message's turn, unless something may still be added to the message. */
function finishedTurnOf(
  { messages, lifecycleState, taskTimeline = [] }: Session,
  message: SessionMessage,
): string | undefined {
  const position = messages.indexOf(message);
  const isPrompt = ({ role }: SessionMessage) => role === "user";
  // The lifecycle state describes the session's latest turn. If another prompt follows the
  // message, the activity belongs to that later turn and the message is finished.
  const isRunning =
    ["active", "awaiting_approval", "verifying"].includes(lifecycleState) && !messages.slice(position).some(isPrompt);
  const isStreaming = taskTimeline.some(
    (entry) => entry.kind === "assistant_segment" && entry.messageId === message.id && entry.status !== "completed",
  );
  // The turn is named after the nearest prompt before the message. A message with no prompt before
  // it gives undefined too and is refused like an unfinished one.
  return isRunning || isStreaming ? undefined : messages.slice(0, position).findLast(isPrompt)?.id;
}

/**
 * Picks the plan from the files proven to be written: the chosen one if it is among them, else the
 * single one. With several and no choice, the refusal carries the list for the user to choose
 * from.
 */
function choosePlan(files: string[], chosen: string | undefined): string | undefined | HandoffFailure {
  if (chosen !== undefined) {
    // The chosen path serves only for comparison. What is returned is the path from the turn's own
    // records, so a request can't bring in another file.
    const file = files.find((path) => isSamePath(path, chosen));
    return file ?? refuse("artifact_unavailable", "所选 MD 没有本轮成功写入证据，无法用于制作。");
  }
  if (files.length <= 1) return files[0];
  return {
    ...refuse("artifact_selection_required", "本轮生成了多份 MD，请选择要用于制作的方案。"),
    artifactChoices: files.map((path) => ({ path, name: basename(path) })),
  };
}
