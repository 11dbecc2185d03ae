/*
 * Draws two foldable tools, one that suggests a rewording of the requirement and one that makes a
 * picture. Their state lives in workbench.tools: typing writes it and asks for a redraw, while
 * submitting starts a method there whose outcome shows in a later drawing. Both share the one-line
 * form at the end.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { progressLine } from "../../../controls/content/progress.ts";
import { icon } from "../../../controls/icon.ts";
import { t } from "../texts.ts";
import type { Workbench } from "../work/workbench.ts";

/** Below the requirement: a sentence on how it should read, and the suggestion that comes back. */
export function rewriteTool(workbench: Workbench): TemplateResult | typeof nothing {
  const { tools, requirement, isBusy } = workbench;
  // Blank text leaves nothing to reword, but an existing proposal keeps the tool visible even if
  // the requirement has been emptied since, so that it can still be discarded or undone.
  if (!requirement.trim() && !tools.proposal) return nothing;
  return html`<details class="disclosure image-to-ui-rewrite" ?open=${tools.proposal !== null}>
    <summary>${icon("chevron-right")}${t("rewrite")}</summary>
    ${
      tools.proposal
        ? proposalView(workbench)
        : oneLine({
            label: t("instruction"),
            value: tools.instruction,
            action: t("propose"),
            disabled: isBusy || tools.working !== null,
            type: (text) => {
              tools.instruction = text;
              workbench.changed();
            },
            run: () => void tools.propose(),
          })
    }
  </details>`;
}

/**
 * Expects a proposal to exist; rewriteTool checks that before calling.
 */
function proposalView({ tools }: Workbench) {
  const { state, before, answer } = tools.proposal!;
  // The order of these checks matters. A proposal still being asked for has no usable answer, so
  // it must be caught before a missing answer is reported as a failure. An applied one offers undo
  // alone, and what remains is an answer waiting for a decision.
  if (state === "asked") return html`<p role="status">${t("proposing")}</p>`;
  const button = (text: "apply" | "discard" | "undo", run: () => void) =>
    html`<button type="button" class="button small" @click=${run}>${t(text)}</button>`;
  const discard = button("discard", () => tools.discardProposal());
  if (!answer) return html`<p>${t("notProposed")}</p>${discard}`;
  if (state === "applied") return html`<p>${answer.summary}</p>${button("undo", () => tools.undoProposal())}`;
  return html`<p>${answer.summary}</p>
    <dl>
      <dt>${t("before")}</dt><dd class="before">${before}</dd>
      <dt>${t("after")}</dt><dd>${answer.proposedPrompt}</dd>
    </dl>
    <ul>
      ${answer.preserved.map((text) => html`<li>${t("preserved")}${text}</li>`)}
      ${answer.conflicts.map((text) => html`<li class="conflict">${t("conflicts")}${text}</li>`)}
    </ul>
    <div class="actions">${discard}${button("apply", () => tools.applyProposal())}</div>`;
}

/** Makes a single picture and puts it into the page. */
export function assetTool(workbench: Workbench): TemplateResult | typeof nothing {
  const { tools, environment, isBusy } = workbench;
  if (!environment.hasPictures) return nothing;
  // The picture below stays until tools.asset is cleared, and inserting it is disabled only by a
  // busy workbench, not by a working tool.
  return html`<details class="disclosure image-to-ui-asset" ?open=${tools.isAssetRecovered}>
    <summary>${icon("chevron-right")}${t("generateAsset")}</summary>
    ${oneLine({
      label: t("assetPrompt"),
      value: tools.assetPrompt,
      action: t("generateAsset"),
      disabled: isBusy || tools.working !== null,
      type: (text) => {
        tools.assetPrompt = text;
        workbench.changed();
      },
      run: () => void tools.generateAsset(),
    })}
    ${tools.working === "asset" ? progressLine({ text: t("drawingAsset") }) : nothing}
    ${
      tools.asset
        ? html`<img src=${tools.asset} alt=${tools.assetPrompt} />
            <button type="button" class="button small" ?disabled=${isBusy} @click=${() => tools.insertAsset()}>
              ${icon("photo-plus")}${t("insertAsset")}
            </button>`
        : nothing
    }
  </details>`;
}

interface OneLine {
  /** Also the placeholder. */
  label: string;
  value: string;
  action: string;
  disabled: boolean;
  type(text: string): void;
  run(): void;
}

/**
 * A form lets Enter and the button do the same thing, and a disabled button also stops Enter from
 * submitting. Cancelling the default keeps the browser from leaving the page. The live binding
 * makes the input follow the stored value even after the user has typed.
 */
function oneLine({ label, value, action, disabled, type, run }: OneLine) {
  return html`<form
    class="image-to-ui-line"
    @submit=${(event: Event) => {
      event.preventDefault();
      run();
    }}
  >
    <input
      class="input"
      aria-label=${label}
      placeholder=${label}
      .value=${live(value)}
      @input=${({ target }: Event) => type((target as HTMLInputElement).value)}
    />
    <button class="icon-button" aria-label=${action} data-tooltip=${action} ?disabled=${disabled}>${icon("wand")}</button>
  </form>`;
}
