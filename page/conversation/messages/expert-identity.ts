// Who answers a turn that was sent to an expert.

import { render } from "lit-html";
import type { SessionMessage } from "../../../shared/session/session.ts";
import { expertPortrait } from "../../capabilities/drawings/expert-portrait.ts";
import { state } from "../../shell/state.ts";
import { shownExpert } from "../../texts/catalog-texts.ts";
import { defineTexts } from "../../texts/texts.ts";
import { element } from "../element.ts";

const t = defineTexts({ former: { "zh-CN": "已下架的专家", "en-US": "Former expert" } });

/**
 * Renders the template into a holder that is never attached and returns the element inside. The
 * portrait must therefore have one root element: any further ones would be left behind.
 */
export function createExpertAvatar(expertId: string): Element {
  const holder = document.createElement("div");
  render(expertPortrait(expertId), holder);
  return holder.firstElementChild!;
}

/**
 * Adds nothing for a prompt without an expert or while the catalog hasn't been loaded. An expert
 * that a loaded catalog doesn't list is named as a former one.
 */
export function appendTurnExpertIdentity(target: Element, prompt: SessionMessage): void {
  const expertId = prompt.expertContext?.expertId;
  if (!expertId) return;
  const catalog = state.bootstrap?.expertCatalog;
  if (!catalog) return;
  const expert = catalog.find(({ id }) => id === expertId);
  // The portrait is drawn from the id alone.
  const { profession, name } = expert ? shownExpert(expert) : { profession: "", name: t("former") };
  const attributes = { class: "thread-expert-author", "data-turn-expert": expertId };
  // The profession comes first. The name stands in when it is empty, which is how a former expert
  // gets its label.
  target.append(element("div", attributes, createExpertAvatar(expertId), profession || name));
}
