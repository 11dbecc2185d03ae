/*
 * Shows a form in the inspector that renames the open project and episode together. Typed text
 * stays in `names` until saving writes it to the draft, so cancelling only has to show the
 * selection again. Problems are kept in `failure`, which the view reads each time it is drawn.
 */
import { html } from "lit-html";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import { defineTexts } from "../../../texts/texts.ts";
import { dramaAction } from "../look/action.ts";
import { dramaField } from "../look/canvas.ts";
import { marked } from "../look/marks.ts";
import type { InnerCanvas } from "./inner-canvas.ts";

/**
 * The browser applies this to typing only, so a longer name that is already there appears in full.
 */
const MOST_CHARACTERS = 120;

const t = defineTexts({
  heading: { "zh-CN": "修改名称", "en-US": "Rename" },
  project: { "zh-CN": "项目名称", "en-US": "Project name" },
  episode: { "zh-CN": "剧集名称", "en-US": "Episode name" },
  missing: { "zh-CN": "请填写项目和剧集名称。", "en-US": "Give both the project and the episode a name." },
  cancel: { "zh-CN": "取消", "en-US": "Cancel" },
  save: { "zh-CN": "保存名称", "en-US": "Save names" },
});

export function showRename(canvas: InnerCanvas): void {
  const { draft } = canvas;
  const episode = canvas.episode();
  if (!draft || !episode) return;
  const names = { project: draft.title, episode: episode.title };
  let failure = "";

  const save = () =>
    canvas.action(async () => {
      const project = names.project.trim();
      const title = names.episode.trim();
      // Found anew, because the draft may have been replaced since the form was opened.
      const open = canvas.episode();
      if (!canvas.draft || !open) return;
      failure = "";
      // A name of spaces alone is empty after trimming. Nothing has been written to the draft yet.
      if (!project || !title) {
        failure = t("missing");
        return;
      }
      canvas.draft.title = project;
      open.title = title;
      canvas.changed();
      try {
        await canvas.save();
      } catch (error) {
        // Caught here so that the message appears in the form, which stays open. The draft keeps
        // the new names.
        failure = errorMessage(error);
        return;
      }
      canvas.rooms.inspector.showSelection();
    });

  // The value comes from `names`, so drawing again keeps what was typed. An Enter that only
  // confirms an input method's composition doesn't save.
  const field = (name: keyof typeof names) =>
    dramaField(
      t(name),
      html`<input
        class="input"
        maxlength=${MOST_CHARACTERS}
        .value=${names[name]}
        ${marked({ [`data-professional-${name}-name`]: "" })}
        @input=${(event: InputEvent) => {
          names[name] = (event.target as HTMLInputElement).value;
        }}
        @keydown=${(event: KeyboardEvent) => {
          if (event.key === "Enter" && !event.isComposing) void save();
        }}
      />`,
    );

  const inspector = canvas.showInspector(
    () => t("heading"),
    () => html`
      ${field("project")} ${field("episode")}
      <p class="drama-note" data-tone="danger" role="alert" data-professional-rename-error ?hidden=${!failure}>
        ${failure}
      </p>
      <div class="drama-buttons">
        ${dramaAction({
          label: t("cancel"),
          marks: { "data-professional-rename-cancel": "" },
          run: () => canvas.rooms.inspector.showSelection(),
        })}
        ${dramaAction({ label: t("save"), kind: "primary", marks: { "data-professional-rename-save": "" }, run: save })}
      </div>
    `,
  );
  // The first input is the project's name.
  inspector.querySelector("input")?.select();
}
