// What the user has filled in, until the clip is handed over: neither closing nor a reload loses it.

import { isRecord, isText } from "../../../../shared/rules.ts";
import type { ClipCustomizationSpec } from "../../../../shared/video/clip-customization/spec.ts";
import { readStoredJson, writeStoredJson } from "../../../controls/stored-value.ts";
import { draftSpec } from "../clip/draft.ts";
import type { VideoReelmarkPanelOpenOptions } from "./callbacks.ts";
import type { PanelState } from "./panel-state.ts";

const KEY = "corvanta.clip-draft";

interface KeptClip {
  /** The thread that it is made from; null without one. */
  sessionId: string | null;
  intent: string;
  /** What the thread asked for. */
  wish: string;
  clip?: ClipCustomizationSpec | undefined;
}

export function keepClip({
  source,
  intent,
  contextSummary: wish,
  contextEnvelope,
  customizationDraft: draft,
}: PanelState): void {
  // A thread brings its own objective.
  const isTyped = draft || (source === "direct" ? intent.trim() : intent !== contextEnvelope?.objective?.value);
  const sessionId = contextEnvelope?.source.sessionId ?? null;
  if (!isTyped) {
    // The user has deleted it. Another thread's clip stays.
    if (keptClip()?.sessionId === sessionId) forgetClip();
    return;
  }
  const clip = draft && draftSpec(draft, draft.validation);
  writeStoredJson(KEY, { sessionId, intent, wish, clip } satisfies KeptClip);
}

export const forgetClip = (): unknown => writeStoredJson(KEY, null);

function keptClip(): KeptClip | undefined {
  const kept = readStoredJson(KEY);
  return isRecord(kept) && isText(kept.intent) ? (kept as unknown as KeptClip) : undefined;
}

/** Goes on with the same clip, unless the user comes with another wish. */
export function withKeptClip(options: VideoReelmarkPanelOpenOptions): VideoReelmarkPanelOpenOptions {
  const kept = keptClip();
  const isSameWish = options.resumes || options.contextSummary?.trim() === kept?.wish;
  const isOther = options.source === "direct" ? Boolean(options.initialIntent) : !isSameWish;
  const sessionId = options.context?.source.sessionId ?? null;
  if (kept?.sessionId !== sessionId || isOther) return options;
  const { intent: initialIntent, clip } = kept;
  return { ...options, initialIntent, ...(clip && { lastClip: clip, resumes: true }) };
}
