// Where each kind of attention record leads, and whether the user is there already.
import type {
  TargetOf,
  TaskAttentionNavigation,
  TaskAttentionRecord,
  TaskAttentionTarget,
} from "../../../shared/attention/records.ts";
import { openPluginPanel } from "../../shell/chrome/panels/plugin-panels.ts";
import { showToast } from "../../shell/notices.ts";
import { state } from "../../shell/state.ts";
import { isApprovalOnScreen, navigateThreadApprovalAttention } from "./approval-route.ts";
import { createDramaAttentionRoute } from "./studios/drama-result-view.ts";
import { studios } from "./studios/studios.ts";
import { t } from "./texts.ts";

const PROMPT_STUDIO = "plugin-prompt-corvanta";
const IMAGE_TO_UI = "plugin-image-to-ui";

/**
 * The loader is looked up at each call, so one that is set on studios later still counts. Without
 * a loader the result is null.
 */
const dramaRoute = createDramaAttentionRoute(async (target) => (await studios.loadDramaResult?.(target)) ?? null);

/**
 * The selected id alone proves nothing, since revealPlugin sets it before the panel has opened;
 * the surface must show as well.
 */
const showsPlugin = (pluginId: string) =>
  state.activeSecondarySurface === "skills" && state.selectedPluginId === pluginId;

/**
 * Must not be true too early: the attention controller then hides the toast, and marks a newly
 * delivered result as read. A studio that isn't there yields undefined, which "=== true" turns
 * into false.
 */
export function isExactTaskAttentionTargetOpen(target: TaskAttentionTarget): boolean {
  switch (target.kind) {
    case "thread-approval":
      return isApprovalOnScreen(target);
    case "prompt-drama-result":
      // A drama result can be on screen in two places, in the route's own view or inside the
      // prompt studio.
      return dramaRoute.isExactOpen(target) || (showsPlugin(PROMPT_STUDIO) && studios.isDramaShown?.(target) === true);
    case "image-to-ui-result": {
      // A target without both ids can't be matched to one exact revision, so it never counts as
      // open.
      const namesRevision = target.documentId !== null && target.revisionId !== null;
      return namesRevision && showsPlugin(IMAGE_TO_UI) && studios.imageToUi?.isExactOpen(target) === true;
    }
    case "prompt-image-result":
      return showsPlugin(PROMPT_STUDIO) && studios.image?.isExactOpen(target) === true;
    case "prompt-video-result":
      return showsPlugin(PROMPT_STUDIO) && studios.video?.isExactOpen(target) === true;
  }
}

export function navigateTaskAttentionRoute(
  { target }: TaskAttentionNavigation,
  record?: TaskAttentionRecord,
): Promise<boolean> {
  if (target.kind === "prompt-drama-result") return dramaRoute.open(target);
  // Any other target first closes the drama view; a drama target has returned above and leaves
  // that to its route.
  dramaRoute.close();
  switch (target.kind) {
    case "thread-approval":
      return navigateThreadApprovalAttention(target);
    case "image-to-ui-result":
      return openImageToUiResult(target);
    case "prompt-image-result":
      return openImageResult(target, record);
    case "prompt-video-result":
      return openVideoResult(target, record);
  }
}

/** Returns false if the plugin has no panel. */
function revealPlugin(pluginId: string): Promise<boolean> {
  Object.assign(state, { selectedPluginId: pluginId, skillsSurfaceTab: "plugins" });
  return openPluginPanel(pluginId);
}

async function openImageToUiResult(target: TargetOf<"image-to-ui-result">): Promise<boolean> {
  // A registry that isn't loaded counts like a disabled plugin: the user gets the hint and no
  // panel opens.
  if (!state.pluginRegistry?.plugins.some(({ id, status }) => id === IMAGE_TO_UI && status === "enabled")) {
    showToast(t("enableImageToUi"));
    return false;
  }
  // The result is requested only after the panel has opened.
  return (await revealPlugin(IMAGE_TO_UI)) && (await studios.imageToUi?.open(target)) === true;
}

/** Opens first, so that a batch that is gone leaves the user where they are. */
async function openImageResult(
  target: TargetOf<"prompt-image-result">,
  record?: TaskAttentionRecord,
): Promise<boolean> {
  if (!(await studios.image?.open(target, record)) || !(await revealPlugin(PROMPT_STUDIO))) return false;
  studios.image?.reveal();
  // The user may have moved on during the waits, so success means that this very result is in view
  // now.
  return isExactTaskAttentionTargetOpen(target);
}

/**
 * Unlike for images, the panel comes first here, so a video that can't be opened leaves the user
 * in the studio with false as the result.
 */
async function openVideoResult(
  target: TargetOf<"prompt-video-result">,
  record?: TaskAttentionRecord,
): Promise<boolean> {
  if (!(await revealPlugin(PROMPT_STUDIO))) return false;
  studios.video?.reveal();
  return (await studios.video?.open(target, record)) === true && isExactTaskAttentionTargetOpen(target);
}
