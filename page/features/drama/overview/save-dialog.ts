import { html } from "lit-html";
import { openDialog } from "../../../controls/floating/dialog.ts";
import { dramaAuthoringErrorMessage } from "../error-text.ts";
import type { Overview } from "./overview.ts";
import { t } from "./texts.ts";

/** Asks before the notes are saved, and whether to keep the project as a template. */
export function openSaveDialog(overview: Overview, isLeaving: boolean, signal: AbortSignal): void {
  const { project } = overview.options;
  let withTemplate = !isLeaving;
  const discard = { answer: "discard", label: t("discard") } as const;
  const { form, answer } = openDialog<"discard" | "back" | "save">({
    title: t(isLeaving ? "saveBeforeLeaving" : "saveTitle"),
    text: t("saveText", { project: project.title }),
    signal,
    content: () => html`
      <label class="check">
        <input
          type="checkbox"
          data-drama-settlement-with-template
          .checked=${withTemplate}
          @change=${(event: Event) => {
            withTemplate = (event.target as HTMLInputElement).checked;
          }}
        />${t("withTemplate")}
      </label>
      <input
        class="input"
        name="template"
        maxlength="120"
        aria-label=${t("templateName")}
        data-drama-settlement-template-name
        value=${t("templateOf", { project: project.title })}
        ?hidden=${!withTemplate}
      />`,
    actions: [
      ...(isLeaving ? [discard] : []),
      { answer: "back", label: t("review") },
      {
        answer: "save",
        label: t(isLeaving ? "saveAndLeave" : "saveConfirm"),
        busyLabel: t("savingProject"),
        run(values) {
          const name = String(values.get("template")).trim();
          if (withTemplate && !name) return t("templateNameMissing");
          return save(overview, withTemplate ? name : undefined);
        },
      },
    ],
  });
  const dialog = form.closest("dialog")!;
  dialog.role = "alertdialog";
  const buttons = [...dialog.querySelectorAll<HTMLElement>(".actions .button")];
  if (isLeaving) buttons[0]!.dataset.dramaSettlementDiscard = "";
  buttons.at(-1)!.dataset.dramaSettlementConfirm = "";
  buttons.at(-1)!.focus();
  void answer.then((given) => {
    if (given === "discard") overview.notes.settle();
    if (given === "discard" || (given === "save" && isLeaving)) overview.leave();
  });
}

/** Resolves to the reason if it failed. */
async function save(overview: Overview, templateName: string | undefined): Promise<string | undefined> {
  try {
    const saved = await overview.save(templateName);
    overview.notice = t(saved?.template ? "savedWithTemplate" : "saved");
    overview.draw();
    return undefined;
  } catch (error) {
    return dramaAuthoringErrorMessage(error);
  }
}
