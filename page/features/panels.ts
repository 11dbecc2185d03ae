import type { PanelModule } from "./panel.ts";

/** The one list of the features' panels, by plugin id. Each is loaded when it is first opened. */
export const panels = {
  "plugin-cloudflare-delivery": () => import("./publishing/cloudflare/panel.ts"),
  "plugin-doz-ariz": () => import("./knowledge/panel.ts"),
  "plugin-field-sales": () => import("./agenda/panel.ts"),
  "plugin-game-ui-panel": () => import("./creative/game-ui/panel.ts"),
  "plugin-html-studio": () => import("./publishing/html-studio/panel.ts"),
  "plugin-image-to-ui": () => import("./image-to-ui/panel.ts"),
  "plugin-meeting-assistant": () => import("./meetings/panel.ts"),
  "plugin-phone-agent": async () => (await import("./not-included/panel.ts")).phoneAgent,
  "plugin-prompt-corvanta": () => import("./prompt-studio/panel.ts"),
  "plugin-social-media-source": async () => (await import("./not-included/panel.ts")).socialSource,
  "plugin-sprite-animate": () => import("./creative/sprites/panel.ts"),
  "plugin-video-corvanta": () => import("./video/panel.ts"),
  // Not an app of its own in the hub: the agenda leads to it.
  "plugin-visit-plans": () => import("./field-sales/panel.ts"),
  "plugin-voxelle": () => import("./creative/voxelle/panel.ts"),
} satisfies Record<string, () => Promise<PanelModule>>;

export type PanelId = keyof typeof panels;

/** What the panel's `mount` returns. */
export type PanelOf<Id extends PanelId> = ReturnType<Awaited<ReturnType<(typeof panels)[Id]>>["mount"]>;
