import { isNonBlank, isText } from "../../../shared/rules.ts";
import type { Session } from "../../../shared/session/session.ts";
import { deriveSessionTitle, getLatestUserPrompt } from "../../core/records/session-message.ts";

/** Older versions cut titles short with "...", or took a prompt with its expanded skill for the title. */
export function restoreLegacySessionTitle(session: Session): string {
  if (isNonBlank(session.customTitle)) return session.customTitle.trim();
  const title = session.title.trim();
  const holdsSkill = title.includes("Skill instructions:");
  if (!holdsSkill && !title.endsWith("...")) return session.title;

  const prompt = getLatestUserPrompt(session);
  const derived = deriveSessionTitle(isText(prompt) ? prompt : "", title);
  const start = title.slice(0, -3).trim();
  return holdsSkill || (derived.startsWith(start) && derived.length > start.length) ? derived : session.title;
}
