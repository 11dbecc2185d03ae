/*
 * Builds the accessors for a session's project, context, outline, history, summary, steps and
 * approval. Each access works out the scope anew: with no session in scope it uses the host's
 * ambient fields, otherwise the session's runtime or record. Getters fall back step by step when a
 * session has nothing of its own, and some setters drop the value when there is nothing to hold
 * it. Getters and setters call one another through the host, so they must run in the same context.
 */
import type { ExecutionOutline } from "../../../../shared/agent/execution-outline.ts";
import type { ExecutionRecord } from "../../../../shared/agent/execution-record.ts";
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import { sameWorkspacePath } from "../../../../shared/paths.ts";
import type { TaskRuntimeStep } from "../../../../shared/session/progress/runtime-step.ts";
import type { RuntimeSummary } from "../../../../shared/session/progress/runtime-summary.ts";
import type { ProjectSummary, WorkspaceContext } from "../../../../shared/workspace/workspace-context.ts";
import { createEmptyWorkspaceContext } from "../../../context/workspace/workspace-context.ts";
import { buildProjectSummary } from "../../../core/records/project-summary.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { currentExecutionRuntime, sessionScopedStateId } from "../execution-scope.ts";
import { showRuntimeSummary } from "../runtime-summary.ts";

export interface FocusedWork {
  activeProject: ProjectSummary;
  workspaceContext: WorkspaceContext;
  executionOutline: ExecutionOutline;
  executionHistory: ExecutionRecord[];
  runtimeSummary: RuntimeSummary;
  runtimeSteps: TaskRuntimeStep[];
  pendingApproval: ApprovalRequest | null;
}

export function focusedWork(host: CorvantaBackendHost): FocusedWork {
  const isAmbient = () => sessionScopedStateId(host) === null;
  const runtime = () => currentExecutionRuntime(host);
  const record = () => host.sessions.get(sessionScopedStateId(host) ?? "");
  /** What was found in one folder says nothing about another. */
  const hasAmbientFolder = () => sameWorkspacePath(host.activeProject.path, host.ambientActiveProject.path);

  return {
    get activeProject() {
      if (isAmbient()) return host.ambientActiveProject;
      // Without a runtime, the project is built from the folder in the session's record.
      return runtime()?.project ?? buildProjectSummary(record()?.workspacePath ?? "");
    },
    set activeProject(project) {
      const { path } = project;
      // Inside a session the change reaches the runtime alone; the folder in the record stays as
      // it was.
      if (isAmbient()) host.ambientActiveProject = project;
      else runtime()?.setOwnerContext({ workspacePath: path, projectPath: path, project });
    },

    get workspaceContext() {
      // The session's own context comes first, then the ambient one if the folders match, and
      // otherwise an empty one, so that no files of another folder show up.
      const own = runtime()?.getWorkspaceContext();
      return own ?? (hasAmbientFolder() ? host.ambientWorkspaceContext : createEmptyWorkspaceContext());
    },
    set workspaceContext(context) {
      if (isAmbient()) host.ambientWorkspaceContext = context;
      else runtime()?.setWorkspaceContext(context);
    },

    get executionOutline() {
      const own = runtime()?.getExecutionOutline();
      if (own) return own;
      if (hasAmbientFolder()) return host.ambientExecutionOutline;
      // Both arguments come from the getters above and thus fit the scope. The outline isn't
      // stored, so it is derived again at the next read.
      return host.deriveExecutionOutline(host.activeProject, host.workspaceContext, "");
    },
    set executionOutline(outline) {
      if (isAmbient()) host.ambientExecutionOutline = outline;
      else runtime()?.setExecutionOutline(outline);
    },

    get executionHistory() {
      return isAmbient() ? host.ambientExecutionHistory : (record()?.executionHistory ?? []);
    },
    set executionHistory(history) {
      const session = record();
      // History is kept in the record and not in the runtime. A cancelled session keeps the
      // history it has, even while its record is still there.
      if (isAmbient()) host.ambientExecutionHistory = history;
      else if (session && !host.cancelledSessions.has(session.id)) session.executionHistory = history;
    },

    get runtimeSummary() {
      return runtime()?.getRuntimeSummary() ?? record()?.runtimeSummary ?? host.ambientRuntimeSummary;
    },
    set runtimeSummary(summary) {
      const owner = runtime();
      // The runtime takes the summary first and is then asked what holds, since it may keep
      // waiting for an approval. Passing on the argument instead would let record and runtime
      // disagree.
      owner?.setRuntimeSummary(summary);
      const session = record();
      // A pending approval keeps the runtime's state.
      const effective = owner?.getRuntimeSummary() ?? summary;
      if (session) showRuntimeSummary(session, effective);
      // The workbench shows the active session, so a summary from a session in the background must
      // not replace the ambient one.
      if (isAmbient() || session?.id === host.activeSessionId) host.ambientRuntimeSummary = effective;
    },

    get runtimeSteps() {
      return runtime()?.getRuntimeSteps() ?? record()?.runtimeSteps ?? host.ambientRuntimeSteps;
    },
    set runtimeSteps(steps) {
      if (isAmbient()) host.ambientRuntimeSteps = steps;
      else runtime()?.setRuntimeSteps(steps);
    },

    get pendingApproval() {
      const owner = runtime();
      // The kind is checked first, so a snapshot is taken only while an approval is pending;
      // otherwise the null is the result.
      if (owner) return owner.getPendingApprovalKind() && owner.snapshot().pendingApproval;
      const { activeSessionId, ambientPendingApproval } = host;
      if (activeSessionId === null) return ambientPendingApproval;
      // The ambient approval counts only if it belongs to the active session. With "a" active,
      // nothing filed for it and an ambient approval of "b", the result is null.
      const isOfActive = ambientPendingApproval?.sessionId === activeSessionId;
      return host.pendingApprovalBySession.get(activeSessionId) ?? (isOfActive ? ambientPendingApproval : null);
    },
    set pendingApproval(approval) {
      const owner = runtime();
      // A session without a runtime can't wait for an approval, so nothing may be filed for it.
      if (!owner && !isAmbient()) return;
      // Filed under the session that the approval names, which need not be the one in scope.
      if (approval) host.pendingApprovalBySession.set(approval.sessionId, approval);
      if (owner) {
        owner.setPendingApproval(approval);
        if (sessionScopedStateId(host) === host.activeSessionId) host.ambientPendingApproval = approval;
        return;
      }
      // Read before it is overwritten, because clearing needs to know which approval was there.
      const earlier = host.ambientPendingApproval;
      host.ambientPendingApproval = approval;
      // Compared by id, so that clearing an old approval leaves a newer one of the same session.
      // If the ambient one is "x" and "y" is filed, null clears the ambient one and "y" stays.
      const isIndexed = earlier && host.pendingApprovalBySession.get(earlier.sessionId)?.id === earlier.id;
      if (!approval && isIndexed) host.pendingApprovalBySession.delete(earlier.sessionId);
    },
  };
}
