// What the user, or the host in their place, says to the model.
import type { ContextMessageKind, ContextPart } from "../../../shared/context/context-item.ts";
import type { PromptAttachmentSnapshot } from "../../../shared/session/queue/submission.ts";
import { isExpandedSkillPrompt } from "../../../shared/skills/skill-prompt.ts";
import { errorMessage } from "../../../shared/text/error-message.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { isCutFrom } from "../history/truncate-output.ts";
import { canRecord } from "./history-loading.ts";
import { firstText, type TurnId, textPart, userItem } from "./items.ts";
import { recordSkillItem, type SkillChoice } from "./skills.ts";

const pptSkillId = "ppt-corvanta";

/** A turn has one input of the user; the other kinds are always recorded. */
export async function recordTurnInput(
  host: CorvantaBackendHost,
  sessionId: string,
  turnId: string,
  text: string,
  attachments: readonly PromptAttachmentSnapshot[] = [],
  kind: ContextMessageKind = "user_input",
  attachmentFacts: readonly string[] = [],
): Promise<void> {
  if (!canRecord(host, sessionId, turnId)) return;
  if (kind === "user_input" && host.contextManager.hasTurnInput(sessionId, turnId)) return;
  const content = [textPart(text)];
  for (const attachment of attachments) {
    if (attachment.path.trim()) content.push(...(await attachmentParts(host, attachment)));
  }
  content.push(...attachmentFacts.map(textPart));
  if (host.sessions.has(sessionId)) host.contextManager.append(sessionId, [userItem(turnId, kind, ...content)]);
}

/** The model sees the user's own words, and a chosen skill as an item of its own. */
export async function recordSubmissionTurnInput(
  host: CorvantaBackendHost,
  sessionId: string,
  turnId: string,
  submission: SkillChoice,
  attachments: readonly PromptAttachmentSnapshot[] = [],
  attachmentFacts: readonly string[] = [],
): Promise<void> {
  if (!canRecord(host, sessionId, turnId)) return;
  const { prompt, displayPrompt } = submission;
  const skill = host.findReadableSkill(sessionId, submission);
  const text = skill && isExpandedSkillPrompt(prompt) ? (displayPrompt ?? prompt) : prompt;
  const hadInput = host.contextManager.hasTurnInput(sessionId, turnId);
  await recordTurnInput(host, sessionId, turnId, text, attachments, "user_input", attachmentFacts);
  if (skill && !hadInput) recordSkillItem(host, sessionId, turnId, skill);

  const asksForDeck =
    skill?.id === pptSkillId ||
    (!skill && host.goesOnWithDeckOutline(sessionId, turnId, prompt)) ||
    (isPptCorvantaInitialPrompt(prompt) && host.findReadableSkill(sessionId, { prompt, skillId: pptSkillId }));
  if (asksForDeck && !asksForPowerPoint(text) && host.sessions.has(sessionId)) {
    host.activatePptCorvantaWorkflow(sessionId, turnId);
  }
}

export function isPptCorvantaInitialPrompt(prompt: string): boolean {
  return /^\s*(?:Use )?[/$]ppt-corvanta(?!\S)/i.test(prompt);
}

/** The stages lead to a web page. A PowerPoint file is made like any other, so no stage may refuse the work on it. */
export const asksForPowerPoint = (words: string): boolean => /\bpptx\b|power\s?point/i.test(words);

/** A correction, a retry or the next stage of a generation; a prompt that the turn holds already adds nothing. */
export function recordHostPrompt(host: CorvantaBackendHost, sessionId: string, turnId: TurnId, prompt: string): void {
  const text = prompt.trim();
  if (!text || !canRecord(host, sessionId)) return;
  const { contextManager } = host;
  if (turnId && isExpandedSkillPrompt(text) && contextManager.hasTurnInput(sessionId, turnId)) return;
  // A compaction joins a prompt and the lines about its attachments into one text, and cuts a long one.
  const holdsText = (said = "") =>
    said.trim() === text || said.trimStart().startsWith(`${text}\nAttached `) || isCutFrom(said, text);
  const isKnown = contextManager
    .turnItems(sessionId, turnId ?? undefined)
    .some((item) => item.type === "message" && item.role === "user" && holdsText(firstText(item)));
  if (!isKnown) contextManager.append(sessionId, [userItem(turnId, "host_prompt", textPart(text))]);
}

async function attachmentParts(
  host: CorvantaBackendHost,
  { kind, name, path, mimeType, size }: PromptAttachmentSnapshot,
): Promise<ContextPart[]> {
  const file = `${name} @ ${path}`;
  if (kind === "directory") {
    return [
      textPart(`Attached folder: ${file}. glob_search with this path lists its files, and read_file reads them.`),
    ];
  }
  if (kind !== "image") {
    const bytes = typeof size === "number" ? `, ${size}B` : "";
    return [textPart(`Attached file: ${file} (${mimeType || "mime-unknown"}${bytes})`)];
  }
  try {
    const image = await host.contextImageStore.storeFile(path, name);
    return [textPart(`Attached image: ${file}`), { type: "image", image }];
  } catch (error) {
    const reason = errorMessage(error);
    return [textPart(`Attached image could not be loaded: ${file} (${reason})`)];
  }
}
