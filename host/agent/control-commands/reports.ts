// The commands that only tell something. Each returns Markdown.
import { isRecord } from "../../../shared/rules.ts";
import { CONTROL_COMMANDS } from "../../../shared/session/commands/control-commands.ts";
import type { MessageRole, Session } from "../../../shared/session/session.ts";
import { listedThreadTitle } from "../../../shared/session/thread-title.ts";
import { messageTimeLabel } from "../../../shared/text/time-labels.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { pendingApprovalOf } from "../../sessions/settlement/pending-approval.ts";
import { projectRecentSessions } from "../../sessions/threads/recent-sessions.ts";
import { code, paragraphs, plain, table } from "./markdown.ts";
import { textsOf } from "./texts.ts";
import { waitingPrompts } from "./thread-controls.ts";

const LISTED_THREADS = 10;
const LISTED_RUNS = 5;

/**
 * Builds a list of four facts. An approval for a command shows that command, and one of another
 * kind shows its detail text.
 */
export function reportStatus(host: CorvantaBackendHost, session: Session): string {
  const t = textsOf(host);
  const { id, workspacePath } = session;
  const approval = pendingApprovalOf(host, id);
  // Without a projection, the state stored in the session itself is shown.
  const { lifecycleState } = host.buildSessionLifecycleProjection(id) ?? session;
  const facts = [
    ["state", t(lifecycleState)],
    ["workspace", workspacePath && code(workspacePath)],
    ["approval", approval && code(approval.commandPermission?.command ?? approval.detail)],
    ["queued", waitingPrompts(host, id)],
  ] as const;
  // The test is for falsy values, so a missing workspace, no approval and a queue of 0 are shown
  // as "None" alike.
  return facts.map(([name, value]) => t("fact", { name: t(name), value: value || t("none") })).join("\n");
}

export function reportThreads(host: CorvantaBackendHost, session: Session): string {
  const t = textsOf(host);
  // The times are compared as text with the sides swapped, which puts the newest first as long as
  // they share one sortable format. `toSorted` leaves the projected list itself as it was.
  const threads = projectRecentSessions(host).toSorted((left, right) => right.updatedAt.localeCompare(left.updatedAt));
  const titleWords = { newChat: t("newChat"), localDocument: t("localDocument") };
  const rows = threads.slice(0, LISTED_THREADS).map((thread) => {
    const title = plain(listedThreadTitle(thread, titleWords));
    return [
      thread.id === session.id ? t("thisThread", { title }) : title,
      t(thread.lifecycleState),
      plain(thread.workspaceName),
      messageTimeLabel(thread.updatedAt),
    ];
  });
  // With 13 threads, 10 rows are shown and the line below the table speaks of 3 more. With 10 or
  // fewer the count is 0 and `paragraphs` drops the line.
  const count = threads.length - rows.length;
  return paragraphs(
    table([t("thread"), t("state"), t("workspace"), t("updated")], rows),
    count > 0 && t("moreThreads", { count }),
  );
}

export function reportHistory(host: CorvantaBackendHost, session: Session): string {
  const t = textsOf(host);
  const { messages, checkpoints, rewindCount, executionHistory } = host.attachRuntime(session);
  // Notes left by commands have the role "system", so they count neither as prompts nor as
  // answers. Messages titled "Thread ready" are left out too.
  const said = (speaker: MessageRole) =>
    messages.filter(({ role, title }) => role === speaker && title !== "Thread ready").length;
  const asked = host.getSessionEventLog(session.id).readTypes("approval.requested");
  // Approvals are counted by id, so a request logged twice for the same approval counts once.
  const approvals = new Set(asked.map(({ payload: { approval } }) => isRecord(approval) && approval.id));
  // The history has its newest run first, so the slice keeps the latest five.
  const runs = executionHistory.slice(0, LISTED_RUNS).map(({ command, status }) => [code(command), t(status)]);
  return paragraphs(
    table(
      [t("prompts"), t("answers"), t("approvals"), t("checkpoints"), t("rewinds")],
      [[said("user"), said("assistant"), approvals.size, checkpoints.length, rewindCount]],
    ),
    runs.length > 0 && table([t("recentRuns"), t("result")], runs),
  );
}

export function reportCommands(host: CorvantaBackendHost): string {
  const t = textsOf(host);
  // `compact` is not among the control commands but is listed with them. `as const` keeps its
  // literal type, so the key `cmd-compact.detail` is checked against the known texts.
  const rows = [...CONTROL_COMMANDS, "compact" as const].map((name) => [code(`/${name}`), t(`cmd-${name}.detail`)]);
  return paragraphs(table([t("command"), t("effect")], rows), t("moreCommands"));
}
