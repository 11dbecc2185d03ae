/*
 * Builds the row of one shot in the results: its takes, its state, its buttons and its editable
 * fields. `shotRow` first settles which take is chosen, then hands that take to the preview, to
 * the caption about later edits and to `fieldsOf`, which compares its length with that of the
 * shot. No edits are held in this module. They live in the controls on the page and are looked up
 * again at each render by their data attributes, so an attribute and the selectors that name it
 * have to change together.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { isDramaGenerationUnderWay } from "../../../../shared/drama/generation-records.ts";
import {
  DRAMA_VIDEO_TIERS,
  type DramaProjectDocument,
  type DramaShot,
  type DramaTake,
} from "../../../../shared/drama/project-records.ts";
import { latestAttempt, shotChannel, shotTier } from "../../../../shared/drama/reading-rules.ts";
import { messageTimeLabel } from "../../../../shared/text/time-labels.ts";
import { assetLabel } from "../asset-label.ts";
import { dramaAuthoringErrorMessage } from "../error-text.ts";
import { hostSentence } from "../host-sentences.ts";
import { dramaAction } from "../look/action.ts";
import { takeRow } from "../look/production.ts";
import { dramaNote } from "../look/screen.ts";
import { type ShotTone, shotState } from "../look/shot-frame.ts";
import { ownVideoModel } from "../own-model.ts";
import { dramaStatusLabel } from "../status-labels.ts";
import type { DramaWorkspace } from "../studio/workspace.ts";
import { clip } from "./clip.ts";
import { options, shownValue } from "./fields.ts";
import { hasOlderClip } from "./shots-to-order.ts";
import { t } from "./texts.ts";

/**
 * Strings, because they become the values of a select. `fieldsOf` puts the shot's own length first
 * and drops the duplicate: a shot of 10 s offers 10, 5, 15.
 */
const SECONDS = ["5", "10", "15"];
/**
 * Each value is also a key of the texts, looked up with `t(value)`, so a new channel needs an
 * entry there too.
 */
const CHANNELS = ["cinematic", "realistic", "anime"] as const;

/**
 * A status that isn't listed, such as cancelled, and a shot without an attempt get the neutral
 * tone in `shotRow`.
 */
const tones: Readonly<Record<string, ShotTone>> = {
  queued: "progress",
  running: "progress",
  succeeded: "success",
  failed: "danger",
};

/** The takes that can go into the film, oldest first. */
export const usableTakes = ({ takes = [] }: DramaProjectDocument, shotId: string): DramaTake[] =>
  takes.filter((take) => take.shotId === shotId && take.sha256);

/** The take of the cut, else the newest one. */
function adoptedTake({ timeline }: DramaProjectDocument, shotId: string, takes: readonly DramaTake[]): string {
  // The cut may name a take that isn't in `takes`, for one because it has no `sha256`. The lookup
  // below then falls through to the newest.
  const adopted = timeline.clips?.find((clip) => clip.shotId === shotId)?.takeId;
  // Relies on the takes being in order, oldest first. With takes a, b and c, a cut that names b
  // gives b, and a cut without this shot gives c. Without takes the result is empty, like the
  // value of the one blank option that `shotRow` offers then.
  return (takes.find(({ id }) => id === adopted) ?? takes.at(-1))?.id ?? "";
}

