/*
 * Mounts the capability hub into a given element and keeps one view state, which the tabs, the
 * toolbar, the skill page and the expert dialog share through the `hub` object. A control calls
 * `change`, `setTab` or `run`; these merge into `view` and redraw synchronously, so the code after
 * them can already query the new elements. The page supplies the catalog through `update` and the
 * visibility through `setVisible`. Work that takes time goes through `run`, which refuses a second
 * action while one is marked busy and drops the outcome of one that a tab change or `destroy` has
 * overtaken.
 */
import { render as draw, html, nothing } from "lit-html";
import { canStartExpert } from "../../../shared/skills/expert-catalog.ts";
import { createModal, showModalWhile } from "../../controls/floating/modal.ts";
import { createLatestOnlyGuard } from "../../controls/latest-only.ts";
import { shownExpert, shownPlugin, shownSkill } from "../../texts/catalog-texts.ts";
import type { CapabilityConnectors } from "../connectors/connectors-tab.ts";
import { expertDialog } from "./expert-dialog.ts";
import { expertsView } from "./experts-view.ts";
import { createHubView, type Hub, type HubCallbacks, type HubCatalog, type HubTab } from "./hub-state.ts";
import { keepScrollPositions } from "./scroll-positions.ts";
import { skillDetail } from "./skill-detail.ts";
import { mountCapabilitySkillTooltip } from "./skill-tooltip.ts";
import { skillsView } from "./skills-view.ts";
import { t } from "./texts.ts";
import { toolbar } from "./toolbar.ts";

export interface CapabilityHub {
  /** Cheap for an unchanged catalog: the page calls it at every render. */
  update(catalog: HubCatalog): void;
  setTab(tab: HubTab): void;
  openConnector: CapabilityConnectors["openModal"];
  setVisible(visible: boolean): void;
  destroy(): void;
}

