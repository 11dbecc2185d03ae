// Which replies of a chat can become the prompt of a film. The conversation asks this at every render.
import { isPromptCorvantaVideoCreationTurn, isVideoCreationRequest } from "../../../../shared/media/video-turn.ts";
import type { Session, SessionMessage } from "../../../../shared/session/session.ts";
import { filmPrompts } from "../../../composer/starter/catalog/lookups.ts";
import type { Refusal } from "../../../conversation/media/studios.ts";
import { t } from "./texts.ts";

export interface MessageVideoDraft {
  kind: "video-draft";
  source: { kind: "assistant-message"; sessionId: string; messageId: string };
  /** The whole reply, as it is. */
  prompt: string;
}

interface MessageVideoRequest {
  session: Session | null | undefined;
  messageId: string;
  /** Nothing will be added to the reply. */
  completed: boolean;
}

export function resolvePromptCorvantaMessageVideoDraft({
  session,
  messageId,
  completed,
}: MessageVideoRequest): Refusal | MessageVideoDraft {
  const refuse = (message: string): Refusal => ({ kind: "error", message });
  const message = session?.messages.find(({ id }) => id === messageId);
  if (!session || !message) return refuse(t("replyGone"));
  if (!completed) return refuse(t("replyUnfinished"));
  if (!isPromptCorvantaVideoCreationTurn(session.messages, messageId)) return refuse(t("notAboutVideo"));
  if (isOperationalRefusal(message.content)) return refuse(t("refusal"));
  if (!isPublicReply(message)) return refuse(t("notPublic"));
  const source = { kind: "assistant-message", sessionId: session.id, messageId } as const;
  return { kind: "video-draft", source, prompt: message.content };
}

const refusals = [
  /当前环境由\s*Host\s*统一管理/i,
  /已拦截直接使用\s*pip/i,
  /此动作超出当前允许范围/,
  /(?:无法|未能)执行.{0,80}(?:命令|安装)/,
  /(?:missing|缺少).{0,30}(?:dependency|依赖)/i,
  /权限审批/,
  /依赖安装审批/,
];

/** True for a reply that says why something could not be run, which is no plan for a film. */
export const isOperationalRefusal = (content: string): boolean => refusals.some((pattern) => pattern.test(content));

function isPublicReply({ role, content, blocks }: SessionMessage): boolean {
  const has = (kind: string) => blocks?.some((block) => block.kind === kind) ?? false;
  if (role === "system") {
    return (
      blocks?.some((block) => block.kind === "shell" && block.status === "completed" && block.exitCode === 0) ===
        true &&
      blocks.some(
        (block) =>
          block.kind === "artifact" &&
          (block.artifactKind === "created" || block.artifactKind === "updated") &&
          /\.md$/i.test(block.path),
      )
    );
  }
  if (role !== "assistant" || !content.trim()) return false;
  if (["image_gallery", "video_gallery", "prompt_corvanta_revision"].some(has)) return false;
  return !blocks?.length || blocks.some((block) => block.kind === "markdown" && block.text.trim() !== "");
}

/** The last usable reply to one of the thread starter's ideas for a film: the button to make it is shown at once. */
export function isKnownVideoStarterReply(session: Session | null | undefined, messageId: string): boolean {
  const messages = session?.messages ?? [];
  const position = messages.findIndex(({ id }) => id === messageId);
  if (position < 0) return false;
  const prompt = messages.slice(0, position).findLast(({ role }) => role === "user");
  if (!prompt || !videoStarterOpenings().has(openingOf(prompt.content))) return false;
  for (const { id, role } of messages.slice(position + 1)) {
    if (role === "user") break;
    const later = resolvePromptCorvantaMessageVideoDraft({ session, messageId: id, completed: true });
    if (later.kind === "video-draft") return false;
  }
  return true;
}

/** Some prompts go on with a numbered list, which the user fills in. */
const openingOf = (prompt: string): string => prompt.trim().split(/\s+(?=1\.)/, 1)[0]!;

/** The film ideas that make no web page. */
let openings: ReadonlySet<string> | undefined;

function videoStarterOpenings(): ReadonlySet<string> {
  openings ??= new Set(filmPrompts().filter(isVideoCreationRequest).map(openingOf));
  return openings;
}
