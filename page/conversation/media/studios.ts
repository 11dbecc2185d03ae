/**
 * What the conversation asks of the image and video studios. They replace these members from their `glue.ts`; until
 * then no reply offers a video, and a result that the user wants to adjust says that the studios aren't there.
 */
import type { VideoHandoff } from "../../../shared/media/feed-media.ts";
import type { GalleryItem } from "../../../shared/session/message-block.ts";
import type { Session, SessionMessage } from "../../../shared/session/session.ts";
import { defineTexts } from "../../texts/texts.ts";

const t = defineTexts({
  notBuilt: { "zh-CN": "图片与视频工作室尚未提供。", "en-US": "The image and video studios aren't available yet." },
});

export const STUDIO_PLUGIN_ID = "plugin-prompt-corvanta";

export type MediaType = "image" | "video";
export type Refusal = { kind: "error"; message: string };

/** Names one task of the image studio, or one job of the video studio. */
export interface ResultSelector {
  mediaType: MediaType;
  taskId: string | null;
  jobId: string | null;
}

export interface RevisionProposal {
  sessionId?: string;
  taskId?: string | null;
  jobId?: string | null;
}

export interface Studios {
  resolvePromptCorvantaComposerAction(request: {
    galleries: { id: string; kind: MediaType; items: readonly GalleryItem[] }[];
    galleryId: string;
    resultId: string;
    availableSessionIds: string[];
  }): Refusal | { kind: MediaType; item: GalleryItem; selector: ResultSelector };
  /** Each of the three that open something resolves to false when the studio opened nothing. */
  openContinuation(mediaType: MediaType, item: GalleryItem): Promise<boolean>;

  legacyPromptCorvantaRevisionProposal(session: Session, message: SessionMessage): RevisionProposal | null;
  resolvePromptCorvantaComposerRevision(
    session: Session | undefined,
    proposal: RevisionProposal,
  ): Refusal | { kind: MediaType };
  openRevision(revision: { kind: MediaType }): Promise<boolean>;
  /** The task or job to which the thread's next revision applies. */
  setRevisionTarget(sessionId: string, selector: ResultSelector): void;

  resolvePromptCorvantaMessageVideoDraft(request: {
    session: Session | null | undefined;
    messageId: string;
    completed: boolean;
  }): Refusal | { kind: "video-draft"; prompt: string };
  isKnownVideoStarterReply(session: Session, messageId: string): boolean;
  openPromptCorvantaVideoDraftPrompt(draft: VideoHandoff, isCurrent: () => boolean): Promise<boolean>;
}

const notBuilt = (): Refusal => ({ kind: "error", message: t("notBuilt") });
const cannotOpen = () => Promise.reject(new Error(t("notBuilt")));

export const studios: Studios = {
  resolvePromptCorvantaComposerAction: notBuilt,
  openContinuation: cannotOpen,
  legacyPromptCorvantaRevisionProposal: () => null,
  resolvePromptCorvantaComposerRevision: notBuilt,
  openRevision: cannotOpen,
  setRevisionTarget() {},
  resolvePromptCorvantaMessageVideoDraft: notBuilt,
  isKnownVideoStarterReply: () => false,
  openPromptCorvantaVideoDraftPrompt: cannotOpen,
};

export function joinStudios(members: Partial<Studios>): void {
  Object.assign(studios, members);
}
