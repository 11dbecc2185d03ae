/*
 * Draws two lists from the workbench: the revisions of the open document and the stored projects.
 * A click hands the revision or the project id to the functions in projects.ts, and the rows are
 * disabled while the workbench is busy. The marked row is worked out from the workbench at each
 * drawing.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import type { ImageToUiRevision } from "../../../../shared/image-to-ui/documents.ts";
import { icon } from "../../../controls/icon.ts";
import { currentLanguage } from "../../../texts/texts.ts";
import { studioSection } from "../../prompt-studio/look/studio-layout.ts";
import { t } from "../texts.ts";
import { chooseRevision, readDocument } from "../work/projects.ts";
import type { Workbench } from "../work/workbench.ts";

/** The versions of the project, the newest first. */
export function versionList(workbench: Workbench): TemplateResult {
  const revisions = workbench.document?.revisions ?? [];
  // The index is the position in the stored order, before the list is turned round. With three
  // revisions the last one has index 2, is labelled version 3 and ends up at the top.
  const row = (revision: ImageToUiRevision, index: number) => {
    const { id, source, generation, createdAt } = revision;
    // Compared by identity, so workbench.revision must be the very object from the document's
    // list; an equal copy would leave no row marked.
    const isShown = revision === workbench.revision;
    return html`<button
      type="button"
      class="list-row image-to-ui-revision ${isShown ? "is-active" : ""} ${generation?.variant ? "is-variant-choice" : ""}"
      data-revision-id=${id}
      aria-current=${isShown}
      ?disabled=${workbench.isBusy}
      @click=${() => chooseRevision(workbench, revision)}
    >
      ${icon(source === "import" ? "upload" : source === "manual" ? "pencil" : "sparkles")}
      <span>
        ${t("version", { number: index + 1 })}
        ${generation?.variant ? html` · ${t("variant", { variant: generation.variant })}` : nothing}
      </span>
      <time datetime=${createdAt}>${timeText(createdAt)}</time>
    </button>`;
  };
  // Mapping comes first for two reasons: the numbers keep to the stored order, and reverse works
  // on the new array instead of turning round the document's own list.
  return studioSection(
    t("history"),
    html`<div class="image-to-ui-rows" data-image-to-ui-history>${revisions.map(row).reverse()}</div>`,
  );
}

/** Beside an open project the others are folded away. */
export function projectList(workbench: Workbench): TemplateResult | typeof nothing {
  const { projects, document, isBusy } = workbench;
  // With no projects even the heading is left out, whether or not a document is open.
  if (projects.length === 0) return nothing;
  const rows = html`<div class="image-to-ui-rows">
    ${projects.map(
      ({ id, title, revisionCount, updatedAt, isDamaged }) =>
        html`<button
          type="button"
          class="list-row"
          data-image-to-ui-document=${id}
          data-tooltip=${title}
          aria-current=${id === document?.id}
          ?disabled=${isBusy}
          @click=${() => readDocument(workbench, id)}
        >
          ${icon("layout")}<span>${isDamaged ? t("damagedProject") : title}</span>
          <small>${isDamaged ? nothing : revisionCount === 1 ? t("oneVersion") : t("versions", { count: revisionCount })}</small>
          <time datetime=${updatedAt}>${timeText(updatedAt)}</time>
        </button>`,
    )}
  </div>`;
  // Without an open document the list is the way to get to one, so it is drawn unfolded and needs
  // an aria-label in place of the summary.
  if (!document) return html`<section data-image-to-ui-projects aria-label=${t("projects")}>${rows}</section>`;
  return html`<details class="disclosure" data-image-to-ui-projects>
    <summary>${icon("chevron-right")}${t("projects")}</summary>
    ${rows}
  </details>`;
}

/**
 * Shown in the user's language and local time zone, without the year. The time elements keep the
 * unformatted value in their datetime attribute.
 */
const timeText = (time: string) =>
  new Date(time).toLocaleString(currentLanguage(), {
    month: "numeric",
    day: "numeric",
    hour: "2-digit",
    minute: "2-digit",
    hour12: false,
  });
