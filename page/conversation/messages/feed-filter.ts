// The host keeps notes among a thread's messages that the feed tells otherwise, or not at all.
import type { SessionMessage } from "../../../shared/session/session.ts";
import { isStoppedNote } from "../../../shared/session/stopped-note.ts";
import type { Turn } from "../turn/turn.ts";

/**
 * These titles are compared with the messages as they are stored, whatever language the page is
 * in, so they must not be translated.
 */
const wecomNoteTitles = ["等待企业微信授权", "企微操作已提交"];
const progressNoteTitles = ["Step", "Thinking", "Next"];
const intakeParts = ["Prepared action:", "Execution mode: Local action staging", "Provider route readiness:"];

export const isAssistantMessageTitle = (title: string): boolean => title === "Corvanta";

export const isProviderPauseNote = ({ role, title }: SessionMessage): boolean =>
  role === "system" && title === "Provider continuation paused";

export const isStoragePauseNote = ({ role, title }: SessionMessage): boolean =>
  role === "system" && title === "The task could not be saved";

/**
 * Decides by role: system messages are hidden when they match one of the known notes, assistant
 * messages when they are the opening or a planning note. User messages are never hidden.
 */
export function shouldSuppressMessageInFeed(message: SessionMessage): boolean {
  if (message.role === "system")
    return (
      isSystemNote(message) || isProviderPauseNote(message) || isStoragePauseNote(message) || isStoppedNote(message)
    );
  return message.role === "assistant" && (message.title === "Thread ready" || isPlanningNote(message));
}

export const shownReplies = ({ replies }: Turn): SessionMessage[] =>
  replies.filter((message) => !shouldSuppressMessageInFeed(message));

/**
 * `every` is true for an empty list. The second condition therefore asks for a length, or it would
 * hide every system message without blocks. The third one leaves that out, so a note with a listed
 * title is hidden even when it has no blocks.
 */
function isSystemNote({ title, content, blocks = [] }: SessionMessage): boolean {
  return (
    blocks.some(({ kind }) => kind === "approval") ||
    (blocks.length > 0 && blocks.every((block) => block.kind === "markdown" && block.text.trim() === "")) ||
    (wecomNoteTitles.includes(title) && blocks.every(({ kind }) => kind === "markdown")) ||
    progressNoteTitles.includes(title) ||
    content.startsWith("Command: ")
  );
}

function isPlanningNote({ title, content }: SessionMessage): boolean {
  if (!isAssistantMessageTitle(title)) return false;
  // The pattern spans the whole content, so a reply that merely mentions this line among other
  // text stays in the feed.
  if (/^\s*Execution mode:\s*Planning\s*$/i.test(content)) return true;
  return content.includes("Task intake:") && intakeParts.some((part) => content.includes(part));
}
