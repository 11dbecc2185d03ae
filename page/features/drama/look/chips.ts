import { html, type TemplateResult } from "lit-html";
import { icon } from "../../../controls/icon.ts";
import "./look.css";

/** A chosen reference, in `<button class="drama-chip">`; a press takes it away. */
export const referenceChip = (name: string, media: unknown): TemplateResult =>
  html`<span class="thumb">${media ?? icon("photo")}</span><span>${name}</span>${icon("x")}`;
