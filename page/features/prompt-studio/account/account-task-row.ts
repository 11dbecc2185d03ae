/*
 * Draws one row of the account task list, from a website job or a desktop summary alike. It keeps
 * no state: the caller passes the copy state in, is told the new one through `copied`, and has to
 * draw again for the row to show it.
 */
import { html, type TemplateResult } from "lit-html";
import type { SharedMediaSummary, VidoraTaskStatus, VidoraWebJob } from "../../../../shared/media/vidora.ts";
import { formatSessionTime } from "../../../texts/session-time.ts";
import { type WorkTone, workRow } from "../look/rows.ts";
import { iconAction } from "../look/task-card.ts";
import { copyMediaTaskRequestId, mediaTaskModelLabel } from "../media-tasks/task-labels.ts";
import type { SharedTaskSource } from "./account-sync.ts";
import { t, taskStateLabel } from "./texts.ts";

export type SharedTask = SharedMediaSummary | VidoraWebJob;
export type CopyState = "copy" | "copied" | "copyFailed";

/**
 * Being a `Record`, this fails to compile when a status is added without a tone.
 */
const tones: Record<VidoraTaskStatus, WorkTone> = {
  succeeded: "success",
  failed: "danger",
  running: "progress",
  saving: "progress",
  queued: "neutral",
  cancelled: "neutral",
  unknown: "warning",
};

/**
 * A failed copy keeps the copy icon, so only the label tells of it and the button still offers
 * another try.
 */
const copyIcons: Record<CopyState, string> = { copy: "copy", copied: "check", copyFailed: "copy" };

export function accountTaskRow(
  { taskId, kind, model, status, createdAt }: SharedTask,
  origin: SharedTaskSource,
  copyState: CopyState,
  copied: (state: CopyState) => void,
): TemplateResult {
  const copy = async () => copied((await copyMediaTaskRequestId(taskId)) ? "copied" : "copyFailed");
  // `toISOString` throws for a time that `Date` can't represent, so `createdAt` has to be a valid
  // one.
  const time = formatSessionTime(new Date(createdAt).toISOString());
  return html`<li class="media-task">
    ${workRow({
      icon: kind === "video" ? "movie" : "photo",
      title: `${t(kind)} · ${mediaTaskModelLabel({ kind, input: { model }, result: null })}`,
      detail: html`<span data-tooltip=${t(`${origin}.origin`)}>${time} · ${t(`${origin}.cost`)}</span><br />${t("id")}
        <code data-tooltip=${taskId}>${taskId}</code>`,
      state: taskStateLabel(status),
      tone: tones[status],
      actions: iconAction({ label: t(copyState), icon: copyIcons[copyState], run: copy }),
    })}
  </li>`;
}