/** One shot with its takes, its texts and its settings. The fields are read when they are saved. */
export function shotRow(
  workspace: DramaWorkspace,
  project: DramaProjectDocument,
  shot: DramaShot,
  number: number,
): TemplateResult {
  const { screens, page } = workspace;
  // The state and the error message follow the latest attempt, but the chosen take may come from
  // an earlier one. After a failed retry the row says so, while the older clip can still be
  // played.
  const attempt = latestAttempt(project, shot.id);
  // Also disables the generate button, so this row can't order the shot a second time while an
  // attempt is under way.
  const isRunning = isDramaGenerationUnderWay(attempt?.status);
  const title = t("shot", { number });
  const takes = usableTakes(project, shot.id);
  const adopted = adoptedTake(project, shot.id, takes);
  // Ids are escaped because they go into a selector, where a quotation mark, for one, would end
  // the string early.
  const place = `[data-drama-take="${CSS.escape(shot.id)}"]`;
  // Asks whether the page already offers the newest take. If takes 1 and 2 are on the page and 3
  // has just arrived, there is no option for 3 yet, so the choice goes back to the adopted take.
  // On the next render the option exists, and what the user picks is kept.
  const newest = `${place} option[value="${CSS.escape(takes.at(-1)?.id ?? "")}"]`;
  // What the user has chosen stays until the shot was made again.
  const chosen = workspace.screen.body.querySelector(newest) ? shownValue(workspace, place, adopted) : adopted;
  // Undefined while the shot has no usable take. The preview, the play button, the caption and the
  // note about a short take are then left out.
  const take = takes.find(({ id }) => id === chosen);
  return html`<article class="drama-take-row" data-drama-shot-row=${shot.id}>
    ${takeRow({
      frame: {
        media: take && clip(page.filmAddress, take.uri),
        busy: isRunning,
        caption: take && hasOlderClip(project, shot, attemptOf(project, take)) ? t("editedSince") : undefined,
        slate: `${String(number).padStart(2, "0")} · ${shot.durationMs / 1000}s`,
      },
      takes: html`<select
        class="input"
        aria-label=${t("take", { shot: title })}
        data-drama-take=${shot.id}
        ?hidden=${takes.length === 0}
      >
        ${options(takes.length > 0 ? takes.map(takeChoice) : [{ value: "", label: "" }], chosen)}
      </select>`,
      title,
      state: shotState(dramaStatusLabel(attempt?.status), tones[attempt?.status ?? ""] ?? "neutral"),
      tools: html`${
        take
          ? dramaAction({
              label: t("play"),
              icon: "player-play",
              iconOnly: true,
              run: () => screens.previewFilm(workspace, take.uri, title),
            })
          : nothing
      }
      ${dramaAction({
        label: t(takes.length > 0 ? "generateAgain" : "generate"),
        icon: takes.length > 0 ? "refresh" : "sparkles",
        iconOnly: true,
        disabled: isRunning,
        run: () => void screens.generate(workspace, [shot.id], true),
      })}`,
      fields: fieldsOf(workspace, shot, take, attempt?.status === "failed" ? attempt.errorMessage : null),
      references: shot.referenceBindings?.length ? undefined : referenceBoxes(workspace, project, shot),
    })}
  </article>`;
}

/**
 * Finds the attempt that made this very take, so that the caption compares the shot with what was
 * submitted for it. If there is none, the undefined result makes `hasOlderClip` use its default,
 * the latest attempt.
 */
const attemptOf = ({ generationAttempts }: DramaProjectDocument, { generationAttemptId }: DramaTake) =>
  generationAttempts.find(({ id }) => id === generationAttemptId);

/** Says how many there are: a shot that was made again shows its newest take, and the others can be chosen again. */
const takeChoice = ({ id, createdAt }: DramaTake, index: number, { length }: readonly DramaTake[]) => ({
  value: id,
  label: t("takeOf", { number: length > 1 ? `${index + 1}/${length}` : index + 1, time: madeAt(createdAt) }),
});

