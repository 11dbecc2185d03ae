// The direction of an adjustment that the user asks the knowledge base to remember.
import type { RevisionTargetSelector } from "../session/queue/submission.ts";

/**
 * The keys are the values that a request carries, so renaming one changes what requests must send,
 * while a label can be reworded freely.
 */
export const DIRECTION_LABELS = {
  change_subject: "更换主体",
  change_background: "更换背景",
  change_scene: "更换场景",
  adjust_composition: "调整构图",
  adjust_color: "调整色彩",
  change_style: "更换风格",
  add_remove_element: "增删元素",
  adjust_text: "调整文字",
  adjust_lighting: "调整光线",
  adjust_camera: "调整镜头",
  adjust_material: "调整材质",
  preserve_person_consistency: "保持人物一致",
  refine_from_result: "基于结果细化",
  adjust_pacing: "调整节奏",
  enhance_motion: "增强动态",
  edit_opening: "修改开头",
  edit_ending: "修改结尾",
  preserve_character_consistency: "保持角色一致",
  refine_prompt: "细化提示词",
} as const;
export type Direction = keyof typeof DIRECTION_LABELS;

export interface MemoryRequest {
  intent: "remember_this_direction";
  /**
   * The literal type rules out `false`, so an unconfirmed request doesn't compile; data parsed at
   * runtime still needs its own check.
   */
  confirmed: true;
  direction: Direction;
}

/**
 * Intersected, so one flat object carries the direction, the selector's fields and the session.
 */
export type PromptCorvantaRememberDirectionRequest = MemoryRequest & RevisionTargetSelector & { sessionId: string };
