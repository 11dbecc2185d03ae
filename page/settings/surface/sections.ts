/*
 * Lists the settings' tabs by group, in the order they are drawn, as plain data that
 * createSettingsView filters and turns into buttons.
 */
import type { SettingsSection } from "../../shell/state/chrome.ts";

export interface SettingsTab {
  /** "help" opens the documentation instead of a section. */
  target: SettingsSection | "help";
  icon: string;
  /** Shown only in a development profile. */
  forDevelopers?: true;
}

/**
 * Each name and target is also part of a text key, as in "group.run" or "tab.models", so a new
 * entry needs its text in texts.ts.
 */
export const settingsGroups: readonly { name: "run" | "general" | "advanced"; tabs: readonly SettingsTab[] }[] = [
  {
    name: "run",
    tabs: [
      { target: "getting-started", icon: "ti ti-flag" },
      { target: "models", icon: "ti ti-user-circle" },
      { target: "runtime", icon: "ti ti-activity", forDevelopers: true },
    ],
  },
  {
    name: "general",
    tabs: [
      { target: "appearance", icon: "ti ti-palette" },
      { target: "command-permissions", icon: "ti ti-shield-lock" },
      { target: "update", icon: "ti ti-download" },
      { target: "logs", icon: "ti ti-stethoscope" },
      { target: "help", icon: "ti ti-help-circle" },
      { target: "websearch", icon: "ti ti-world-search", forDevelopers: true },
    ],
  },
  { name: "advanced", tabs: [{ target: "developer", icon: "ti ti-tool", forDevelopers: true }] },
];
