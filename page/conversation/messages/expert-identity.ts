// Who answers a turn that was sent to an expert.
import type { SessionMessage } from "../../../shared/session/session.ts";
import { state } from "../../shell/state.ts";
import { element, icon } from "../element.ts";

export interface ExpertPresentation {
  name: string;
  /** The title under which the expert is shown; may be empty. */
  profession: string;
  /** The address of a picture. */
  avatar?: string;
}

/** By expert id: the pictures, and the names of experts whom the catalogue no longer lists. No pictures ship yet. */
export const expertPresentations = new Map<string, ExpertPresentation>();

export function createExpertAvatar(expertId: string): HTMLElement {
  const picture = expertPresentations.get(expertId)?.avatar;
  const face = picture ? element("img", { src: picture, alt: "", draggable: "false" }) : icon("ti ti-user-star");
  return element("span", { class: "expert-avatar", "aria-hidden": "true" }, face);
}

export function appendTurnExpertIdentity(target: Element, prompt: SessionMessage): void {
  const expertId = prompt.expertContext?.expertId;
  if (!expertId) return;
  const catalog = state.bootstrap?.expertCatalog;
  const expert = catalog?.find(({ id }) => id === expertId) ?? expertPresentations.get(expertId);
  if (!expert) return;
  const attributes = { class: "thread-expert-author", "data-turn-expert": expertId };
  target.append(element("div", attributes, createExpertAvatar(expertId), expert.profession || expert.name));
}
