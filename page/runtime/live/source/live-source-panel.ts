// The panel above the composer in which a file appears while the model writes it.
import { reconcileChildren } from "../../../conversation/text/streaming/reconcile-content.ts";
import { renderSourceLines } from "./source-lines.ts";
import { controlTexts } from "./source-texts.ts";

/** Whoever is this close to the end follows it. */
const followsWithin = 24;
/** Whoever is this far from the end is offered the way back. */
const offersJumpFrom = 28;

const icons = {
  expand: "ri-expand-diagonal-line",
  collapse: "ri-collapse-diagonal-line",
  down: "ri-arrow-down-s-line",
  bottom: "ri-skip-down-line",
};

/**
 * Numbers the areas that come without an id, so that each collapse button can name its own area in
 * aria-controls.
 */
let codeAreas = 0;

/** Puts the live tail before the composer, or brings the tail that stands there up to date. */
export function mountConversationLiveSourceHost(composer: Element, tail: HTMLElement): HTMLElement | undefined {
  const parent = composer.parentElement;
  if (!parent) return undefined;
  let host = parent.querySelector<HTMLElement>("[data-conversation-live-source-host]");
  if (!host) {
    host = document.createElement("section");
    host.className = "conversation-live-source-host";
    host.setAttribute("data-conversation-live-source-host", "true");
    composer.before(host);
  }
  const mounted = host.firstElementChild as HTMLElement | null;
  const turn = tail.dataset.turnLiveTail;
  // Tails without a turn don't count as the same one, even when two follow each other.
  const isSameTurn = Boolean(turn) && mounted?.dataset.turnLiveTail === turn;
  // Patching keeps the mounted element, and with it the scroll position and whether it is expanded
  // or collapsed. The patch comes last in the condition because it changes the page; if it returns
  // false, the new tail is put in whole.
  if (mounted && isSameTurn && !mounted.hidden && !tail.hidden && patchLiveSourceEvidence(mounted, tail)) return host;
  host.replaceChildren(tail);
  prepareLiveSourceView(tail);
  // The tail must be in the document by now, since an area without layout can't be scrolled.
  const { area } = panelOf(tail);
  if (area) scrollToEnd(area);
  return host;
}

/** Gives the tail's panel its controls, once. */
export function prepareLiveSourceView(root: HTMLElement): void {
  const { surface, head, area, code } = panelOf(root);
  // A tail without source is left alone, and the mark on the surface keeps a second call from
  // adding another set of buttons.
  if (!surface || !head || !area || !code || surface.dataset.sourceControls) return;
  surface.dataset.sourceControls = "true";
  renderSourceLines(code, code.textContent);
  // Any language that doesn't begin with "zh" gets English: "zh-TW" gives "zh-CN", "de" gives
  // "en-US".
  const language = (root.lang || document.documentElement.lang || "zh-CN").startsWith("zh") ? "zh-CN" : "en-US";
  // Makes the area reachable by keyboard, and lets the jump button hand the focus over to it.
  area.tabIndex = 0;
  area.id ||= `thread-source-code-${++codeAreas}`;
  area.role = "region";
  area.ariaLabel = controlTexts.code[language];

  const expand = control("expand", controlTexts.expand[language]);
  expand.dataset.sourceExpand = "true";
  expand.onclick = () => {
    // The toggle can change the area's height and so push the end out of view.
    keepEndInSight(area, () => surface.classList.toggle("is-expanded"));
    const isExpanded = surface.classList.contains("is-expanded");
    name(expand, controlTexts[isExpanded ? "compact" : "expand"][language]);
    setIcon(expand, isExpanded ? "collapse" : "expand");
  };

  const collapse = control("down", controlTexts.collapse[language]);
  collapse.dataset.sourceCollapse = "true";
  collapse.setAttribute("aria-controls", area.id);
  collapse.ariaExpanded = "true";
  collapse.onclick = () => {
    area.hidden = !area.hidden;
    collapse.ariaExpanded = String(!area.hidden);
    name(collapse, controlTexts[area.hidden ? "show" : "collapse"][language]);
    expand.disabled = area.hidden;
    // The constant jump is declared further down, which works because this handler runs on a
    // click, after the setup has finished.
    jump.hidden = true;
    // The file went on while it was out of sight.
    if (!area.hidden) scrollToEnd(area);
  };

  const jump = control("bottom", controlTexts.jumpToLatest[language]);
  jump.classList.add("thread-source-follow");
  jump.append(controlTexts.latest[language]);
  jump.hidden = true;
  jump.onclick = () => {
    scrollToEnd(area);
    // The focus moves before the button is hidden, as a hidden button can't keep it.
    area.focus({ preventScroll: true });
    jump.hidden = true;
  };
  area.addEventListener("scroll", () => {
    // At 27 pixels from the end the button is hidden, at 28 it shows.
    jump.hidden = area.hidden || distanceFromEnd(area) < offersJumpFrom;
  });

  head.append(expand, collapse);
  surface.append(jump);
}

