import { html, nothing, type TemplateResult } from "lit-html";
import { type DramaAction, dramaAction } from "./action.ts";
import "./look.css";

export interface DramaHead {
  /** Where the arrow at the left leads. A screen of the studio itself has none. */
  back?: Omit<DramaAction, "icon" | "kind"> | undefined;
  title: unknown;
  /** Quiet, after the title: the episode, or the state of saving. */
  detail?: unknown;
  /** Stands after the name: the choice of a scene. */
  beside?: unknown;
  /** Made by `dramaAction`; at the right edge, the accent last. */
  tools?: unknown;
}

/** The one bar that a drama screen has. It lies in `<header class="drama-head">`. */
export function dramaHead({ back, title, detail, beside, tools }: DramaHead): TemplateResult {
  return html`${back ? dramaAction({ ...back, icon: "arrow-left", kind: "quiet" }) : nothing}
    <h2>${title}</h2>
    ${detail ? html`<p class="aside">${detail}</p>` : nothing}
    ${beside}
    <div class="tools">${tools}</div>`;
}

export interface DramaHeading {
  title: unknown;
  /** Small buttons after the title: rename. */
  beside?: unknown;
  detail?: unknown;
  tools?: unknown;
}

/** The large title above a film's content, in `<header class="drama-heading">`. */
export function dramaHeading({ title, beside, detail, tools }: DramaHeading): TemplateResult {
  return html`<div class="name"><h1>${title}</h1>${beside}</div>
    ${detail ? html`<p>${detail}</p>` : nothing}
    <div class="tools">${tools}</div>`;
}

/** A sentence about the thing beside it: what happened, what to do next. */
export function dramaNote(
  text: unknown,
  tone: "neutral" | "progress" | "warning" | "danger" = "neutral",
): TemplateResult {
  return html`<p class="drama-note" data-tone=${tone} role=${tone === "danger" ? "alert" : "status"}>${text}</p>`;
}
