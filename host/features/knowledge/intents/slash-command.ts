/*
 * Turns the text typed after the command into at most one write: a request to save an agent run is
 * looked for first, then a fact to remember, and text that holds neither yields null.
 */
import type { Session } from "../../../../shared/session/session.ts";
import { isLlmWikiAgentRunSaveTask } from "../../../agent/texts/save-requests.ts";
import { type AgentRunRecord, buildLlmWikiAgentRunIntent } from "./agent-run-note.ts";
import {
  buildCanonicalLlmWikiRememberIntent,
  buildRememberedFactIntent,
  extractLlmWikiRememberContent,
} from "./remembered-fact.ts";
import type { KnowledgeWriteIntent } from "./write-intent.ts";

/** The write that the text after "/doz-ariz" asks for; null for a question. */
export function buildLlmWikiSlashWriteIntent(
  argText: string,
  session: Pick<Session, "messages">,
  runRecord?: AgentRunRecord | null,
): KnowledgeWriteIntent | null {
  const text = argText.trim();
  // Returns at once, so that a save request is never also read as a fact.
  if (isLlmWikiAgentRunSaveTask(text)) return buildLlmWikiAgentRunIntent(text, session, runRecord);
  const fact = extractLlmWikiRememberContent(text);
  return fact ? (buildCanonicalLlmWikiRememberIntent(fact) ?? buildRememberedFactIntent(fact)) : null;
}
