import { html, nothing, type TemplateResult } from "lit-html";
import { toggleMenu } from "../../../controls/floating/menu.ts";
import { icon } from "../../../controls/icon.ts";
import { defineTexts } from "../../../texts/texts.ts";
import { iconAction } from "../../prompt-studio/look/task-card.ts";
import type { InnerCanvas } from "./inner-canvas.ts";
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
  const isWritable = !draft || episode !== undefined;
  const toggleRail = () => {
    canvas.isRailOpen = !canvas.isRailOpen;
    canvas.update();
  };

  return html`
    <div class="drama-pro-place">
      <span class="drama-pro-rail-toggle">
        ${iconAction({ label: t("rail"), icon: "layout-sidebar", pressed: canvas.isRailOpen, run: toggleRail })}
      </span>
      <h2 data-tooltip=${draft?.title ?? nothing}>${draft?.title ?? t("untitled")}</h2>
      <span class="drama-pro-episode">/ ${episode?.title ?? (draft ? t("noEpisode") : t("newProject"))}</span>
      ${episode ? iconAction({ label: t("rename"), icon: "pencil", run: () => showRename(canvas) }) : nothing}
    </div>
    <div class="drama-pro-tools">
      ${
        isWritable
          ? html`<button type="button" class="button small quiet" @click=${() => rooms.authoring.showScript()}>
              ${icon("file-text")}<span>${t("script")}</span>
            </button>`
          : nothing
      }
      ${
        hasShots
          ? rooms.authoring.control({
              kind: "script",
              name: "data-professional-refine",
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
              label: t("continuity"),
              icon: "list-check",
              run: () => rooms.authoring.reviewEpisode("continuity"),
            })
          : nothing
      }
      ${isWritable ? iconAction({ label: t("add"), icon: "plus", menu: true, run: (event) => openAddMenu(canvas, event) }) : nothing}
      ${iconAction({ label: t("arrange"), icon: "layout-grid", disabled: isBusy || !episode, run: () => rooms.board.arrange() })}
      ${iconAction({
        label: t("save"),
        icon: "device-floppy",
        disabled: !canvas.isDirty,
        busy: canvas.isSaving,
        run: () => void canvas.save().catch((error) => canvas.fail(error)),
      })}
      <button
        type="button"
        class="button small primary"
        data-professional-summary
        ?disabled=${isBusy || !hasShots}
        @click=${() => canvas.handOff((saved, id) => saved && id && options.onSummary?.(saved, id))}
      >
        ${t("overview")}
      </button>
    </div>
  `;
}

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
