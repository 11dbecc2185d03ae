/*
 * Builds three inspector lists that recall earlier work: what is known of the workspace, of the
 * open thread and of other recent threads. Each render reads the shared state, shortens what may
 * be long and passes rows to simpleList. In the first two lists a missing value becomes a row with
 * a fallback text, so their rows stay in place; the third shows one text when no other thread
 * exists.
 */
import { localizeApprovalTitle } from "../../approvals/approval-texts.ts";
import { formatSessionTime } from "../../texts/session-time.ts";
import { projectedRecentSessions, shownWorkspaceContext } from "../selectors.ts";
import { lifecycleLabel, threadTitle } from "../sidebar/arrange/thread-labels.ts";
import { state } from "../state.ts";
import { handleOpenSession } from "../threads/open-thread.ts";
import { hostText } from "./host-texts.ts";
import { section, simpleList, toneOf } from "./parts.ts";
import { localTime, statusWord, t } from "./texts.ts";

type TextKey = Parameters<typeof t>[0];

/**
 * Uses || so that an empty string falls back as well as null and undefined. Callers depend on this
 * when they pass the result of a join over an empty list.
 */
const fact = (title: TextKey, detail: string | null | undefined, whenEmpty: TextKey) => ({
  title: t(title),
  detail: detail || t(whenEmpty),
});

export function renderWorkspaceMemory() {
  const { session } = state;
  const workspaceContext = shownWorkspaceContext();
  const [approval] = state.approvalHistory;
  const [command] = state.executionHistory;
  const lastOf = (role: string) => session?.messages.findLast((message) => message.role === role)?.content;

  // With no history the first entry is undefined, and so is this value, which makes fact show its
  // fallback.
  const approvalStanding =
    approval &&
    t("approvalStanding", { title: localizeApprovalTitle(approval.title), decision: statusWord(approval.decision) });
  const commandEnd =
    command &&
    t("commandFinished", {
      label: hostText(command.label),
      status: statusWord(command.status),
      time: localTime(command.finishedAt),
    });
  // A session with no checkpoints still gets a text with the counts; only a missing session leads
  // to the fallback.
  const checkpoints =
    session && t("checkpointCounts", { saved: session.checkpoints.length, rewinds: session.rewindCount });
  // At most four changed paths. With none, the join gives "", so the row below goes on to the
  // three sampled paths, and to its fallback if those are missing too.
  const changed = workspaceContext?.git.changedFiles.slice(0, 4).join(", ");
  const sampled = workspaceContext?.sampleFiles.slice(0, 3).map(({ path }) => path);

  return section(
    t("workspaceMemory"),
    simpleList([
      fact("latestIntent", lastOf("user") || session?.summary, "noExplicitTaskIntent"),
      fact("latestCorvantaSummary", lastOf("assistant")?.slice(0, 160), "noAssistantSummary"),
      fact("approvalRecall", approvalStanding, "noApprovalHistoryWorkspace"),
      fact("lastVerifiedAction", session?.lastVerificationSummary || commandEnd, "noCommandHistory"),
      fact("checkpointStack", checkpoints, "noActiveSessionCheckpoints"),
      fact("workspaceDiffRecall", changed || sampled?.join(", "), "noWorkspaceFilesCaptured"),
    ]),
  );
}

export function renderThreadContext() {
  const { session, bootstrap } = state;
  const checkpoint = session?.checkpoints[0];
  return section(
    t("threadContext"),
    simpleList([
      fact("activeWorkspace", bootstrap?.activeProject.path, "noWorkspace"),
      fact("taskSummary", session && hostText(session.summary), "noTaskSummary"),
      fact(
        "checkpointRecall",
        checkpoint && t("latestCheckpoint", { label: hostText(checkpoint.label) }),
        "noSavedCheckpoint",
      ),
      fact("verificationMemory", session?.lastVerificationSummary, "noVerificationSummary"),
    ]),
  );
}

export function renderTeamContext() {
  const activeWorkspace = state.bootstrap?.activeProject.name || t("noWorkspace");
  // The open thread is taken out before the cut to five; otherwise it could use up one of the
  // places.
  const others = projectedRecentSessions().filter(({ id }) => id !== state.session?.id);
  // A cancelled thread takes the tone of "paused", whatever its lifecycle state.
  const rows = others.slice(0, 5).map((thread) => ({
    title: threadTitle(thread),
    detail: `${thread.workspaceName || activeWorkspace} | ${formatSessionTime(thread.updatedAt)}`,
    badge: {
      text: lifecycleLabel(thread.lifecycleState, thread.isCancelled),
      tone: toneOf(thread.isCancelled ? "paused" : thread.lifecycleState, "running"),
    },
    choose: () => handleOpenSession(thread.id),
  }));
  return section(t("teamContext"), simpleList(rows, t("noRelatedThreadContext")));
}
