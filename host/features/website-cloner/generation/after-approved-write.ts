import type { PendingIntent } from "../../../../shared/agent/pending-intent.ts";
import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { WEBSITE_CLONER_LABEL } from "../approval-texts.ts";
import type { ProjectTask } from "../project-task.ts";
import { deliverGame } from "./game-live-demo.ts";
import { goOnToBuild } from "./node-project.ts";
import { nodeProjectDirectoryFromWritePlan, projectDirectoryFromWritePlan } from "./project-root.ts";

/** Follows a project's write that had a card of its own. The intent is all it needs, so it also works after a restart. */
export async function afterApprovedWrite(
  host: CorvantaBackendHost,
  task: ProjectTask,
  { approvalScope, commandSuggestion, files = [] }: PendingIntent,
  response: SessionResponse,
): Promise<SessionResponse> {
  const isGame = approvalScope === "game_live_demo_project";
  const projectDirectory = (isGame ? projectDirectoryFromWritePlan : nodeProjectDirectoryFromWritePlan)(files);
  const [newest] = response.executionHistory;
  const isWritten = newest?.commandId === commandSuggestion?.id && newest?.status === "completed";
  if (!isWritten || !projectDirectory) return response;
  if (isGame) return deliverGame(host, task, projectDirectory);
  const isClone = files.some(({ filename }) => filename === "TARGET_SNAPSHOT.json");
  return goOnToBuild(host, task, isClone ? WEBSITE_CLONER_LABEL : "Node Project", projectDirectory);
}
