/*
 * Leads from a finished write to the next stage: a game is completed directly, another project
 * goes on to its build. If the write didn't complete, or its files reveal no project directory,
 * the response is handed back unchanged and no further stage starts.
 */
import type { PendingIntent } from "../../../../shared/agent/pending-intent.ts";
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { WEBSITE_CLONER_LABEL } from "../approval-texts.ts";
import type { ProjectTask } from "../project-task.ts";
import { finishGame } from "./game-live-demo.ts";
import { goOnToBuild } from "./node-project.ts";
import { nodeProjectDirectoryFromWritePlan, projectDirectoryFromWritePlan } from "./project-root.ts";

/** Follows a project's write that had a card of its own. It needs nothing from memory, so it also works after a restart. */
export async function afterApprovedWrite(
  host: CorvantaBackendHost,
  task: ProjectTask,
  approval: ApprovalRequest,
  { approvalScope, commandSuggestion, files = [] }: PendingIntent,
  response: SessionResponse,
): Promise<SessionResponse> {
  const isGame = approvalScope === "game_live_demo_project";
  const projectDirectory = (isGame ? projectDirectoryFromWritePlan : nodeProjectDirectoryFromWritePlan)(files);
  const [newest] = response.executionHistory;
  // This relies on the history starting with its newest entry. Comparing the id as well as the
  // status keeps the completed run of another command from starting a build.
  const isWritten = newest?.commandId === commandSuggestion?.id && newest?.status === "completed";
  if (!isWritten || !projectDirectory) return response;
  if (isGame) return finishGame(host, task, approval, projectDirectory);
  // The snapshot among the written files marks a clone, which decides the label that the build
  // goes by.
  const isClone = files.some(({ filename }) => filename === "TARGET_SNAPSHOT.json");
  return goOnToBuild(host, task, isClone ? WEBSITE_CLONER_LABEL : "Node Project", projectDirectory);
}
