import type { PanelModule } from "./panel.ts";

/** The one list of the features' panels, by plugin id. Each is loaded when it is first opened. */
export const panels: Readonly<Record<string, () => Promise<PanelModule>>> = {
  "plugin-doz-ariz": () => import("./knowledge/panel.ts"),
};
