/*
 * Defines what the assistant offers for each kind of media: its quick actions, and how many
 * references in which roles a prompt may have. An action goes by its `key` within the page, by
 * `quickAction` in a request to the host, and by a `Direction` in the knowledge base. The key ties
 * the three together, so a renamed key has to change in the profile and in the map alike.
 */
import type { MediaKind } from "../../../../shared/account/media-models.ts";
import type { Direction } from "../../../../shared/media/directions.ts";
import {
  IMAGE_REFERENCE_ROLES,
  MAX_PROMPT_CORVANTA_REFERENCE_IMAGES,
} from "../../../../shared/media/reference-limits.ts";
import type { PromptCorvantaRevisionContext, ReferenceSuggestion } from "../../../../shared/media/revision/records.ts";
import type { Language } from "../../../../shared/preferences/desktop-preferences.ts";
import { currentLanguage } from "../../../texts/texts.ts";
import type { RevisionInput } from "./collaboration.ts";

/** An adjustment that the user asks for with one click. */
export interface QuickAction {
  /**
   * Unique within one profile only: "replace-subject", "adjust-camera" and "adjust-color" stand in
   * both, so an action must be looked up together with its profile.
   */
  key: string;
  readonly label: string;
  /** What the host calls it. */
  quickAction: string;
  /** The assistant shows the primary ones as buttons and the others in a menu. */
  placement: "primary" | "more";
  /** A preserved constraint that contains one of these terms forbids the action. */
  conflicts: readonly string[];
}

export interface MediaProfile {
  actions: readonly QuickAction[];
  references: { maximum: number; roles: readonly ReferenceSuggestion["role"][] };
}

/**
 * Without `conflicts` no preserved constraint forbids the action, as with those that keep a person
 * or character alike.
 */
function action(
  placement: QuickAction["placement"],
  key: string,
  quickAction: string,
  chinese: string,
  english: string,
  conflicts: readonly string[] = [],
): QuickAction {
  const labels: Record<Language, string> = { "zh-CN": chinese, "en-US": english };
  return {
    key,
    // A getter, because the profiles are built once when the module loads, while the language is
    // asked for at each reading. Copying an action by spread would freeze its label in the
    // language of that moment.
    get label() {
      return labels[currentLanguage()];
    },
    quickAction,
    placement,
    conflicts,
  };
}

/**
 * Terms are parts of a constraint's Chinese text, not whole constraints: "保持主体不变" contains "主体"
 * and so forbids replacing the subject, for pictures and videos alike.
 */
const subject = ["主体", "人物", "角色"];
const color = ["色彩", "配色"];

export const PROMPT_CORVANTA_AI_MEDIA_PROFILES: Readonly<Record<MediaKind, MediaProfile>> = {
  image: {
    actions: [
      action("primary", "replace-subject", "change_subject", "换主体", "Subject", subject),
      action("primary", "replace-background", "change_background", "换背景", "Background", ["背景", "场景"]),
      action("primary", "adjust-composition", "adjust_composition", "调整构图", "Layout", ["构图"]),
      action("primary", "adjust-color", "adjust_color", "调整色彩", "Color", color),
      action("primary", "change-style", "change_style", "换风格", "Style", ["风格"]),
      action("more", "add-remove-element", "add_remove_element", "增加或删除元素", "Add or remove elements", ["元素"]),
      action("more", "edit-text", "edit_text", "修改画面文字", "Text in the picture", ["文字", "文本"]),
      action("more", "adjust-lighting", "adjust_lighting", "调整光线与氛围", "Light and mood", ["光线", "氛围"]),
      action("more", "adjust-camera", "adjust_camera", "调整镜头与景别", "Camera and framing", ["镜头"]),
      action("more", "adjust-material", "adjust_material", "调整材质", "Materials", ["材质"]),
      action(
        "more",
        "preserve-person-consistency",
        "preserve_person_consistency",
        "保持人物一致",
        "Keep the person alike",
      ),
      action("more", "refine-from-result", "refine_from_result", "参考当前图片继续细化", "Refine from this picture"),
    ],
    references: { maximum: MAX_PROMPT_CORVANTA_REFERENCE_IMAGES, roles: IMAGE_REFERENCE_ROLES },
  },
  video: {
    actions: [
      action("primary", "replace-subject", "change_subject", "换主体", "Subject", subject),
      action("primary", "replace-scene", "change_scene", "换场景", "Scene", ["场景", "背景"]),
      action("primary", "adjust-camera", "adjust_camera", "调整镜头", "Camera", ["镜头"]),
      action("primary", "adjust-pacing", "adjust_pacing", "调整节奏", "Pacing", ["节奏"]),
      action("primary", "adjust-color", "adjust_color", "调整色彩", "Color", color),
      action("primary", "enhance-motion", "strengthen_motion", "强化动作", "Motion", ["动作"]),
      action("more", "edit-opening", "edit_opening", "修改开场", "Opening", ["开场"]),
      action("more", "edit-ending", "edit_ending", "修改结尾", "Ending", ["结尾"]),
      action(
        "more",
        "preserve-character-consistency",
        "preserve_character_consistency",
        "保持角色一致",
        "Keep the character alike",
      ),
    ],
    references: { maximum: 1, roles: ["smart"] },
  },
};

/** What the knowledge base remembers of an action. The host calls two of them by another name than in a request. */
export const MEMORY_DIRECTIONS_BY_ACTION_KEY: ReadonlyMap<string, Direction> = new Map([
  ["replace-subject", "change_subject"],
  ["replace-background", "change_background"],
  ["replace-scene", "change_scene"],
  ["adjust-composition", "adjust_composition"],
  ["adjust-color", "adjust_color"],
  ["change-style", "change_style"],
  ["add-remove-element", "add_remove_element"],
  ["edit-text", "adjust_text"],
  ["adjust-lighting", "adjust_lighting"],
  ["adjust-camera", "adjust_camera"],
  ["adjust-material", "adjust_material"],
  ["preserve-person-consistency", "preserve_person_consistency"],
  ["refine-from-result", "refine_from_result"],
  ["adjust-pacing", "adjust_pacing"],
  ["enhance-motion", "enhance_motion"],
  ["edit-opening", "edit_opening"],
  ["edit-ending", "edit_ending"],
  ["preserve-character-consistency", "preserve_character_consistency"],
]);

/**
 * An undefined or unknown key gives undefined; so does a key that exists only in the other
 * profile, such as "replace-scene" for a picture.
 */
export const actionFor = (profile: MediaProfile, key: string | undefined): QuickAction | undefined =>
  profile.actions.find((one) => one.key === key);

/**
 * A missing role is valid, since a reference need not name one. For a video only "smart" passes.
 */
export function validReferenceRole(
  { mediaType }: Pick<PromptCorvantaRevisionContext, "mediaType">,
  role: string | undefined,
): boolean {
  // Widened to plain strings, because `includes` on the narrower type wouldn't accept an unchecked
  // `role`.
  const roles: readonly string[] = PROMPT_CORVANTA_AI_MEDIA_PROFILES[mediaType].references.roles;
  return role === undefined || roles.includes(role);
}

/**
 * Typed requests have no action key and count as "refine_prompt". So does a key that is missing
 * from the map, without any error, which is why a new action needs an entry there. For "edit-text"
 * the result is "adjust_text", though the request itself says "edit_text".
 */
export const memoryDirection = (input: RevisionInput | undefined): Direction =>
  MEMORY_DIRECTIONS_BY_ACTION_KEY.get(input?.actionKey ?? "") ?? "refine_prompt";
