/*
 * Puts a prepared task into its thread before generation starts: it gets the session, adds the
 * prompt where the user continues a thread, records the revision data and saves all of it with the
 * item in one call.
 */
import { gatewayBilling } from "../../../../shared/account/media-billing.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { promptMessage } from "../gateway/gallery-session.ts";
import type { PreparedTask } from "./prepare-tasks.ts";
import { withRecordedTask } from "./record-task.ts";

/** Stores the task's thread with its queued image. */
export function showTask(host: CorvantaBackendHost, task: PreparedTask): void {
  const { input, context, item, paths, roles, preservedConstraints } = task;
  const { model, prompt, aspectRatio, resolution } = input;
  const session = host.velmoraTaskSession(context.sessionId, context.projectPath, prompt, "image");
  const messages = task.continues ? [...session.messages, promptMessage(prompt)] : session.messages;
  const settings = { aspectRatio, model, resolution, ...gatewayBilling };
  // Roles and loaded references are matched by index. A resumed task has loaded none, so its MIME
  // types stay undefined.
  const references = paths.map((path, index) => ({
    path,
    role: roles[index],
    mimeType: input.references?.[index]?.mimeType,
  }));
  const recorded = { taskId: item.id, prompt, settings, references, preservedConstraints };
  host.saveVelmoraGallery(withRecordedTask({ ...session, messages }, recorded), item, "image");
}
