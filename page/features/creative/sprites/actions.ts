import { SPRITE_ACTIONS, type SpriteActionId } from "../../../../shared/media/panel-images.ts";

export const DEFAULT_ACTIONS: readonly SpriteActionId[] = ["walk"];

export const ACTION_PRESETS = {
  battle: ["attack", "cast", "hurt", "death"],
  movement: ["walk", "run", "jump", "idle"],
  all: SPRITE_ACTIONS.map(({ id }) => id),
  clear: [],
} as const satisfies Record<string, readonly SpriteActionId[]>;

/** One action is made at a time: the first of a list that is known. */
export const selectedAction = (ids: readonly string[]): SpriteActionId | undefined =>
  ids.flatMap((wanted) => SPRITE_ACTIONS.find(({ id }) => id === wanted)?.id ?? [])[0];
