// The action that makes a video of a finished reply, or of the plan that its turn wrote.
import type { PlanFile, VideoHandoffRequest } from "../../../shared/media/feed-media.ts";
import type { SessionMessage } from "../../../shared/session/session.ts";
import { state } from "../../shell/state.ts";
import type { Turn } from "../turn/turn.ts";
import { expertWaterfallStatus } from "../turn/turn-status.ts";
import { createMediaContinuationButton } from "./galleries.ts";
import { STUDIO_PLUGIN_ID, studios } from "./studios.ts";
import { t } from "./texts.ts";

export interface MessageVideoAction {
  message: SessionMessage;
  sessionId: string;
  prompt: string;
  enabled: boolean;
  busy: boolean;
  /** Stands in the footer itself and not in its menu. */
  prominent: boolean;
  artifactChoices: readonly PlanFile[];
}

/** The reply as it was when its button was drawn. */
export interface VideoSource extends VideoHandoffRequest {
  prompt: string;
  messageFingerprint: string;
}

export const videoSources = new WeakMap<Element, VideoSource>();
/** Both by `messageKey`. */
export const busyMessages = new Set<string>();
export const planFileChoices = new Map<string, { prompt: string; choices: PlanFile[] }>();

export const messageKey = (sessionId: string, messageId: string): string => JSON.stringify([sessionId, messageId]);
export const messageFingerprint = ({ role, blocks = [] }: SessionMessage): string => JSON.stringify([role, blocks]);

export const isStudioEnabled = (): boolean =>
  state.pluginRegistry?.plugins.some(({ id, status }) => id === STUDIO_PLUGIN_ID && status === "enabled") ?? false;

/** What the actions of all turns depend on. */
export const videoActionSurroundings = (): unknown => [isStudioEnabled(), [...busyMessages], [...planFileChoices]];

/** True when nothing can add to the turn's messages any more. */
export const isPromptCorvantaMessageComplete = (turn: Turn): boolean =>
  !turn.hasBufferedText && ["done", "failed"].includes(expertWaterfallStatus(turn));

/** For a message of a turn that has ended. */
export function promptCorvantaMessageVideoAction(message: SessionMessage): MessageVideoAction | null {
  const { session } = state;
  const draft = studios.resolvePromptCorvantaMessageVideoDraft({ session, messageId: message.id, completed: true });
  if (!session || draft.kind === "error") return null;
  const key = messageKey(session.id, message.id);
  const remembered = planFileChoices.get(key);
  return {
    message,
    sessionId: session.id,
    prompt: draft.prompt,
    enabled: isStudioEnabled(),
    busy: busyMessages.has(key),
    prominent: studios.isKnownVideoStarterReply(session, message.id),
    artifactChoices: remembered?.prompt === draft.prompt ? remembered.choices : [],
  };
}

/** Adds the action to a message action bar; with plan files to choose from, its menu opens on them. */
export function renderPromptCorvantaMessageVideoAction(footer: Element, action: MessageVideoAction): void {
  const { prominent, artifactChoices } = action;
  if (prominent && artifactChoices.length === 0) {
    footer.querySelector(".message-action-time")?.before(draftButton(action));
    return;
  }
  const buttons = [draftButton(action), ...artifactChoices.map((file) => draftButton(action, file))];
  for (const item of buttons) Object.assign(item, { className: "", role: "menuitem" });
  footer.querySelector(".message-more-menu")?.prepend(...buttons);
  if (artifactChoices.length > 0) footer.querySelector(".message-more-actions")?.setAttribute("open", "");
}

function draftButton({ message, sessionId, prompt, enabled, busy }: MessageVideoAction, file?: PlanFile): HTMLElement {
  const draft = createMediaContinuationButton("create", {
    "data-message-video-draft": message.id,
    "data-message-video-draft-session": sessionId,
    "data-message-video-draft-artifact": file?.path,
    "aria-busy": busy && "true",
    title: enabled ? file?.path : t("studioDisabled"),
    disabled: busy || !enabled,
  });
  if (file) draft.append(`：${file.name}`);
  const source = { sessionId, messageId: message.id, prompt, messageFingerprint: messageFingerprint(message) };
  videoSources.set(draft, { ...source, ...(file && { artifactPath: file.path }) });
  return draft;
}
