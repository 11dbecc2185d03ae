/*
 * Leads on from a finished film in one of three ways: a form for the next episode, a form that
 * asks the AI to extend the current one, or, for the remaining intent, a jump to the current
 * episode's first shot. Both forms are drawn in the canvas's inspector and keep the typed text in
 * a variable of their own call, so it outlives a redraw but not a new opening. They refuse blank
 * text, then pass on what was typed without the blanks around it.
 */
import { html } from "lit-html";
import { defineTexts } from "../../../texts/texts.ts";
import { dramaAction } from "../look/action.ts";
import { dramaField } from "../look/canvas.ts";
import { dramaNote } from "../look/screen.ts";
import type { DramaContinuation } from "../studio/screens.ts";
import type { InnerCanvas } from "./inner-canvas.ts";
import { nextEpisodeTitle } from "./projects.ts";

const t = defineTexts({
  next: { "zh-CN": "制作下一集", "en-US": "Make the next episode" },
  nextName: { "zh-CN": "下一集名称", "en-US": "Name of the next episode" },
  nextNote: {
    "zh-CN": "沿用本项目角色与场景，原成片保留。",
    "en-US": "It uses this project's characters and scenes. The finished film is kept.",
  },
  create: { "zh-CN": "创建下一集", "en-US": "Create the next episode" },
  extend: { "zh-CN": "扩写本集", "en-US": "Extend this episode" },
  story: { "zh-CN": "续写剧情", "en-US": "How the story goes on" },
  storyHint: { "zh-CN": "接下来发生什么？", "en-US": "What happens next?" },
  extendNote: {
    "zh-CN": "保留已有 {count} 个镜头；新镜头先预览，再加入本集。",
    "en-US": "Shots kept as they are: {count}. You see the new shots before they join the episode.",
  },
  plan: { "zh-CN": "AI 续写提案", "en-US": "Ask the AI for a plan" },
});

/** The user goes on from a delivered quick film. */
export function openContinuation(canvas: InnerCanvas, intent: DramaContinuation): void {
  const { draft } = canvas;
  // The controller can still be called after the canvas has closed or while no project is open;
  // nothing happens then.
  if (canvas.closed || !draft) return;
  if (intent === "next") showNextEpisode(canvas, nextEpisodeTitle(draft));
  else if (intent === "extend") showExtension(canvas);
  else {
    // Without an open episode, or with one that has no shots, the selection stays as it is.
    const first = canvas.episode()?.shotIds[0];
    if (first !== undefined) canvas.select(first);
  }
}

function showNextEpisode(canvas: InnerCanvas, suggested: string): void {
  // The input writes here and the template reads from here, so a redraw shows what was typed and
  // not the suggestion again.
  let title = suggested;
  const create = () =>
    canvas.action(() => {
      // A title of three spaces trims to an empty string: no episode is made and the focus goes
      // back to the input.
      if (title.trim()) return canvas.newEpisode(title.trim());
      field()?.focus();
    });
  const inspector = canvas.showInspector(
    () => t("next"),
    () => html`
      ${dramaField(
        t("nextName"),
        html`<input
          class="input"
          maxlength="120"
          data-professional-next-title
          .value=${title}
          @input=${(event: InputEvent) => {
            title = (event.target as HTMLInputElement).value;
          }}
        />`,
      )}
      ${dramaNote(t("nextNote"))}
      ${dramaAction({
        label: t("create"),
        icon: "plus",
        kind: "primary",
        marks: { "data-professional-next-confirm": "", "data-once": "" },
        run: create,
      })}
    `,
  );
  // Needs the element that showInspector returns, so it can only be defined here. The button's
  // handler may name it earlier because it runs on a click, after this line.
  const field = () => inspector.querySelector("input");
  // The suggestion is selected as a whole, so typing replaces it at once.
  field()?.select();
}

function showExtension(canvas: InnerCanvas): void {
  let brief = "";
  const plan = () => {
    // The first argument says what is asked of the AI; the trimmed brief goes with it. Blank text
    // asks for nothing.
    if (brief.trim()) return canvas.rooms.authoring.reviewEpisode("plan", brief.trim());
    field()?.focus();
  };
  // Texts and form are passed as functions, so the number of shots is read when the form is drawn.
  // It is 0 if no episode is open.
  const inspector = canvas.showInspector(
    () => t("extend"),
    () => html`
      ${dramaField(
        t("story"),
        html`<textarea
          class="input"
          rows="5"
          placeholder=${t("storyHint")}
          data-professional-append-brief
          .value=${brief}
          @input=${(event: InputEvent) => {
            brief = (event.target as HTMLTextAreaElement).value;
          }}
        ></textarea>`,
      )}
      ${dramaNote(t("extendNote", { count: canvas.episode()?.shotIds.length ?? 0 }))}
      ${canvas.rooms.authoring.control({
        kind: "plan",
        name: "data-professional-append-plan",
        label: t("plan"),
        icon: "sparkles",
        look: "primary",
        run: plan,
      })}
      ${canvas.rooms.authoring.errorLine("script")} ${canvas.rooms.authoring.errorLine("plan")}
    `,
  );
  const field = () => inspector.querySelector("textarea");
  field()?.focus();
}
