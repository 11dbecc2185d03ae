// Who answers a turn that was sent to an expert.

import { render } from "lit-html";
import type { SessionMessage } from "../../../shared/session/session.ts";
import { expertPortrait } from "../../capabilities/drawings/expert-portrait.ts";
import { state } from "../../shell/state.ts";
import { shownExpert } from "../../texts/catalog-texts.ts";
import { element } from "../element.ts";

export function createExpertAvatar(expertId: string): Element {
  const holder = document.createElement("div");
  render(expertPortrait(expertId), holder);
  return holder.firstElementChild!;
}

export function appendTurnExpertIdentity(target: Element, prompt: SessionMessage): void {
  const expertId = prompt.expertContext?.expertId;
  if (!expertId) return;
  const catalog = state.bootstrap?.expertCatalog;
  const expert = catalog?.find(({ id }) => id === expertId);
  if (!expert) return;
  const { profession, name } = shownExpert(expert);
  const attributes = { class: "thread-expert-author", "data-turn-expert": expertId };
  target.append(element("div", attributes, createExpertAvatar(expertId), profession || name));
}
