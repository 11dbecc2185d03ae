export interface FieldEditorOptions {
  /** Has to be in the page. The editor moves it into a frame of its own, and `destroy` puts it back. */
  textarea: HTMLTextAreaElement;
  notify?(message: string): void;
  /** The user chose a field that stands for a reference, such as "reference_image". */
  onReference?(semanticKey: string): void;
  /** The user chose a field that stands for a setting: "ratio", "model", "resolution" or "duration". */
  onSetting?(semanticKey: string): void;
}

export interface PromptFieldEditor {
  /** Call it after changing the text, or whether it can be edited. */
  update(): void;
  destroy(): void;
}

export function mountPromptCorvantaPromptEditor(_options: FieldEditorOptions): PromptFieldEditor {
  console.warn("The fields of a prompt aren't marked yet.");
  return { update() {}, destroy() {} };
}
