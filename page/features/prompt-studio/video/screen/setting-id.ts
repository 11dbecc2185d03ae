export type SettingKey = "model" | "resolution" | "duration" | "ratio";

/** Of the control of a setting. */
export const settingId = (key: SettingKey): string => `prompt-corvanta-video-${key}`;
