/*
 * Builds the pieces that tutorial screens are put together from: controls, pictures, the film and
 * text fields. Each takes what it shows from a TutorialView and its sample and media. A press goes
 * back through the view's act, whereas typing writes straight into the sample, where the next
 * drawing finds it.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { icon } from "../../../controls/icon.ts";
import { type DramaAction, dramaAction } from "../look/action.ts";
import type { TutorialMedia } from "./media.ts";
import type { TutorialSample } from "./sample.ts";
import { t } from "./texts.ts";

/**
 * The names also end up in data-tutorial-action, by which the tutorial finds a control to focus or
 * mark. Renaming one means changing those selectors too.
 */
export type TutorialAction =
  | "close"
  | "skip"
  | "complete"
  | "preview-close"
  | "expand-film"
  | "switch-quick"
  | "switch-professional"
  | "role"
  | "previous"
  | "next"
  | "refine";

/** What the steps are drawn from. */
export interface TutorialView {
  /**
   * Changed in place: promptField writes the typed text into its shots.
   */
  sample: TutorialSample;
  media: TutorialMedia;
  /** Only the marked control leads on, and nothing can be typed. */
  isGuided: boolean;
  isRoleChosen: boolean;
  /**
   * Control takes this and act out of the view and calls them bare, so neither may rely on "this".
   */
  isAllowed(action: TutorialAction): boolean;
  act(action: TutorialAction): void;
}

/** A control of the tutorial; disabled while it isn't its turn. */
export function control(
  { isAllowed, act }: TutorialView,
  action: TutorialAction,
  look: Omit<DramaAction, "run">,
): TemplateResult {
  return dramaAction({
    ...look,
    disabled: !isAllowed(action),
    marks: { "data-tutorial-action": action },
    run: () => act(action),
  });
}

/** A picture of the sample, for a frame. */
export function picture({ media }: TutorialView, file: string, alternative = ""): TemplateResult {
  // Without an address a shimmer holds the place, under the same file mark as the picture.
  const address = media.address(file);
  return address
    ? html`<img src=${address} alt=${alternative} data-tutorial-file=${file} />`
    : html`<span class="drama-shimmer" data-tutorial-file=${file}></span>`;
}

export const figure = (view: TutorialView, file: string, alternative: string, caption: string): TemplateResult =>
  html`<figure>
    <span class="drama-frame">${picture(view, file, alternative)}</span>
    <figcaption>${caption}</figcaption>
  </figure>`;

/** The finished film. In the guided form it only plays where it is shown large. */
export function film({ sample, media }: TutorialView, label: string, hasControls: boolean): TemplateResult {
  const file = sample.finalVideo;
  // Goes from the video to its wrapper and finds the note beside it. The note's hidden attribute
  // is static in the template, so a redraw doesn't undo what the events have set: error shows the
  // note, loadeddata hides it again.
  const note = (event: Event) => (event.target as Element).parentElement?.querySelector<HTMLElement>(".told");
  const showNote = (isShown: boolean) => (event: Event) => note(event)?.toggleAttribute("hidden", !isShown);
  return html`<div class="drama-tutorial-film">
    <video
      src=${media.address(file) ?? nothing}
      poster=${media.address(sample.shots[0]!.poster) ?? nothing}
      aria-label=${label}
      data-tutorial-file=${file}
      preload="metadata"
      controlslist="nofullscreen nodownload noremoteplayback"
      playsinline
      disablepictureinpicture
      ?controls=${hasControls}
      @play=${() => media.hold(file, true)}
      @pause=${() => media.hold(file, false)}
      @error=${showNote(true)}
      @loadeddata=${showNote(false)}
    ></video>
    <p class="told" role="status" hidden>${icon("movie-off")}${t("filmFailed")}</p>
  </div>`;
}

/** A text of the sample that can be changed in the free form. */
export function textField(
  { isGuided }: TutorialView,
  field: { label: string; value: string; className: string; rows?: number; change(text: string): void },
): TemplateResult {
  // A textarea has no value attribute, so the text is bound to the property. The guided form
  // disables the field.
  return html`<textarea
    class=${field.className}
    rows=${field.rows ?? nothing}
    aria-label=${field.label}
    .value=${field.value}
    ?disabled=${isGuided}
    @input=${(event: Event) => field.change((event.target as HTMLTextAreaElement).value)}
  ></textarea>`;
}

export function promptField(view: TutorialView, index: number, className: string, label: string): TemplateResult {
  // The index must be that of an existing shot. The closure keeps the shot itself, so change needs
  // no lookup.
  const shot = view.sample.shots[index]!;
  return textField(view, {
    label,
    value: shot.prompt,
    className,
    change(text) {
      shot.prompt = text;
    },
  });
}

/** "01" */
export const twoDigits = (index: number): string => String(index + 1).padStart(2, "0");
