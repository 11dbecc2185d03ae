/*
 * Draws the bar at the top of the canvas from the current state of an InnerCanvas: place and save
 * state on the left, tools on the right. It keeps no state of its own, so what a button shows is
 * as fresh as the last drawing. Edits go to the canvas's rooms, while buttons that lead to another
 * screen go through canvas.handOff, which saves first and then calls the host's option with the
 * saved project and the episode id. Tools whose precondition fails are left out or disabled,
 * depending on the tool.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { toggleMenu } from "../../../controls/floating/menu.ts";
import { defineTexts } from "../../../texts/texts.ts";
import { shownClip } from "../asset-image.ts";
import { dramaAction } from "../look/action.ts";
import { dramaHead } from "../look/screen.ts";
import type { InnerCanvas } from "./inner-canvas.ts";
import { episodeLabel } from "./projects.ts";
import { showRename } from "./rename.ts";

const t = defineTexts({
  rail: { "zh-CN": "项目与剧集", "en-US": "Projects and episodes" },
  untitled: { "zh-CN": "专业制作", "en-US": "Professional" },
  newProject: { "zh-CN": "新项目", "en-US": "New project" },
  noEpisode: { "zh-CN": "暂无剧集", "en-US": "No episodes yet" },
  rename: { "zh-CN": "修改名称", "en-US": "Rename" },
  script: { "zh-CN": "本集剧本", "en-US": "Script" },
  refine: { "zh-CN": "精修分镜", "en-US": "Refine shots" },
  continuity: { "zh-CN": "连续性检查", "en-US": "Check continuity" },
  results: { "zh-CN": "查看结果", "en-US": "Results" },
  overview: { "zh-CN": "创作总览", "en-US": "Overview" },
  arrange: { "zh-CN": "整理画布", "en-US": "Tidy up the board" },
  add: { "zh-CN": "添加", "en-US": "Add" },
  shot: { "zh-CN": "镜头", "en-US": "Shot" },
  assets: { "zh-CN": "角色与素材", "en-US": "Characters and assets" },
  images: { "zh-CN": "图片画布", "en-US": "Image canvas" },
  save: { "zh-CN": "保存", "en-US": "Save" },
});

/** Where the user is, and what can be done with the open episode. */
export function canvasHead(canvas: InnerCanvas): TemplateResult {
  const { draft, options, rooms, isBusy } = canvas;
  const episode = canvas.episode();
  const hasShots = episode !== undefined && episode.shotIds.length > 0;
  // Without a project the user can still write and add, since there is no draft to contradict it.
  // A project that has no open episode is the one case that hides both buttons.
  const isWritable = !draft || episode !== undefined;
  // The label exists only with both a project and an episode. A project without episodes gives
  // undefined and falls through to "/ No episodes yet"; no project at all gives "/ New project".
  const place = `/ ${(draft && episode && episodeLabel(draft, episode)) ?? (draft ? t("noEpisode") : t("newProject"))}`;
  const railButton = dramaAction({
    label: t("rail"),
    icon: "layout-sidebar",
    iconOnly: true,
    pressed: canvas.isRailOpen,
    // Reads the flag at the click, so the toggle starts from the present state and not from the
    // one that was drawn.
    run: () => canvas.showRail(!canvas.isRailOpen),
  });

  // The results and overview buttons check both saved and id before calling the host, because
  // handOff passes undefined for whatever doesn't exist. If saving fails, handOff never reaches
  // the callback and the error goes to the status. The save button calls save directly, without
  // canvas.action, so it has to catch its own errors.
  return html`<span class="drama-pro-menu">${railButton}</span>
  ${dramaHead({
    title: draft?.title ?? t("untitled"),
    detail: [place, canvas.saveLabel()].filter(Boolean).join(" · "),
    beside: html`${episode ? iconButton("rename", "pencil", () => showRename(canvas)) : nothing}${canvas.places.scenes}`,
    tools: html`
      ${isWritable ? toolButton("script", "file-text", () => rooms.authoring.showScript()) : nothing}
      ${
        hasShots
          ? rooms.authoring.control({
              kind: "script",
              name: "data-professional-refine",
              look: "quiet",
              label: t("refine"),
              icon: "sparkles",
              run: () => rooms.authoring.showRefinement(),
            })
          : nothing
      }
      ${
        options.onCheckContinuity && episode
          ? rooms.authoring.control({
              kind: "continuity",
              name: "data-professional-continuity",
              look: "quiet",
              label: t("continuity"),
              icon: "checklist",
              // The user goes through the report shot by shot, and comes back to it. It offers a new check itself.
              run: () =>
                episode.continuityReport
                  ? rooms.authoring.showContinuity()
                  : rooms.authoring.reviewEpisode("continuity"),
            })
          : nothing
      }
      ${
        draft && episode?.shotIds.some((id) => shownClip(draft, id))
          ? dramaAction({
              label: t("results"),
              icon: "movie",
              kind: "quiet",
              marks: { "data-professional-results": "" },
              run: () => void canvas.handOff((saved, id) => saved && id && options.onResults?.(saved, id)),
            })
          : nothing
      }
      ${isWritable ? toolButton("add", "plus", (event) => openAddMenu(canvas, event)) : nothing}
      ${iconButton("arrange", "layout-grid", () => rooms.board.arrange(), isBusy || !episode)}
      ${iconButton("save", "device-floppy", () => void canvas.save().catch((error) => canvas.status(error)), !canvas.isDirty)}
      ${dramaAction({
        label: t("overview"),
        tooltip: t("overview"),
        icon: "layout-board",
        kind: "primary",
        disabled: isBusy || !hasShots,
        marks: { "data-professional-summary": "" },
        run: () => void canvas.handOff((saved, id) => saved && id && options.onSummary?.(saved, id)),
      })}
    `,
  })}`;
}

/**
 * The event is passed on because the add menu needs the button that was clicked. Typing the label
 * by the parameter of t lets the compiler refuse keys that have no text.
 */
const toolButton = (label: Parameters<typeof t>[0], icon: string, run: (event: Event) => void) =>
  dramaAction({ label: t(label), tooltip: t(label), icon, kind: "quiet", run });

const iconButton = (label: Parameters<typeof t>[0], icon: string, run: () => void, disabled = false) =>
  dramaAction({ label: t(label), icon, iconOnly: true, disabled, run });

/**
 * currentTarget is taken out in the parameter list, while the click is still being dispatched. The
 * browser resets it to null afterwards, so reading it after an await would lose the button.
 */
function openAddMenu(canvas: InnerCanvas, { currentTarget }: Event): void {
  const { onOpenAssets, onOpenImageCanvas } = canvas.options;
  toggleMenu(
    currentTarget as Element,
    [
      { label: t("shot"), icon: "ti ti-movie", choose: () => void canvas.action(() => canvas.rooms.board.addShot()) },
      {
        label: t("assets"),
        icon: "ti ti-users",
        disabled: !onOpenAssets,
        // Runs without a saved project too: the host then gets undefined for it. The image canvas
        // below needs a project and is skipped without one.
        choose: () => void canvas.handOff((saved, episodeId) => onOpenAssets?.(saved, episodeId)),
      },
      {
        label: t("images"),
        icon: "ti ti-photo",
        disabled: !onOpenImageCanvas || !canvas.draft,
        choose: () =>
          void canvas.handOff((saved, episodeId) => saved && onOpenImageCanvas?.(saved, episodeId, undefined)),
      },
    ],
    t("add"),
  );
}
