// What the steps from a chat to a confirmed video share.
import type { PromptAttachmentSnapshot } from "../../../../shared/session/queue/submission.ts";
import type { Session } from "../../../../shared/session/session.ts";
import type {
  VideoCorvantaContextCollection,
  VideoCorvantaSourceRecord,
} from "../../../../shared/video/context/classification.ts";
import type { VideoCorvantaContextEnvelope } from "../../../../shared/video/context/envelope.ts";
import type { VideoReelmarkPendingContinuation } from "../../../../shared/video/skill-prompt.ts";
import type { PageServices } from "../../panel.ts";
import type { VideoReelmarkPanelController } from "../workbench/controller.ts";

/** One use of the workbench. Work that began in another opening than the present one is dropped. */
export interface Opening {
  videoCorvantaEnvelope: VideoCorvantaContextEnvelope;
  videoCorvantaSourceRecords: VideoCorvantaSourceRecord[];
  /** The file of every attachment that the envelope may name. Paths never enter the envelope itself. */
  readonly videoCorvantaPrivateAttachments: Map<string, PromptAttachmentSnapshot>;
  readonly videoCorvantaInvocationFocus: string;
  readonly videoCorvantaInvocationAttachments: readonly PromptAttachmentSnapshot[];
  readonly videoReelmarkShownKeys: Set<string>;
  /** The thread that a direct hand-off has made, so that a second attempt makes no other. */
  videoReelmarkDirectDestinationSessionId?: string;
}

/** What the feature needs of the window beyond `PageServices`. */
export interface VideoWindow {
  /** Makes a thread that the host has just returned the viewed one. */
  showThread(session: Session): void;
  dropContinuation(): void;
  /** Shows the composer, ready to send. */
  prepareComposer(
    text: string,
    attachments: PromptAttachmentSnapshot[],
    pending: VideoReelmarkPendingContinuation,
  ): void;
}

export interface VideoRoad {
  readonly page: PageServices;
  readonly window: VideoWindow;
  readonly workbench: Pick<VideoReelmarkPanelController, "open" | "close" | "updateContext">;
  opening: Opening;
  /** Brings the panel into sight as it is. False if the user went elsewhere. */
  showPanel(): Promise<boolean>;
}

export function createOpening(
  { envelope, records }: VideoCorvantaContextCollection,
  focus = "",
  invocationAttachments: readonly PromptAttachmentSnapshot[] = [],
): Opening {
  return {
    videoCorvantaEnvelope: envelope,
    videoCorvantaSourceRecords: records,
    videoCorvantaPrivateAttachments: new Map(invocationAttachments.map((attachment) => [attachment.id, attachment])),
    videoCorvantaInvocationFocus: focus,
    videoCorvantaInvocationAttachments: [...invocationAttachments],
    videoReelmarkShownKeys: new Set(),
  };
}

export function adopt(opening: Opening, { envelope, records }: VideoCorvantaContextCollection): void {
  opening.videoCorvantaEnvelope = envelope;
  opening.videoCorvantaSourceRecords = records;
}

export function keepAttachments(opening: Opening, attachments: readonly PromptAttachmentSnapshot[] = []): void {
  for (const attachment of attachments) opening.videoCorvantaPrivateAttachments.set(attachment.id, attachment);
}
