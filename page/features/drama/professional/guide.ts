/*
 * Puts a ring around a control and a card with a short text beside it. One record, open, stands
 * for the hint on screen, so another is refused until it has gone. show() checks the stored marks
 * and then relies on replay(), which builds the hint, starts listening and has place() position
 * it, again on each scroll and resize. A hint ends through dismiss(), which marks it as seen and
 * tells the owner, or through remove() alone, which leaves no mark.
 */
import { html, render } from "lit-html";
import { icon } from "../../../controls/icon.ts";
import { readStoredValue, writeStoredValue } from "../../../controls/stored-value.ts";
import { defineTexts } from "../../../texts/texts.ts";
import { attachCorvantaClickGuidance, removeCorvantaClickGuidance } from "../studio/click-guidance.ts";
import { isDramaTutorialSeen } from "../tutorial/seen.ts";
import "./guide.css";

/**
 * The card finds its texts by the name of the step, as in reviseShotTitle and reviseShot, so a new
 * step needs both keys.
 */
const t = defineTexts({
  close: { "zh-CN": "关闭提示", "en-US": "Close the hint" },
  refineEpisodeTitle: { "zh-CN": "精修本集分镜", "en-US": "Refine the shots" },
  refineEpisode: {
    "zh-CN": "镜头已就位。让 AI 统一润色画面与对白，满意后再采用。",
    "en-US": "The shots are in place. Let the AI polish their pictures and lines; nothing changes until you adopt it.",
  },
  reviseShotTitle: { "zh-CN": "只改这一镜", "en-US": "Change just this shot" },
  reviseShot: {
    "zh-CN": "写下修改要求，AI 会给出候选；采用前，原镜头保持不变。",
    "en-US": "Say what should change, and the AI suggests a version. The shot stays as it is until you adopt it.",
  },
});

export type ProfessionalGuideStep = "refineEpisode" | "reviseShot";

export interface DramaProfessionalGuideOptions {
  /** What each hint points at, looked up each time: it may have been drawn anew. */
  anchors: Record<ProfessionalGuideStep, () => HTMLElement | null>;
  /** The user has closed a hint. */
  onClose?(step: ProfessionalGuideStep): void;
}

/** Shows a first-time user one short hint at a time. */
export interface DramaProfessionalGuide {
  /** Returns true if the hint is shown now. Each is shown once. */
  show(step: ProfessionalGuideStep): boolean;
  /** Shows a hint again that was seen before. */
  replay(step: ProfessionalGuideStep): boolean;
  /** Closes the open hint as the user would. */
  dismiss(): void;
  dispose(): void;
}

/**
 * The step's name is part of the stored key: renaming a step shows its hint again to those who
 * have seen it.
 */
const seenKey = (step: ProfessionalGuideStep) => `corvanta.drama.guide.${step}`;

const RING_GAP = 6;
const CARD_GAP = 16;
/**
 * The pixels that place() sets aside for the card. The card itself isn't measured, so longer texts
 * may call for larger numbers.
 */
const CARD_ROOM = { width: 292, height: 126 };
const EDGE = 12;

