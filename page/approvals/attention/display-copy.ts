/*
 * Fits the shared wording to the page: it passes the page's current language to the shared
 * functions and adds the icon classes. The language is read on every call, so a text drawn earlier
 * keeps its language until it is drawn again.
 */
import * as copies from "../../../shared/attention/display-copy.ts";
import type {
  TaskAttentionRecord,
  TaskAttentionStatus,
  TaskAttentionTarget,
} from "../../../shared/attention/records.ts";
import { currentLanguage } from "../../texts/texts.ts";

const icons: Record<TaskAttentionTarget["kind"], string> = {
  "thread-approval": "shield-question",
  "prompt-image-result": "photo",
  "prompt-video-result": "video",
  "image-to-ui-result": "layout",
  "prompt-drama-result": "movie",
};

/**
 * A failure outranks the kind: a failed video gets `ti-alert-circle`, not `ti-video`.
 */
export const attentionIcon = ({ kind }: TaskAttentionTarget, status: TaskAttentionStatus): string =>
  `ti ti-${status === "failed" ? "alert-circle" : icons[kind]}`;

export const actionLabel = (target: TaskAttentionTarget): string => copies.actionLabel(target, currentLanguage());

export const displayCopy = (record: TaskAttentionRecord): copies.DisplayCopy =>
  copies.displayCopy(record, currentLanguage());
