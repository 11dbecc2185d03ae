import { html, nothing, type TemplateResult } from "lit-html";
import { icon } from "../../../controls/icon.ts";
import { elapsed } from "./elapsed.ts";
import { proportionOf } from "./ratio-choice.ts";
import "./look.css";

export interface ResultFrame {
  state: "queued" | "generating" | "completed" | "failed";
  /** "16:9" and so on. A finished picture takes the same place as its order. */
  ratio: string | undefined;
  /** The state in a word, the failure in a sentence, or the size of what was made. */
  text: string;
  /** When the work began, in milliseconds of the clock. */
  since?: number | undefined;
  /** The picture or film, once it exists. A picture fades in when it has loaded. */
  media?: unknown;
  /** Made by `iconAction`; shown on hover and focus, always in the order save, reference, again, library. */
  actions?: unknown;
  /** For a failure: the action that tries again, shown within the frame. */
  retry?: unknown;
  /** Quiet lines below: numbers for support, what was charged, where a copy lies. */
  notes?: unknown;
}

/**
 * One result, from its order to the finished work, always in the same place and proportion. The element around it has the
 * class "result-frame" and takes `resultFrameStyle`; all of them lie in a "result-grid".
 */
export function resultFrame(frame: ResultFrame): TemplateResult {
  return html`<div class="place" data-state=${frame.state}>
      ${frame.state === "completed" ? frame.media : waitingOrFailed(frame)}
      ${frame.actions ? html`<div class="result-actions">${frame.actions}</div>` : nothing}
    </div>
    ${frame.state === "completed" ? html`<p class="meta">${frame.text}</p>` : nothing}
    ${frame.notes ? html`<div class="notes">${frame.notes}</div>` : nothing}`;
}

function waitingOrFailed({ state, text, since, retry }: ResultFrame): TemplateResult {
  if (state === "failed") {
    return html`<div class="told" role="status">${icon("alert-circle")}<p>${text}</p>${retry ?? nothing}</div>`;
  }
  return html`<div class="told" role="status" aria-label=${text}>
    ${state === "queued" ? icon("clock") : html`<span class="working" aria-hidden="true"></span>`}
    <p>${text}${since === undefined ? nothing : html`<time aria-hidden="true">${elapsed(since)}</time>`}</p>
  </div>`;
}

/** The `style` of a result's element: its proportion, from which the grid makes rows of equal height. */
export const resultFrameStyle = (ratio: string | undefined): string => `--ratio: ${proportionOf(ratio) ?? 1}`;

/** For the "load" of a picture: it then fades in. */
export function fadeIn(event: Event): void {
  (event.target as HTMLElement).dataset.loaded = "";
}