/** The catalog of experts, skills, apps and connectors. It reaches the rest of the page only through its callbacks. */
export function mountCapabilityHub(root: HTMLElement, callbacks: HubCallbacks): CapabilityHub {
  const shell = part("capability-hub-shell");
  const connectorsRoot = part("capability-hub-connectors");
  const dialog = createModal("dialog expert-dialog", () => hub.change({ dialogExpertId: null }));
  dialog.setAttribute("aria-labelledby", "expert-dialog-title");
  root.classList.add("capability-hub");
  root.replaceChildren(shell, connectorsRoot, dialog);

  const connectors = callbacks.mountConnectors(connectorsRoot);
  const tooltip = mountCapabilitySkillTooltip(root);
  const scrollPositions = keepScrollPositions(shell);
  const actions = createLatestOnlyGuard();
  const view = createHubView();
  let catalog: HubCatalog = { plugins: [], skills: [], experts: [], language: "" };
  // The catalog as the page passed it. It is kept beside `catalog` because `update` compares
  // identities, and the mapped arrays in `catalog` would never be identical to the page's own.
  let given = catalog;
  let catalogSignature = "";
  let visible = !root.hidden;
  let destroyed = false;

  const hub: Hub = {
    view,
    callbacks,
    get catalog() {
      return catalog;
    },
    change(changes) {
      Object.assign(view, changes);
      render();
    },
    setTab(tab) {
      // Work that has already started isn't stopped. Its `run` finds itself out of date when the
      // work ends and leaves the state of the new tab alone.
      actions.invalidate();
      hub.change({ tab, dialogExpertId: null, detailSkillId: null, busyAction: null, actionFailed: false });
    },
    openDetail(skillId) {
      hub.change({ detailSkillId: skillId, actionFailed: false });
      shell.querySelector("h1")?.focus();
    },
    closeDetail() {
      // The selector is built first, because setTab clears `detailSkillId`. The button is looked
      // up after the redraw, since the skill page stood in place of the list until then.
      const opener = `[data-hub-detail="${CSS.escape(`skill:${view.detailSkillId}`)}"]`;
      hub.setTab(view.tab);
      shell.querySelector<HTMLElement>(opener)?.focus({ preventScroll: true });
    },
    async run(action, work) {
      if (view.busyAction) return;
      const isCurrent = actions.begin();
      // Read before the redraw that marks the hub busy, since that redraw may disable the pressed
      // button.
      const pressed = document.activeElement as HTMLElement | null;
      hub.change({ busyAction: action, actionFailed: false });
      let actionFailed = false;
      try {
        await work();
      } catch (error) {
        console.error(`The hub's action "${action}" failed:`, error);
        actionFailed = true;
      }
      if (!isCurrent()) return;
      hub.change({ busyAction: null, actionFailed });
      // The button lost the focus while it was disabled, so a dialog that it opened can't give it back either.
      const refocus = () =>
        (pressed?.isConnected ? pressed : document.getElementById(`hub-tab-${view.tab}`))?.focus({
          preventScroll: true,
        });
      // With the focus on the body, nothing else has claimed it, so it goes back at once. Inside a
      // dialog it goes back when that dialog closes, and anywhere else it stays where it is.
      if (document.activeElement === document.body) refocus();
      else document.activeElement?.closest("dialog")?.addEventListener("close", refocus, { once: true });
    },
  };

  function render(): void {
    if (destroyed) return;
    // Undefined while the hub is hidden or when the id is null or unknown, which empties and
    // closes the dialog in the next two steps.
    const expert = visible ? catalog.experts.find(({ id }) => id === view.dialogExpertId) : undefined;
    draw(expert ? expertDialog(hub, expert) : nothing, dialog);
    showModalWhile(dialog, expert !== undefined);
    connectorsRoot.hidden = view.tab !== "connectors";
    connectors.setVisible(visible && view.tab === "connectors");
    tooltip.clear();
    // A redraw could disturb text that an input method is still composing in the search box, so
    // the shell waits. The dialog and the connectors have been brought up to date by then.
    if (!visible || view.composingSearch) return;
    root.ariaLabel = t("hub");
    const skill = catalog.skills.find(({ id }) => id === view.detailSkillId);
    draw(skill ? skillDetail(hub, skill) : html`${toolbar(hub)}${tabViews[view.tab](hub)}`, shell);
    scrollPositions.restore();
  }

  /** Takes back the choices that point at something which has left the catalog. */
  function dropStaleChoices(): void {
    const { experts, skills } = catalog;
    if (!experts.some(({ category }) => category === view.expertCategory)) view.expertCategory = "all";
    // An expert that is still listed but can't be started any more loses its dialog too.
    if (!experts.some((expert) => expert.id === view.dialogExpertId && canStartExpert(expert)))
      view.dialogExpertId = null;
    if (!skills.some(({ id }) => id === view.detailSkillId)) view.detailSkillId = null;
  }

  render();

  return {
    update(next) {
      // The skills carry their whole documents, and the page renders while text streams.
      if (catalogMembers.every((member) => next[member] === given[member])) return;
      given = next;
      catalog = shownCatalog(next);
      const signature = JSON.stringify(next);
      // New objects with equal contents get this far, for example a skill list rebuilt from the
      // same records. Comparing the text then spares the redraw.
      if (signature === catalogSignature) return;
      catalogSignature = signature;
      dropStaleChoices();
      render();
    },
    setTab: hub.setTab,
    openConnector: connectors.openModal,
    setVisible(isVisible) {
      if (destroyed) return;
      visible = isVisible;
      root.hidden = !visible;
      // Has to come before the redraw below, whose `restore` then places the scroll areas again.
      scrollPositions.markReset();
      // Empty changes still redraw. Hiding also resets the composing flag, because a flag left
      // true would keep the shell from being drawn at the next showing.
      hub.change(visible ? {} : { dialogExpertId: null, composingSearch: false });
    },
    destroy() {
      if (destroyed) return;
      // Set first, so that a late `change` still merges into `view` but draws nothing.
      destroyed = true;
      actions.invalidate();
      tooltip.destroy();
      connectors.destroy();
      root.replaceChildren();
    },
  };
}

const catalogMembers = ["plugins", "skills", "experts", "language"] as const;

const shownCatalog = ({ plugins, skills, experts, language }: HubCatalog): HubCatalog => ({
  plugins: plugins.map(shownPlugin),
  skills: skills.map(shownSkill),
  experts: experts.map(shownExpert),
  language,
});

/** The connectors draw themselves, below the shell. */
const tabViews = { experts: expertsView, skills: skillsView, connectors: () => nothing };

function part(className: string): HTMLDivElement {
  return Object.assign(document.createElement("div"), { className });
}
