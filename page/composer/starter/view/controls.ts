import type { ThreadStarterCategory, ThreadStarterPreset } from "../catalog/records.ts";

/** What the view lends to the templates of its buttons. */
export interface Controls {
  disabled: boolean;
  selectedId: string | null;
  /** Makes a listener that acts only while the view is active and the button is still shown. */
  click(act: (button: HTMLElement) => void): (event: Event) => void;
  /** A category's presets in this thread's order. */
  presetsOf(category: ThreadStarterCategory): ThreadStarterPreset[];
  choose(preset: ThreadStarterPreset): void;
  preview(source: Element, preset: ThreadStarterPreset): void;
  endPreview(): void;
}
