export type Theme = "light" | "dark";

export const currentTheme = (): Theme => (document.documentElement.dataset.theme === "light" ? "light" : "dark");

/** The map service's own style that goes with the window's theme. */
export const currentAmapMapStyle = (): string => `amap://styles/${currentTheme() === "light" ? "whitesmoke" : "dark"}`;
