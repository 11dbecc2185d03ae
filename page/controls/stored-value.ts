// What the page keeps in its local storage. Without storage everything still works; the page only forgets.

export function readStoredValue(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

/** Returns false if the storage is full or unavailable. */
export function writeStoredValue(key: string, value: string): boolean {
  try {
    localStorage.setItem(key, value);
    return true;
  } catch {
    return false;
  }
}

/** Returns null if nothing is stored, or if it isn't JSON. The caller checks the shape. */
export function readStoredJson(key: string): unknown {
  try {
    return JSON.parse(readStoredValue(key) ?? "null");
  } catch (error) {
    console.error(`The stored value of ${key} could not be read:`, error);
    return null;
  }
}

export function removeStoredValue(key: string): void {
  try {
    localStorage.removeItem(key);
  } catch {
    // Without storage there is nothing to remove.
  }
}

export const writeStoredJson = (key: string, value: unknown): boolean => writeStoredValue(key, JSON.stringify(value));
