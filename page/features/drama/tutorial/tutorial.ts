/*
 * Runs a three-step walk-through in a modal dialog, with a second dialog inside it that shows the
 * film large. A control calls view.act, which drops an action that isn't allowed at the moment;
 * otherwise its handler changes the local state, and draw renders the screen from that state
 * again. In the guided form wayOn names the one action that leads on, and both isAllowed and guide
 * follow it, so the enabled control and the marked one agree. Each way out runs through end, which
 * takes effect once.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { keyed } from "lit-html/directives/keyed.js";
import { TUTORIAL_MEDIA_ADDRESS } from "../../../../shared/drama/tutorial-sample.ts";
import { createModal } from "../../../controls/floating/modal.ts";
import { icon } from "../../../controls/icon.ts";
import { attachCorvantaClickGuidance, removeCorvantaClickGuidance } from "../studio/click-guidance.ts";
import { pauseFilms } from "../studio/layers.ts";
import type { DramaTutorialOptions } from "../studio/screens.ts";
import { findTutorialMedia } from "./media.ts";
import { professionalSteps } from "./professional-steps.ts";
import { quickSteps } from "./quick-steps.ts";
import { refinedPrompt, type TutorialSample, tutorialSample } from "./sample.ts";
import { markDramaTutorialSeen } from "./seen.ts";
import { t } from "./texts.ts";
import { control, film, type TutorialAction, type TutorialView, twoDigits } from "./view.ts";
import "./tutorial.css";

type Mode = DramaTutorialOptions["mode"];
type EndReason = Parameters<DramaTutorialOptions["onClose"]>[0];

export interface FreeTutorialOptions {
  /** False lets the user go back, change the example and type into it. */
  guided?: boolean;
  media?: TutorialSample;
  /** At the end, if the user went over to the other example. */
  onModeChange?(mode: Mode): void;
}

export interface DramaTutorial {
  element: HTMLElement;
  close(): void;
}

const steps = { quick: quickSteps, professional: professionalSteps };
/**
 * Steps count from 0, so this is the third one, which the foot shows as "03 / 03".
 */
const LAST_STEP = 2;

