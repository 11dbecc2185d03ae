// What the game-UI panel and the sprite panel order from the host.

/** The panels that order pictures, each time in a new thread. */
export type OrderingPanel = "figma_image" | "sprite_animate";

export interface PanelOrder {
  panel: OrderingPanel;
  /** Of each picture, such as "1024x1024". */
  size?: string;
  /** In milliseconds. */
  orderedAt: number;
}

export interface GameUiRequest {
  prompt: string;
  /** Chooses the form of the prompt, such as "ui-screenshot" or "game-landscape". */
  template?: string;
  size?: string;
  /** 1 to 8; an edit always makes one picture. */
  count?: number | string;
  /** Makes it an edit of this picture. */
  sourceImagePath?: string | null;
}

export const SPRITE_ACTIONS = [
  { id: "idle", label: "待机", subLabel: "Idle" },
  { id: "walk", label: "行走", subLabel: "Walk" },
  { id: "run", label: "奔跑", subLabel: "Run" },
  { id: "jump", label: "跳跃", subLabel: "Jump" },
  { id: "attack", label: "攻击", subLabel: "Attack" },
  { id: "cast", label: "施法", subLabel: "Cast" },
  { id: "hurt", label: "受击", subLabel: "Hurt" },
  { id: "death", label: "倒下", subLabel: "Death" },
  { id: "custom", label: "自定义", subLabel: "Custom" },
] as const;
export type SpriteActionId = (typeof SPRITE_ACTIONS)[number]["id"];

export interface SpriteAnimateRequest {
  sourceImagePath: string;
  /** What the user calls the picture: an uploaded one lies under another name. */
  sourceName?: string;
  /** Only the first known one is made. */
  actions: string[];
  customPrompt?: string;
  size?: string;
  workspace?: string;
}
