import { randomUUID } from "node:crypto";
import { basename } from "node:path";
import { gatewayBilling } from "../../../../shared/account/media-billing.ts";
import { withoutControlCharacters } from "../../../../shared/media/identifiers.ts";
import { normalizePromptCorvantaPreservedConstraints } from "../../../../shared/media/revision/context.ts";
import { upsertPromptCorvantaRevisionTarget } from "../../../../shared/media/targets/change-targets.ts";
import type { PromptAttachmentSnapshot } from "../../../../shared/session/queue/submission.ts";
import { textStart } from "../../../core/cut-text.ts";
import { statsOf } from "../../../core/path-identity.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { promptMessage } from "../gateway/gallery-session.ts";
import type { PreparedTask } from "./prepare-tasks.ts";

/** A name that a revision context accepts. */
export const promptCorvantaRevisionReferenceName = (path: string): string =>
  textStart(withoutControlCharacters(basename(path)).trim(), 255) || "reference";

/** Stores the task's thread with its queued image, and what a later revision of the prompt needs. */
export function showTask(host: CorvantaBackendHost, task: PreparedTask): void {
  const { input, context, item, paths, roles } = task;
  const { model, prompt, aspectRatio, resolution } = input;
  const session = host.velmoraTaskSession(context.sessionId, context.projectPath, prompt, "image");
  const attachmentMemory = [...(session.attachmentMemory ?? [])];
  const references = paths.map((path, index) => {
    let attachment = attachmentMemory.find((kept) => kept.path === path);
    if (!attachment) {
      attachment = attachmentOf(path, input.references?.[index]?.mimeType);
      attachmentMemory.push(attachment);
    }
    return {
      id: attachment.id,
      name: promptCorvantaRevisionReferenceName(path),
      kind: "image",
      role: roles[index] ?? "other",
    };
  });
  const messages = task.continues ? [...session.messages, promptMessage(prompt)] : session.messages;
  const target = {
    schemaVersion: 1,
    contextVersion: 1,
    mediaType: "image",
    sessionId: session.id,
    taskId: item.id,
    prompt,
    settings: { aspectRatio, model, resolution, ...gatewayBilling },
    references,
    preservedConstraints: normalizePromptCorvantaPreservedConstraints(task.preservedConstraints),
  };
  host.saveVelmoraGallery(
    upsertPromptCorvantaRevisionTarget({ ...session, attachmentMemory, messages }, target),
    item,
    "image",
  );
}

function attachmentOf(path: string, mimeType: string | null = null): PromptAttachmentSnapshot {
  const id = `prompt-corvanta-reference-${randomUUID()}`;
  return { id, name: basename(path), path, kind: "image", source: "picker", mimeType, size: statsOf(path)?.size ?? 0 };
}
