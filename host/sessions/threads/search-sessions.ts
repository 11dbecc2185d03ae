import type { Session } from "../../../shared/session/session.ts";
import { mapInSlices } from "../../core/time-slices.ts";

/** Finds the threads in whose prompts and answers every word of the query stands. */
export async function searchSessions(sessions: Iterable<Session>, query: string): Promise<string[]> {
  const words = query.trim().toLowerCase().split(/\s+/);
  const found = await mapInSlices(sessions, ({ id, messages }) => {
    const said = messages.flatMap(({ role, content }) => (role === "system" ? [] : content.toLowerCase()));
    return words.every((word) => said.some((text) => text.includes(word))) ? id : [];
  });
  return found.flat();
}
