/*
 * Turns the environment's overlay into a cover with a sign, a title and a text, or into nothing
 * when there is no overlay. The "loading" look offers no buttons, since the user can only wait.
 * The "blocked" look offers a retry, which opens the workbench again, and adds the installation if
 * the overlay allows it.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { icon } from "../../../controls/icon.ts";
import { t } from "../texts.ts";
import { installRuntime, openWorkbench } from "../work/projects.ts";
import type { Workbench } from "../work/workbench.ts";

/** Lies over the panel until pages can be generated. */
export function environmentCover(workbench: Workbench): TemplateResult | typeof nothing {
  const { overlay } = workbench.environment;
  if (!overlay) return nothing;
  // These values are decided in the environment, so the wording and the right to install are not
  // judged again here.
  const { look, title, text, canInstall } = overlay;
  return html`<div class="image-to-ui-cover" data-state=${look}>
    <div class="studio-place" role="status">
      <span class="sign">${look === "loading" ? html`<span class="working"></span>` : icon("alert-triangle")}</span>
      <p><b>${title}</b><span>${text}</span></p>
      ${
        look === "blocked"
          ? html`<div class="actions">
              <button type="button" class="button" @click=${() => openWorkbench(workbench)}>${t("retry")}</button>
              ${
                canInstall
                  ? html`<button type="button" class="button primary" @click=${() => installRuntime(workbench)}>
                      ${t("install")}
                    </button>`
                  : nothing
              }
            </div>`
          : nothing
      }
    </div>
  </div>`;
}
