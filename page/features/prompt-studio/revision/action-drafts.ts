/*
 * Supplies the starting words for a quick action: a hint, a template for the prompt and, for some
 * actions, a reference picture or clip to ask for. Rows are stored in both languages, and
 * actionDraft picks a row by medium and key, then reduces it to the current language. The tables
 * are tried from the most specific to the most general, so an unknown key still gets a usable
 * draft.
 */
import type { MediaKind } from "../../../../shared/account/media-models.ts";
import type { ReferenceSuggestion } from "../../../../shared/media/revision/records.ts";
import type { Language } from "../../../../shared/preferences/desktop-preferences.ts";
import { currentLanguage } from "../../../texts/texts.ts";

type ReferenceRole = ReferenceSuggestion["role"];

/** What a quick action starts the user off with. */
export interface ActionDraft {
  hint: string;
  template: string;
  /**
   * Present only for actions that suggest a reference.
   */
  reference?: { role: ReferenceRole; label: string };
}

/**
 * A row in both languages. Its role and reference are set together or not at all, which row() sees
 * to.
 */
interface Row {
  hint: Record<Language, string>;
  template: Record<Language, string>;
  role?: ReferenceRole;
  reference?: Record<Language, string>;
}

/**
 * Each pair has the Chinese text first and the English second; swapped texts would still pass the
 * type check.
 */
const row = (
  hint: [string, string],
  template: [string, string],
  role?: ReferenceRole,
  label?: [string, string],
): Row => {
  const both = ([chinese, english]: [string, string]) => ({ "zh-CN": chinese, "en-US": english });
  return { hint: both(hint), template: both(template), ...(role && label && { role, reference: both(label) }) };
};

const OWN: Record<MediaKind, Readonly<Record<string, Row>>> = {
  image: {
    "replace-subject": row(
      ["描述新主体，也可以添加参考图", "Describe the new subject, or add a picture of it"],
      ["替换主体，保持当前构图与视觉风格。", "Replace the subject. Keep the composition and style."],
      "subject",
      ["添加主体参考图", "Add a picture of the subject"],
    ),
    "replace-background": row(
      ["描述新环境，也可以添加背景参考图", "Describe the new surroundings, or add a picture of them"],
      ["替换背景，保持主体与构图不变。", "Replace the background. Keep the subject and composition."],
      "background",
      ["添加背景参考图", "Add a picture of the background"],
    ),
    "adjust-composition": row(
      ["描述新的画面组织方式", "Say how the picture should be arranged"],
      ["调整构图和留白，保持主体与风格。", "Change the composition and empty space. Keep the subject and style."],
    ),
    "adjust-color": row(
      ["描述主色、强调色或色彩关系", "Name the main color, an accent or how they relate"],
      ["调整画面色彩，保持主体与构图。", "Change the colors. Keep the subject and composition."],
    ),
    "change-style": row(
      ["描述目标视觉风格，也可以添加风格参考图", "Describe the style, or add a picture in it"],
      ["替换视觉风格，保持主体与构图。", "Change the style. Keep the subject and composition."],
      "style",
      ["添加风格参考图", "Add a picture of the style"],
    ),
  },
  video: {
    "replace-subject": row(
      ["描述新角色；参考素材使用统一智能参考位", "Describe the new character, or add a reference"],
      ["替换主体，保持当前镜头节奏与视觉风格。", "Replace the subject. Keep the camera, pacing and style."],
      "smart",
      ["添加智能参考素材", "Add a reference"],
    ),
    "replace-scene": row(
      ["描述新场景；可以添加图片、视频或音频参考", "Describe the new scene, or add a picture, video or sound"],
      ["替换场景，保持主体、动作与镜头节奏。", "Replace the scene. Keep the subject, motion and pacing."],
      "smart",
      ["添加智能参考素材", "Add a reference"],
    ),
  },
};

/**
 * Used for either medium when its own table lacks the key. An entry in OWN with the same key hides
 * the one here.
 */
const SHARED: Readonly<Record<string, Row>> = {
  "adjust-camera": row(
    ["描述镜头运动与景别", "Describe the camera's movement and framing"],
    ["调整镜头运动与景别。", "Change the camera's movement and framing."],
  ),
  "adjust-pacing": row(
    ["描述动作节奏与时间分配", "Describe the rhythm and timing"],
    ["调整动作节奏与时间分配。", "Change the rhythm and timing of the action."],
  ),
  "adjust-color": row(
    ["描述主色、强调色或色彩关系", "Name the main color, an accent or how they relate"],
    ["调整整体色彩关系。", "Change how the colors relate."],
  ),
  "enhance-motion": row(
    ["描述需要强化的动作", "Name the motion that should be stronger"],
    ["强化主体动作，保持角色一致。", "Make the subject's motion stronger. Keep the character alike."],
  ),
};

const ANY_OTHER = row(
  ["补充这次调整的具体要求", "Say what exactly should change"],
  ["请根据当前 Prompt 完成这项调整。", "Make this change to the current prompt."],
);

/**
 * For example, "adjust-color" gives the image's own row for an image but the shared row for a
 * video, which has none of its own. A key in neither table gets ANY_OTHER. The language is read at
 * each call, so a draft already handed out keeps the language it was made in.
 */
export function actionDraft(mode: MediaKind, key: string): ActionDraft {
  const { hint, template, role, reference } = OWN[mode][key] ?? SHARED[key] ?? ANY_OTHER;
  const language = currentLanguage();
  return {
    hint: hint[language],
    template: template[language],
    ...(role && reference && { reference: { role, label: reference[language] } }),
  };
}