export function createDramaProfessionalGuide({
  anchors,
  onClose,
}: DramaProfessionalGuideOptions): DramaProfessionalGuide {
  let open: { step: ProfessionalGuideStep; hint: HTMLElement; listening: AbortController } | undefined;
  /** The control that carries the mark. */
  let guided: HTMLElement | undefined;
  let isDisposed = false;

  const anchorOf = (step: ProfessionalGuideStep) => {
    const anchor = anchors[step]();
    // A detached element counts as missing: its box is all zeros, which would send the ring to the
    // corner of the window.
    return anchor?.isConnected ? anchor : undefined;
  };

  function replay(step: ProfessionalGuideStep): boolean {
    // The seen mark plays no part here. All refusals come before anything is built, so they leave
    // nothing to clear up.
    if (isDisposed || open || !anchorOf(step)) return false;
    const hint = document.createElement("section");
    hint.className = "drama-professional-guide";
    Object.assign(hint.dataset, { dramaProfessionalGuide: "true", step });
    render(
      html`<div class="drama-professional-guide-ring" data-guide-ring aria-hidden="true"></div>
        <div class="drama-professional-guide-card" data-guide-card role="status">
          <button type="button" class="icon-button small" data-guide-action="close" aria-label=${t("close")} @click=${dismiss}>
            ${icon("x")}
          </button>
          <h3>${t(`${step}Title`)}</h3>
          <p>${t(step)}</p>
        </div>`,
      hint,
    );
    document.body.append(hint);
    // One controller serves all three listeners, so remove() ends them with a single abort.
    const listening = new AbortController();
    open = { step, hint, listening };
    const { signal } = listening;
    document.addEventListener("keydown", closeByKey, { signal });
    // Scrolling inside a panel doesn't bubble up to the document, so only the capture phase hears
    // of it.
    document.addEventListener("scroll", place, { capture: true, signal });
    addEventListener("resize", place, { signal });
    // Comes after open is set and the hint is on the page, since place() does nothing without an
    // open hint.
    place();
    return true;
  }

  function place(): void {
    if (!open) return;
    const anchor = anchorOf(open.step);
    if (!anchor) {
      // Not dismiss(): the user hasn't closed the hint, so it must stay unseen and may be shown
      // another time.
      remove();
      return;
    }
    // A redraw may have put a new element in place of the old one, and the mark moves along. For
    // the same element nothing is attached again, however often the page scrolls.
    if (anchor !== guided) {
      if (guided) removeCorvantaClickGuidance(guided);
      attachCorvantaClickGuidance(anchor);
      guided = anchor;
    }
    const { left, top, right, bottom, width, height } = anchor.getBoundingClientRect();
    // The order is that of the template, ring before card; changing it there would swap their
    // positions here.
    const [ring, card] = open.hint.children as unknown as [HTMLElement, HTMLElement];
    Object.assign(ring.style, {
      left: `${Math.max(0, left - RING_GAP)}px`,
      top: `${Math.max(0, top - RING_GAP)}px`,
      width: `${width + 2 * RING_GAP}px`,
      height: `${height + 2 * RING_GAP}px`,
    });
    // In a window 1,000 wide, a control ending at 680 puts the card at 696. One ending at 950
    // would need 966, so the card is held at 708; that is left of 950, and the card goes below the
    // control.
    const cardLeft = Math.max(EDGE, Math.min(right + CARD_GAP, innerWidth - CARD_ROOM.width));
    // Where there is no room beside the control, the card would lie on it.
    const cardTop = cardLeft < right ? bottom + CARD_GAP : top;
    Object.assign(card.style, {
      left: `${cardLeft}px`,
      top: `${Math.max(EDGE, Math.min(cardTop, innerHeight - CARD_ROOM.height))}px`,
      maxHeight: `${Math.max(80, innerHeight - 2 * EDGE)}px`,
    });
  }

  function closeByKey(event: KeyboardEvent): void {
    // During text composition Escape belongs to the input method, and a key that another handler
    // has used is left alone.
    if (event.key !== "Escape" || event.isComposing || event.defaultPrevented) return;
    // Tells handlers that check defaultPrevented that this Escape is spent, so a panel around the
    // control can stay open.
    event.preventDefault();
    dismiss();
  }

  function dismiss(): void {
    if (!open) return;
    const { step, hint } = open;
    // Must be read before remove(): once the focused button is off the page, the hint no longer
    // holds the focus.
    const heldFocus = hint.contains(document.activeElement);
    writeStoredValue(seenKey(step), "1");
    remove();
    if (heldFocus) anchorOf(step)?.focus({ preventScroll: true });
    // Comes last, when open is already cleared, so the owner can show another hint from inside
    // this call.
    onClose?.(step);
  }

  // Works with nothing open too, so dispose() can call it at any time and more than once.
  function remove(): void {
    if (guided) removeCorvantaClickGuidance(guided);
    guided = undefined;
    open?.listening.abort();
    open?.hint.remove();
    open = undefined;
  }

  return {
    // The tutorial of professional mode says all of this.
    show: (step) => !isDramaTutorialSeen("professional") && readStoredValue(seenKey(step)) !== "1" && replay(step),
    replay,
    dismiss,
    dispose() {
      // From here on show() and replay() return false. An open hint goes without a mark, so a
      // later guide can show it again.
      isDisposed = true;
      remove();
    },
  };
}