/** Shows how a film comes about, with an example that costs nothing. The rest of the window waits until it ends. */
export function openDramaTutorial(
  container: HTMLElement,
  options: Partial<DramaTutorialOptions> & FreeTutorialOptions & { mode: Mode },
): DramaTutorial {
  const isGuided = options.guided ?? true;
  // A copy, because refine and the prompt fields write into the sample. The caller's media keeps
  // its texts.
  const sample = structuredClone(options.media ?? tutorialSample());
  const dialog = createModal("dialog drama-tutorial", (cause) => cause.type === "keydown" && end("close"));
  const filmDialog = createModal("dialog drama-tutorial-theatre", (cause) => cause.type === "keydown" && closeFilm());
  const media = findTutorialMedia(options.resolveMedia, draw);
  let mode = options.mode;
  let step = 0;
  let isRefined = false;
  let isFilmViewed = false;
  let hasEnded = false;
  // The control that carries the guidance now, kept so that the mark can be taken off when the way
  // on moves or the tutorial ends.
  let target: Element | undefined;

  /** Besides leaving, the guided form has one way on. */
  function wayOn(): TutorialAction {
    // The film dialog comes first, as it lies over the step. In professional mode the ways on
    // follow as next, refine, next, expand-film, preview-close, complete; quick mode has the same
    // order without refine.
    if (filmDialog.open) return "preview-close";
    if (mode === "professional" && step === 1 && !isRefined) return "refine";
    if (step < LAST_STEP) return "next";
    return isFilmViewed ? "complete" : "expand-film";
  }

  const view: TutorialView = {
    sample,
    media,
    isGuided,
    isRoleChosen: false,
    isAllowed: (action) => !isGuided || action === "close" || action === "skip" || action === wayOn(),
    act(action) {
      // Asked again at the time of the call, since the state may have moved on after the control
      // was drawn.
      if (view.isAllowed(action)) actions[action]();
    },
  };

  // The Record type makes the compiler ask for a handler as soon as TutorialAction gets a new
  // member.
  const actions: Record<TutorialAction, () => void> = {
    close: () => end("close"),
    skip: () => end("skip"),
    complete: () => end("complete"),
    "preview-close": closeFilm,
    "expand-film": openFilm,
    "switch-quick": () => changeMode("quick"),
    "switch-professional": () => changeMode("professional"),
    role() {
      view.isRoleChosen = !view.isRoleChosen;
      draw();
    },
    previous: () => goTo(Math.max(0, step - 1)),
    next: () => goTo(Math.min(LAST_STEP, step + 1)),
    // Stays on the same step: isRefined turns the way on from refine to next, and goTo redraws and
    // moves the focus there.
    refine() {
      sample.shots[0]!.prompt = refinedPrompt();
      isRefined = true;
      goTo(step);
    },
  };

  // Only the free form gets here, because wayOn never names a switch action.
  function changeMode(chosen: Mode): void {
    mode = chosen;
    isRefined = false;
    isFilmViewed = false;
    goTo(0);
  }

  function goTo(next: number): void {
    // Paused while the old screen is still in the dialog; for another step draw replaces its
    // elements. The focus comes last, as it looks for a control that draw has just rendered.
    pauseFilms(dialog);
    step = next;
    draw();
    focusWayOn();
  }

  // Takes the first enabled control that doesn't leave. In the guided form that is the way on; in
  // the free form it is whichever comes first in the dialog.
  function focusWayOn(): void {
    const controls = dialog.querySelectorAll<HTMLButtonElement>("[data-tutorial-action]:enabled");
    const first = [...controls].find(({ dataset }) => !/^(close|skip)$/.test(dataset.tutorialAction!));
    first?.focus({ preventScroll: true });
  }

  function openFilm(): void {
    pauseFilms(dialog);
    // Opening the film counts as having viewed it, however little of it plays. After closing it
    // wayOn gives complete.
    isFilmViewed = true;
    // Must precede draw, which fills the film dialog only while it is open; guide and wayOn read
    // the same state.
    filmDialog.showModal();
    draw();
    filmDialog.querySelector<HTMLElement>("[data-tutorial-action=preview-close]")?.focus();
  }

  /** The browser gives the focus back; in the guided form the way on has changed since. */
  function closeFilm(): void {
    // Closing a dialog only hides it, so a playing film would go on sounding.
    pauseFilms(filmDialog);
    filmDialog.close();
    draw();
    if (isGuided) focusWayOn();
  }

  function end(reason: EndReason): void {
    if (hasEnded) return;
    // Set before dialog.close(), whose close event calls end("close") once more. After
    // end("complete") that second call returns here, and onClose hears "complete" alone.
    hasEnded = true;
    if (target) removeCorvantaClickGuidance(target);
    pauseFilms(dialog);
    markDramaTutorialSeen(mode);
    dialog.close();
    options.onClose?.(reason);
    if (mode !== options.mode) options.onModeChange?.(mode);
  }

  function draw(): void {
    // Media holds draw as a callback, so a call may still come after the end.
    if (hasEnded) return;
    Object.assign(dialog.dataset, { mode, step });
    // The key, such as "quick 1", gives each mode and step fresh elements, while a redraw of the
    // same step keeps them. The film dialog is one lasting element with a render of its own, so it
    // stays open across redraws.
    render(html`${head()} ${keyed(`${mode} ${step}`, screen())} ${foot()} ${filmDialog}`, dialog);
    if (filmDialog.open) render(theatre(), filmDialog);
    if (isGuided) guide();
  }

  const other = (): Mode => (mode === "quick" ? "professional" : "quick");

  const head = (): TemplateResult =>
    html`<header class="drama-head">
      ${control(view, "close", { label: t(isGuided ? "leave" : "back"), icon: "arrow-left", kind: "quiet" })}
      <h2>${t("title")}</h2>
      <p class="aside">${t(mode)}</p>
      <div class="tools">
        ${isGuided ? nothing : control(view, `switch-${other()}`, { label: t(mode === "quick" ? "showProfessional" : "showQuick"), kind: "quiet" })}
        <span class="status-badge">${t("badge")}</span>
      </div>
    </header>`;

  const screen = (): TemplateResult =>
    html`<main class="drama-tutorial-screen" data-tutorial-screen=${step}>${steps[mode][step]!(view)}</main>`;

  // The span in the guided card has no binding: guide writes its text after each render.
  const foot = (): TemplateResult =>
    html`<footer class="drama-foot">
      <span class="steps">${twoDigits(step)} / 03</span>
      ${isGuided ? html`<p class="guided" data-tutorial-guided-card role="status">${icon("pointer")}<span></span></p>` : html`<p></p>`}
      <span class="drama-note" data-tutorial-media-status role="status">${
        media.hasFailed() ? t(TUTORIAL_MEDIA_ADDRESS ? "online" : "noMedia") : nothing
      }</span>
      ${isGuided || step === 0 ? nothing : control(view, "previous", { label: t("previous"), kind: "quiet" })}
      ${control(view, "skip", { label: t("skip"), kind: "quiet", ...(!isGuided && { icon: "x", iconOnly: true }) })}
    </footer>`;

  const theatre = (): TemplateResult =>
    html`<header class="drama-head">
        ${control(view, "preview-close", { label: t("toTutorial"), icon: "arrow-left", kind: "quiet" })}
        <h2>${sample.title}</h2>
        <div class="tools">${control(view, "skip", { label: t("leave"), kind: "quiet" })}</div>
      </header>
      ${film(view, t("wholeFilm"), true)}`;

  /** Marks the one control that leads on, and says so in words. */
  function guide(): void {
    // The words stay in the main dialog's foot, but the control to mark is looked for in the
    // dialog on top.
    const place = filmDialog.open ? filmDialog : dialog;
    const next = place.querySelector(`[data-tutorial-action="${wayOn()}"]`) ?? undefined;
    if (next !== target) {
      if (target) removeCorvantaClickGuidance(target);
      target = next;
    }
    if (next) attachCorvantaClickGuidance(next);
    next?.scrollIntoView({ block: "nearest" });
    const label = next?.textContent?.trim();
    const words = dialog.querySelector("[data-tutorial-guided-card] > span")!;
    // A control without text, or none at all, leaves only the hint that one can leave.
    words.textContent = label ? t("press", { label }) : t("leaveAnytime");
  }

  dialog.ariaLabel = t("name");
  Object.assign(dialog.dataset, { dramaTutorial: "true", guided: isGuided });
  filmDialog.ariaLabel = t("wholeFilm");
  filmDialog.dataset.tutorialExpanded = "true";
  // Nothing that happens here concerns the studio behind.
  for (const type of ["click", "input", "keydown"]) dialog.addEventListener(type, (event) => event.stopPropagation());
  // Catches a close that didn't come through end, and removes the element in either case. Close
  // events don't bubble, so closing the film dialog doesn't end the tutorial.
  dialog.addEventListener("close", () => {
    end("close");
    dialog.remove();
  });
  // showModal throws for a dialog outside the document, so the dialog is appended first. The first
  // draw also puts the film dialog in place for later.
  container.append(dialog);
  draw();
  dialog.showModal();
  focusWayOn();
  return { element: dialog, close: () => end("close") };
}
