/*
 * Finds the attachments that belong to a user's prompt. The submission that the message came from
 * is looked up first, and its attachments are used if it has some. Otherwise the file and image
 * blocks of the message are turned into attachments by their paths.
 */
import { displayNameForPath } from "../../../shared/paths.ts";
import type { PromptAttachmentSnapshot } from "../../../shared/session/queue/submission.ts";
import type { SessionMessage } from "../../../shared/session/session.ts";
import { state } from "../../shell/state.ts";
import type { Turn } from "../turn/turn.ts";

/** What the user sent with a prompt: as the queue holds it, else as the message's own blocks name it. */
export function attachmentsForRenderedMessage(
  message: SessionMessage,
  turn?: Turn,
): readonly PromptAttachmentSnapshot[] {
  if (message.role !== "user") return [];
  const submission =
    message.id === turn?.id
      ? turn.submissions.find(({ steeringMessage }) => !steeringMessage)
      : state.submissionQueue?.items.find(({ submissionId }) => message.id === `steering-${submissionId}`);
  // An empty list counts like a missing submission, so the message's own blocks still get their
  // turn. A steering message "steering-s1" belongs to the queued submission "s1".
  if (submission?.attachments.length) return submission.attachments;

  return (message.blocks ?? []).flatMap((block): PromptAttachmentSnapshot[] => {
    if (block.kind !== "file" && block.kind !== "image") return [];
    const { kind, path } = block;
    const remembered = state.session?.attachmentMemory?.find((attachment) => attachment.path === path);
    // What the session remembers of this path is preferred, since it can hold more than the block
    // does. The made-up attachment uses the path as its id and leaves type and size as null.
    return [
      remembered ?? {
        id: path,
        name: displayNameForPath(path),
        path,
        kind,
        source: "picker",
        mimeType: null,
        size: null,
      },
    ];
  });
}