function fieldsOf(
  workspace: DramaWorkspace,
  shot: DramaShot,
  take: DramaTake | undefined,
  failure: string | null,
): TemplateResult {
  const row = `[data-drama-shot-row="${CSS.escape(shot.id)}"]`;
  // The fields have the same attributes in each row, so the selector starts with the row of this
  // shot. Where the result goes through `live`, lit compares it with what the control holds now,
  // not with what was rendered last.
  const shown = (field: string, stored: string) => shownValue(workspace, `${row} [data-drama-shot-${field}]`, stored);
  // 5000 ms becomes "5", which equals an entry of `SECONDS` and is offered once. 7500 ms becomes
  // "7.5" and gets an option of its own.
  const seconds = String(shot.durationMs / 1000);
  // The warning at the end follows this length, not the stored one. With a take of 5 s, choosing
  // 10 shows it at the next render, and choosing 5 doesn't.
  const shownSeconds = shown("seconds", seconds);
  const takeSeconds = take && take.durationMs / 1000;
  const channel = shotChannel(shot);
  // With a model of the user's own, the tiers aren't offered. The one option keeps the shot's tier
  // as its value and only shows the model's label.
  const ownModel = ownVideoModel(workspace.videoBilling);
  // A channel that isn't among these is added below under its raw name, so that the select can
  // show what the shot has.
  const channels = CHANNELS.map((value) => ({ value, label: t(value) }));
  return html`${shot.reviewReason ? html`<div class="drama-asks"><p>${hostSentence(shot.reviewReason)}</p></div>` : nothing}
    ${failure ? dramaNote(dramaAuthoringErrorMessage(failure), "danger") : nothing}
    <textarea
      class="drama-text"
      aria-label=${t("prompt")}
      placeholder=${t("prompt")}
      data-drama-shot-prompt
      .value=${live(shown("prompt", shot.prompt))}
    ></textarea>
    <textarea
      class="drama-text"
      aria-label=${t("subtitle")}
      placeholder=${t("subtitle")}
      data-drama-shot-subtitle
      .value=${live(shown("subtitle", shot.subtitle ?? ""))}
    ></textarea>
    <div class="drama-line-choices">
      <select aria-label=${t("length")} data-drama-shot-seconds>
        ${options(
          // A planned shot may have another length than those that are offered.
          [...new Set([seconds, ...SECONDS])].map((value) => ({ value, label: t("seconds", { count: value }) })),
          shownSeconds,
        )}
      </select>
      <select aria-label=${t("model")} data-drama-shot-mode>
        ${options(
          (ownModel ? [shotTier(shot)] : DRAMA_VIDEO_TIERS).map((value) => ({
            value,
            label: ownModel?.label ?? value,
          })),
          shown("mode", shotTier(shot)),
        )}
      </select>
      <select aria-label=${t("style")} data-drama-shot-channel>
        ${options(
          channels.some(({ value }) => value === channel)
            ? channels
            : [...channels, { value: channel, label: channel }],
          shown("channel", channel),
        )}
      </select>
    </div>
    ${
      takeSeconds && takeSeconds < Number(shownSeconds)
        ? dramaNote(t("takeTooShort", { take: takeSeconds, shot: shownSeconds }), "warning")
        : nothing
    }`;
}

/** Only for a shot that refers to its assets as they are: what each binding does is edited on the canvas. */
function referenceBoxes(
  { dirty, screen }: DramaWorkspace,
  { assetRevisions }: DramaProjectDocument,
  shot: DramaShot,
): TemplateResult[] | undefined {
  if (assetRevisions.length === 0) return undefined;
  // Null until the row has been rendered once. The boxes then take their state from the shot.
  const row = screen.body.querySelector(`[data-drama-shot-row="${CSS.escape(shot.id)}"]`);
  return assetRevisions.map((asset) => {
    const { id } = asset;
    // Ticks on the page count only while there are unsaved changes. Otherwise, or if an asset has
    // no box yet, the stored revision ids decide.
    const box = dirty ? row?.querySelector<HTMLInputElement>(`[data-drama-ref="${CSS.escape(id)}"]`) : null;
    return html`<label>
      <input
        type="checkbox"
        data-drama-ref=${id}
        .checked=${live(box ? box.checked : shot.assetRevisionIds.includes(id))}
      />${assetLabel(asset)}
    </label>`;
  });
}

/** "12-27 14:20": beside a film, "42 minutes" would read as its length. */
const madeAt = (createdAt: string): string => messageTimeLabel(createdAt).slice(5, -3);
