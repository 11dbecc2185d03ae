/*
 * Collects the records of a thread's targets and joins them into one article for the whole thread.
 * Targets come from the galleries and from the stored revisions, and one found in both is recorded
 * once, at its gallery place.
 */
import { revisionsOf } from "../../../../shared/media/targets/change-targets.ts";
import { targetSelectors } from "../../../../shared/media/targets/read-targets.ts";
import type { Session } from "../../../../shared/session/session.ts";
import { readFrontMatter } from "../../../core/front-matter.ts";
import type { AgentRunRecord } from "../../knowledge/intents/agent-run-note.ts";
import { distinctSelectors, galleryTargetSelectors } from "./gallery-targets.ts";
import { recordForTarget, runRecord } from "./target-record.ts";

/** What was generated comes first, then what is only drafted. */
export function targetRecords(session: Session): AgentRunRecord[] {
  const selectors = distinctSelectors([...galleryTargetSelectors(session), ...targetSelectors(revisionsOf(session))]);
  return selectors.flatMap((selector) => recordForTarget(session, selector) ?? []);
}

export function sessionRecord(session: Session): AgentRunRecord | null {
  // Drops the front matter of the single record and lowers its title by one level. The pattern has
  // no m flag, so only a heading at the very start changes.
  const bodies = targetRecords(session).map(({ content }) => readFrontMatter(content).body.replace(/^# /, "## "));
  if (bodies.length === 0) return null;
  const title = `Prompt Corvanta session run: ${session.id}`;
  return runRecord(session, `session-${session.id}`, title, [], [`# ${title}`, ...bodies].join("\n"));
}
