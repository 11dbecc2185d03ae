// A row of skills, each chosen with one click, that pages sideways when it is longer than the composer.
import { html, nothing, render } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import { motionReduced } from "../../conversation/text/streaming/reduced-motion.ts";
import { skillIconClass } from "../../conversation/text/streaming/skill-chips.ts";
import { currentLanguage, defineTexts } from "../../texts/texts.ts";

const t = defineTexts({
  skills: { "zh-CN": "技能", "en-US": "Skills" },
  previous: { "zh-CN": "上一组技能", "en-US": "Previous skills" },
  next: { "zh-CN": "更多技能", "en-US": "More skills" },
});

export interface SkillShortcut {
  id: string;
  name: string;
  summary?: string;
  description?: string;
}

export interface SkillShortcutsView {
  /** Those that can be chosen. */
  skills: readonly SkillShortcut[];
  /**
   * Marks the matching shortcut as pressed; null, or an id that isn't in `skills`, marks none.
   */
  activeSkillId: string | null;
  /**
   * Clicks are ignored while this is set, but the shortcuts stay in the row and can be focused.
   */
  disabled: boolean;
}

/**
 * `update` can be called as often as state changes, since it skips a view that would look the
 * same. After `destroy` it does nothing.
 */
export interface ComposerSkillShortcuts {
  update(view: SkillShortcutsView): void;
  clear(): void;
  destroy(): void;
}

/** The width of a page button, under which no shortcut should come to rest. */
const EDGE = 36;
/**
 * The least distance that a page button scrolls, however narrow the row is.
 */
const SHORTEST_PAGE = 160;

export function createComposerSkillShortcuts(options: {
  root: HTMLElement;
  onSelect(skill: SkillShortcut): void;
}): ComposerSkillShortcuts {
  const { root, onSelect } = options;
  // The last drawn view as JSON, against which `update` compares the next one.
  let signature = "";
  let destroyed = false;
  // Looked up on each use, as the row exists only once `draw` has run and is gone after `destroy`.
  // Callers must stay between the two.
  const track = () => root.querySelector<HTMLElement>(".composer-skill-shortcuts")!;

  function draw({ skills, activeSkillId, disabled }: SkillShortcutsView): void {
    // Shortcuts that can't be chosen still take the focus: it is how the keyboard scrolls the row.
    const shortcut = (skill: SkillShortcut) =>
      html`<button
        type="button"
        class="composer-skill-shortcut"
        data-composer-skill-shortcut=${skill.id}
        data-tooltip=${skill.summary || skill.description || skill.name}
        aria-pressed=${skill.id === activeSkillId}
        aria-disabled=${disabled}
        @click=${() => disabled || onSelect(skill)}
        @focus=${reveal}
      >
        <i class="composer-skill-shortcut-icon ${skillIconClass}" aria-hidden="true"></i>${skill.name}
      </button>`;
    render(
      html`<div class="composer-skill-shortcuts-root">
        ${pageButton("previous", -1)}
        <div class="composer-skill-shortcuts" role="toolbar" aria-label=${t("skills")} @keydown=${walk}>
          ${repeat(skills, ({ id }) => id, shortcut)}
        </div>
        ${pageButton("next", 1)}
      </div>`,
      root,
    );
    // The observer below watches the row's own box, which needn't change when shortcuts are added
    // or removed, so the page buttons are synced by hand after each drawing.
    syncPageButtons();
  }

  function pageButton(name: "previous" | "next", direction: number) {
    // Turns by the width that is free of both page buttons, so that a shortcut half hidden at one
    // edge comes fully into view. A row 600 wide moves by 600 - 72 = 528; one 200 wide would move
    // by 128 and is raised to 160.
    const turn = () =>
      scrollTo(track().scrollLeft + direction * Math.max(SHORTEST_PAGE, track().clientWidth - 2 * EDGE));
    return html`<button type="button" class="icon-button small" data-page=${name} aria-label=${t(name)} @click=${turn}>
      <i class="ti ti-${direction < 0 ? "chevron-left" : "chevron-right"}" aria-hidden="true"></i>
    </button>`;
  }

  function syncPageButtons(): void {
    const { scrollLeft, scrollWidth, clientWidth } = track();
    // Positions can be fractional, so two pixels of slack count as the end. With 900 of content in
    // a row of 600, `max` is 300 and the next button hides from 298 on.
    const max = scrollWidth - clientWidth;
    root.querySelector<HTMLElement>("[data-page=previous]")!.hidden = max < 2 || scrollLeft < 2;
    root.querySelector<HTMLElement>("[data-page=next]")!.hidden = max < 2 || scrollLeft >= max - 2;
  }

  function scrollTo(left: number): void {
    track().scrollTo({ left, behavior: motionReduced() ? "instant" : "smooth" });
  }

  // Scrolls just far enough to clear the page buttons. In a row 600 wide at position 0, a shortcut
  // at 580 that is 100 wide ends at 680, past 564, so the row goes to 580 + 100 - 600 + 36 = 116
  // and the shortcut ends at 564. A negative target is clamped to 0 by the browser.
  function reveal({ currentTarget }: FocusEvent): void {
    const { offsetLeft: left, offsetWidth } = currentTarget as HTMLElement;
    const { scrollLeft, clientWidth } = track();
    if (left < scrollLeft + EDGE) scrollTo(left - EDGE);
    else if (left + offsetWidth > scrollLeft + clientWidth - EDGE) scrollTo(left + offsetWidth - clientWidth + EDGE);
  }

  function walk(event: KeyboardEvent): void {
    const buttons = [...track().querySelectorAll("button")];
    const current = buttons.indexOf(event.target as HTMLButtonElement);
    // Keys that aren't listed give undefined and keep their default action. The ends don't wrap:
    // the left arrow on the first shortcut yields -1, where there is no button, so the focus
    // stays.
    const target = { ArrowLeft: current - 1, ArrowRight: current + 1, Home: 0, End: buttons.length - 1 }[event.key];
    if (target === undefined || current < 0 || event.isComposing) return;
    event.preventDefault();
    // The browser's own scrolling is held back because the focus event runs `reveal`, which also
    // allows for the page buttons.
    buttons[target]?.focus({ preventScroll: true });
  }

  // Draws an empty row instead of removing it, so that `track` still finds its element.
  function clear(): void {
    signature = "";
    draw({ skills: [], activeSkillId: null, disabled: false });
  }

  // Has to come before the observer and the scroll listener, as this first drawing creates the row
  // they attach to. Later drawings use the same template, so lit-html keeps that element and both
  // stay attached.
  clear();
  const sizes = new ResizeObserver(syncPageButtons);
  sizes.observe(track());
  track().addEventListener("scroll", syncPageButtons, { passive: true });

  return {
    update(view) {
      // Everything that shows must be in here, or a change to it would not be drawn. The language
      // belongs to it because the labels are translated while drawing.
      const shown = view.skills.map(({ id, name, summary, description }) => [id, name, summary || description]);
      const next = JSON.stringify([shown, view.activeSkillId, view.disabled, currentLanguage()]);
      // Without the check for `destroyed`, a late update would fill the emptied root again.
      if (destroyed || next === signature) return;
      signature = next;
      draw(view);
    },
    clear,
    destroy() {
      destroyed = true;
      // Ends the observation before the row goes, so that `syncPageButtons` isn't called for an
      // element that `track` can no longer find.
      sizes.disconnect();
      render(nothing, root);
    },
  };
}
