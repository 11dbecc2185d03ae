// What an approval covers, above the part of its card that scrolls.
import { html, nothing, type TemplateResult } from "lit-html";
import { byPlace, growingRows } from "../../controls/content/growing-rows.ts";
import { t } from "./texts.ts";
import { visibleName } from "./visible-text.ts";

/** Those that destroy something come first, since even this list ends somewhere. */
const actions = ["replace", "edit", "move", "write", "create", "copy", "into", "read", "search", "access"] as const;
export type TargetAction = (typeof actions)[number];

const destructive: readonly TargetAction[] = ["replace", "edit", "move"];

export interface Target {
  action: TargetAction;
  name: string;
  /** Of the text that is written. */
  lines?: number | undefined;
}

export interface Summary {
  targets: readonly Target[];
  /** The folder that the names are relative to. */
  folder?: string;
  /** How much there is to read below. */
  extent?: string;
}

export const linesLabel = (count: number): string => (count === 1 ? t("oneLine") : t("lines", { count }));

export function summaryView({ targets, folder, extent }: Summary): TemplateResult {
  const groups = actions
    .map((action) => ({ action, members: targets.filter((target) => target.action === action) }))
    .filter(({ members }) => members.length > 0);
  const counts = groups.map(({ action, members }) => `${t(`target.${action}`)} ${members.length}`);
  const totals = [...(targets.length > 1 ? counts : []), extent].filter(Boolean).join(" · ");
  return html`<section class="permission-summary" aria-label=${t("summary")}>
    <p><strong>${totals}</strong>${folder ? html`<code>${visibleName(folder)}</code>` : nothing}</p>
    ${
      targets.length > 0
        ? html`<ul>${growingRows(
            groups.flatMap(({ members }) => members),
            byPlace,
            targetView,
          )}</ul>`
        : nothing
    }
  </section>`;
}

function targetView({ action, name, lines }: Target): TemplateResult {
  return html`<li>
    <span class=${destructive.includes(action) ? "is-destructive" : ""}>${t(`target.${action}`)}</span>
    <code>${visibleName(name)}</code>
    ${lines === undefined ? nothing : html`<span>${linesLabel(lines)}</span>`}
  </li>`;
}
