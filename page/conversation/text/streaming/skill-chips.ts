import { shownText } from "../../../texts/catalog-texts.ts";
import { textNodesOf } from "./text-nodes.ts";

/** What the conversation reads of a skill in the registry. */
export interface SkillRecord {
  id: string;
  name: string;
  /** The word that calls the skill, usually after "$" or "/". */
  commandHint?: string | null;
}

/** Stands for a skill wherever one is named. */
export const skillIconClass = "ri-magic-line";

const skipped = "pre, code, a, button, .message-skill-token";

/**
 * Turns the names and command words of skills into chips. "/pdf" becomes one only in the user's prompt, which calls the
 * skill; elsewhere it is named for the user to type, and stays as it is typed.
 */
export function highlightConversationSkills(
  container: Element,
  skills: readonly SkillRecord[],
  isPrompt = false,
): void {
  const byAlias = new Map(skills.flatMap((skill) => aliasesOf(skill).map((alias) => [alias, skill] as const)));
  if (byAlias.size === 0) return;
  const longestFirst = [...byAlias.keys()].sort((a, b) => b.length - a.length);
  const pattern = new RegExp(`(?<![\\w/])(?:${longestFirst.map(escapeForPattern).join("|")})(?![\\w-])`, "gi");

  for (const node of textNodesOf(container)) {
    const pieces: (string | Element)[] = [];
    let written = 0;
    for (const { 0: match, index } of node.data.matchAll(pattern)) {
      const skill = byAlias.get(match.toLowerCase());
      if (!skill) continue;
      const shown = isPrompt || !match.startsWith("/") ? createSkillChip(skill) : createCode(match);
      pieces.push(node.data.slice(written, index), shown);
      written = index + match.length;
    }
    if (pieces.length === 0 || node.parentElement?.closest(skipped)) continue;
    pieces.push(node.data.slice(written));
    node.replaceWith(...pieces.filter((piece) => piece !== ""));
  }
}

function aliasesOf({ id, name, commandHint }: SkillRecord): string[] {
  const command = commandHint?.replace(/^[$/]/, "") || id;
  return [name, `/${command}`, `$${command}`].filter((alias) => alias !== "").map((alias) => alias.toLowerCase());
}

const escapeForPattern = (text: string) => text.replace(/[\\^$.*+?()[\]{}|/-]/g, "\\$&");

function createCode(text: string): HTMLElement {
  const code = document.createElement("code");
  code.textContent = text;
  return code;
}

function createSkillChip({ id, name }: SkillRecord): HTMLElement {
  const icon = document.createElement("i");
  icon.className = skillIconClass;
  icon.ariaHidden = "true";
  const chip = document.createElement("span");
  chip.className = "message-skill-token conversation-skill-chip";
  chip.dataset.skillId = id;
  chip.title = shownText(name);
  chip.append(icon, chip.title);
  return chip;
}
