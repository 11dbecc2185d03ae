// A pane's size in the page's local storage. Without it the panes still work; they only forget.

export function readStoredSize(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

export function writeStoredSize(key: string, size: string): void {
  try {
    localStorage.setItem(key, size);
  } catch {
    // As above.
  }
}
