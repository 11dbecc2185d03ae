export interface InputSourceRestoration {
  platform: string;
  /** Remembers the keyboard's input source. */
  capture(): void;
  restore(): void;
  scheduleRestore?(restore: () => void): void;
  /** What is pressed to reach the key field: the field, or what encloses it. */
  pointerTarget: HTMLElement;
  /** The inputs before and after the key field. */
  previousInput: HTMLElement;
  nextInput: HTMLElement;
  apiKeyInput: HTMLElement;
}

/**
 * macOS changes the keyboard to Latin letters in a password field and doesn't always change it back: whoever writes
 * Chinese would have to do so by hand. Returns the function that uninstalls it.
 */
export function installProviderApiKeyInputSourceRestoration(options: InputSourceRestoration): () => void {
  const { platform, capture, restore, pointerTarget, previousInput, nextInput, apiKeyInput } = options;
  const { scheduleRestore = (run) => void setTimeout(run, 100) } = options;
  if (platform !== "darwin") return () => {};
  const installed = new AbortController();
  const { signal } = installed;
  const captureOnTab = (shift: boolean) => (event: KeyboardEvent) => {
    if (event.key === "Tab" && event.shiftKey === shift) capture();
  };
  pointerTarget.addEventListener("pointerdown", () => capture(), { signal });
  previousInput.addEventListener("keydown", captureOnTab(false), { signal });
  nextInput.addEventListener("keydown", captureOnTab(true), { signal });
  apiKeyInput.addEventListener("blur", () => scheduleRestore(restore), { signal });
  return () => installed.abort();
}
