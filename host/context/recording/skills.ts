import { withoutOwnTags } from "../../core/foreign-text.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { canRecord } from "./history-loading.ts";
import { type TurnId, textPart, userItem } from "./items.ts";
import type { HistoryPromptContext, InstructedSkill } from "./prompt-context.ts";

/** How a submission names its skill: by id, or by a command at the start of its prompt. */
export interface SkillChoice {
  prompt: string;
  displayPrompt?: string | null;
  skillId?: string | null;
}

export function recordSkillItem(
  host: CorvantaBackendHost,
  sessionId: string,
  turnId: TurnId,
  { id, name, summary, skillMarkdown }: InstructedSkill,
): void {
  if (!canRecord(host, sessionId)) return;
  const text = ["<skill>", `id: ${id}`, `name: ${name}`, "", withoutOwnTags(skillMarkdown || summary), "</skill>"].join(
    "\n",
  );
  host.contextManager.append(sessionId, [{ ...userItem(turnId, "skill", textPart(text)), contextKey: id }]);
}

/** An expert's skills enter the history once, and again after a change of the expert or a compaction. */
export function recordExpertSkills(
  host: CorvantaBackendHost,
  sessionId: string,
  turnId: TurnId,
  { expertSkills = [] }: HistoryPromptContext,
): void {
  if (expertSkills.length === 0) return;
  const messages = host.contextManager.items(sessionId).filter((item) => item.type === "message");
  const activation = messages.findLastIndex(
    ({ kind, contextKey }) => kind === "context_update" && contextKey === "active_instructions",
  );
  const known = messages.slice(activation + 1).flatMap(({ kind, contextKey }) => (kind === "skill" ? contextKey : []));
  for (const skill of expertSkills) if (!known.includes(skill.id)) recordSkillItem(host, sessionId, turnId, skill);
}
