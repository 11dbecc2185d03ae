/*
 * Condenses a session into one row for lists and repairs the times stored with such rows. A row's
 * prompt is chosen by weighing the newest user message of the transcript against the submission
 * queue, and is then cut to a fixed length. The time repair is separate from the row building: it
 * tries one source after another and ends at the current time, so unreadable input still gets a
 * time.
 */
import { displayNameForPath } from "../../../shared/paths.ts";
import type { SessionQueueSnapshot } from "../../../shared/session/queue/submission.ts";
import { activeStatuses } from "../../../shared/session/queue/submission-rules.ts";
import type { RecentSessionSummary } from "../../../shared/session/recent-session.ts";
import type { Session } from "../../../shared/session/session.ts";
import type { ProjectSummary } from "../../../shared/workspace/workspace-context.ts";
import { nowIso } from "../clock.ts";
import { textStart } from "../cut-text.ts";
import { latestUserMessage } from "./session-message.ts";

export function buildRecentSessionSummary(input: {
  session: Session;
  updatedAt: string;
  activeProject: ProjectSummary;
  isRunning?: boolean;
  queue?: SessionQueueSnapshot;
}): RecentSessionSummary {
  const { session, activeProject } = input;
  // An empty session path falls through to the active project's path, since || skips empty
  // strings. The row's name is then derived from whichever path won.
  const workspacePath = session.workspacePath || activeProject.path || "";
  return {
    id: session.id,
    title: session.title,
    ...(session.customTitle && { isNamed: true }),
    lastPrompt: latestSessionPrompt(session, input.queue),
    updatedAt: input.updatedAt,
    workspaceName: displayNameForPath(workspacePath) || activeProject.name || "No workspace",
    workspacePath,
    lifecycleState: session.lifecycleState,
    isRunning: input.isRunning ?? false,
  };
}

/** Lists show a few lines, and every refresh of the page carries the prompts of all threads. */
const MAX_LISTED_PROMPT = 1_000;

/** The prompt that stands for the session in lists: the newest one, also while it still waits in the queue. */
export function latestSessionPrompt(session: Pick<Session, "messages">, queue?: SessionQueueSnapshot): string {
  return textStart(latestWholePrompt(session, queue), MAX_LISTED_PROMPT);
}

function latestWholePrompt(session: Pick<Session, "messages">, queue?: SessionQueueSnapshot): string {
  const spoken = latestUserMessage(session);
  const submissions = queue?.items ?? [];
  // Sorts a filtered copy, so the snapshot's own order stays as it is. The highest enqueueSequence
  // wins, wherever the item stands in the list.
  const latest = submissions
    .filter(({ status }) => status !== "cancelled" && status !== "hidden")
    .toSorted((left, right) => right.enqueueSequence - left.enqueueSequence)[0];
  if (!latest) return spoken?.content ?? "";
  if (!spoken) return latest.displayPrompt;

  // Looks through the unfiltered list, because the spoken message may belong to any submission.
  // Without a match cameLater stays false: for message m1 and a lone completed item of turn m9,
  // the spoken text wins.
  const recorded = submissions.find(({ turnMessageId }) => turnMessageId === spoken.id);
  const cameLater = recorded !== undefined && latest.enqueueSequence > recorded.enqueueSequence;
  // An active submission counts as waiting until a user message carries its turnMessageId. A
  // running item of turn m2 beside a transcript with only m1 therefore shows the queued text.
  const awaitsTranscript =
    activeStatuses.includes(latest.status) &&
    !session.messages.some(({ role, id }) => role === "user" && id === latest.turnMessageId);
  return cameLater || awaitsTranscript ? latest.displayPrompt : spoken.content;
}

/** Turns a stored time, which older versions wrote as a clock time or as "Just now", into an ISO time. */
export function normalizeRecentSessionUpdatedAt(updatedAt: string, session?: Pick<Session, "messages">): string {
  const startsWithDate = /^\d{4}-\d{2}-\d{2}/.test(updatedAt);
  // A stored date skips the messages, so that a newer message can't override it. "Just now" beside
  // messages labelled "2026-05-01 08:30:00" and "12:15" takes the first, since a bare clock time
  // names no day.
  return (
    (startsWithDate ? undefined : latestMessageTime(session)) ??
    timeFromLabel(updatedAt) ??
    todayAt(updatedAt) ??
    nowIso()
  );
}

function latestMessageTime(session: Pick<Session, "messages"> | undefined): string | undefined {
  for (const message of session?.messages.toReversed() ?? []) {
    const time = timeFromLabel(message.timestampLabel);
    if (time) return time;
  }
  return undefined;
}

/** Reads an ISO time and a local date with a time, as message labels have it. */
function timeFromLabel(label: string): string | undefined {
  if (!/^\s*\d{4}[-/]\d{1,2}[-/]\d{1,2}/.test(label)) return undefined;
  // A date that passes the pattern but doesn't exist, such as month 13, parses to NaN. It must be
  // caught here, because toISOString throws on an invalid date.
  const time = Date.parse(label);
  return Number.isFinite(time) ? new Date(time).toISOString() : undefined;
}

function todayAt(clockTime: string): string | undefined {
  const [, hours, minutes, seconds = "0"] = /^(\d{1,2}):(\d{2})(?::(\d{2}))?$/.exec(clockTime.trim()) ?? [];
  if (hours === undefined || minutes === undefined) return undefined;
  const time = new Date();
  // setHours carries overflow into the next day: "24:10" becomes 0:10 tomorrow.
  time.setHours(Number(hours), Number(minutes), Number(seconds), 0);
  return time.toISOString();
}
