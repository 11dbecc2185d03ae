// Small notes that lead a new user from one step to the next. Each is shown until it was dismissed or followed once.
import { html, nothing, type TemplateResult } from "lit-html";
import { icon } from "../../../controls/icon.ts";
import { readStoredValue, writeStoredValue } from "../../../controls/stored-value.ts";
import { attachCorvantaClickGuidance, removeCorvantaClickGuidance } from "../studio/click-guidance.ts";
import { isDramaTutorialSeen } from "../tutorial/seen.ts";
import type { QuickScreen } from "./quick-screen.ts";
import { t } from "./texts.ts";

/** The control that each hint points at, and where the focus goes when the hint is dismissed. */
const controls = {
  role: { guided: "[data-drama-quick-material=character]", next: "[data-drama-quick-brief]" },
  confirm: { guided: "[data-drama-quick-confirm-open]", next: "[data-drama-quick-confirm-open]" },
  continuation: {
    guided: "[data-drama-quick-continue=next], .drama-quick-professional-next",
    next: "[data-drama-quick-continue=next]",
  },
} as const;

export type HintName = keyof typeof controls;

/** The last one has no note: it only marks its control. */
type SeenName = HintName | "inspiration";

const keyOf = (name: SeenName) => `corvanta.drama.quick.hint.${name}`;

export const isSeen = (name: SeenName): boolean => readStoredValue(keyOf(name)) === "1";

export const rememberSeen = (name: SeenName): void => {
  writeStoredValue(keyOf(name), "1");
};

export function hint(screen: QuickScreen, name: HintName): TemplateResult | typeof nothing {
  if (isSeen(name) || isDramaTutorialSeen("quick")) return nothing;
  return html`<span class="drama-hint" role="status" data-drama-quick-hint=${name}>
    ${icon("bulb")}<span>${t(`hint.${name}`)}</span>
    <button
      type="button"
      class="icon-button small"
      aria-label=${t("hint.close")}
      @click=${() => dismissHint(screen, name)}
    >
      ${icon("x")}
    </button>
  </span>`;
}

/** Also for a hint that isn't shown: whoever did what it suggests doesn't need it any more. */
export function dismissHint(screen: QuickScreen, name: HintName): void {
  if (isSeen(name)) return;
  const { container } = screen.options;
  const hadFocus = container.querySelector(`[data-drama-quick-hint=${name}]`)?.contains(document.activeElement);
  rememberSeen(name);
  for (const control of container.querySelectorAll<HTMLElement>(controls[name].guided)) {
    removeCorvantaClickGuidance(control);
  }
  screen.draw();
  if (hadFocus) container.querySelector<HTMLElement>(controls[name].next)?.focus({ preventScroll: true });
}

/** Marks what the shown hint points at. The way on from a finished film is marked even without a hint. */
export function guideTowardsHint(container: HTMLElement): void {
  const shown = container.querySelector<HTMLElement>("[data-drama-quick-hint]")?.dataset.dramaQuickHint;
  const guided = [
    ...(shown ? container.querySelectorAll(controls[shown as HintName].guided) : []),
    ...(isSeen("continuation") ? [] : container.querySelectorAll(".drama-quick-professional-next")),
  ];
  for (const control of guided) attachCorvantaClickGuidance(control);
}