/** Takes the news of a fresh tail over into the mounted one; false when one of them shows no source. */
export function patchLiveSourceEvidence(mounted: HTMLElement, fresh: HTMLElement): boolean {
  const { area, code } = panelOf(mounted);
  const { code: freshCode } = panelOf(fresh);
  if (!area || !code || !freshCode) return false;
  const text = freshCode.textContent;
  // Unchanged text is skipped, so the lines aren't rebuilt for nothing.
  if (code.textContent !== text) {
    keepEndInSight(area, () => {
      // Line elements exist only where the panel was prepared; one without them stays plain text.
      if (code.querySelector(".thread-source-line")) renderSourceLines(code, text);
      else code.textContent = text;
    });
  }
  for (const part of [".thread-live-source-head strong", ".thread-live-source-head > span"]) {
    const [shown, next] = [mounted.querySelector(part), fresh.querySelector(part)];
    if (shown && next && shown.textContent !== next.textContent) shown.textContent = next.textContent;
  }
  // Progress can move while the source stands still, so this lies outside the text check.
  const [progress, freshProgress] = [mounted, fresh].map((tail) => tail.querySelector(".thread-live-progress"));
  if (progress && freshProgress) reconcileChildren(progress, freshProgress);
  return true;
}

/**
 * A missing outer element makes the inner ones undefined too, so callers test the parts they need.
 */
function panelOf(root: HTMLElement) {
  const surface = root.querySelector<HTMLElement>(".thread-live-source");
  const area = surface?.querySelector<HTMLElement>(".thread-live-source-code");
  return {
    surface,
    head: surface?.querySelector<HTMLElement>(".thread-live-source-head"),
    area,
    code: area?.querySelector<HTMLElement>("code"),
  };
}

/** Whoever sees the end before the change sees it afterwards; everyone else stays where they read. */
function keepEndInSight(area: HTMLElement, change: () => void): void {
  // Measured before the change, because new text moves the end away. With a scroll height of 900,
  // a client height of 300 and scrollTop at 580 the distance is 20, so the panel follows. A hidden
  // area measures 0 throughout and would pass for being at its end, hence the check of its height.
  const follows = area.clientHeight > 0 && distanceFromEnd(area) <= followsWithin;
  change();
  if (follows) scrollToEnd(area);
}

const distanceFromEnd = (area: HTMLElement) => area.scrollHeight - area.clientHeight - area.scrollTop;

function scrollToEnd(area: HTMLElement): void {
  // The browser limits the value to the largest possible offset.
  area.scrollTop = area.scrollHeight;
}

function control(icon: keyof typeof icons, label: string): HTMLButtonElement {
  const button = document.createElement("button");
  button.type = "button";
  button.className = "thread-source-control";
  const glyph = document.createElement("i");
  glyph.ariaHidden = "true";
  // The glyph has to be the first child, where setIcon looks for it; the jump button's text is
  // appended after it.
  button.append(glyph);
  setIcon(button, icon);
  name(button, label);
  return button;
}

function setIcon(button: HTMLButtonElement, icon: keyof typeof icons): void {
  const glyph = button.firstElementChild as HTMLElement;
  glyph.className = `thread-ui-icon ${icons[icon]}`;
  glyph.dataset.threadUiIcon = icon;
}

function name(button: HTMLButtonElement, label: string): void {
  // The button may hold nothing but an icon, so the label serves both as tooltip and as its name
  // for screen readers.
  button.title = label;
  button.ariaLabel = label;
}
