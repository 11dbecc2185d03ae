// The menus of the window's frame; each is open as long as its flag says so. The callers draw.
import { state } from "../../state.ts";

export function closeAccountMenu(): void {
  state.accountMenuOpen = false;
}

export function closeTopbarMenu(): void {
  state.topbarMenuOpen = false;
}

export function closeThreadContextMenu(): void {
  state.threadContextMenu = { ...state.threadContextMenu, open: false };
}

export function closeProjectContextMenu(): void {
  state.projectContextMenu = { ...state.projectContextMenu, open: false };
}

export function closeFileTreeContextMenu(): void {
  state.fileTreeContextMenu = { ...state.fileTreeContextMenu, open: false };
}

export function closeAppChromeMenu(): void {
  state.appChromeMenu = { ...state.appChromeMenu, open: false };
}

export function closeSmallMenus(): void {
  closeAccountMenu();
  closeTopbarMenu();
  closeThreadContextMenu();
  closeProjectContextMenu();
  closeFileTreeContextMenu();
  closeAppChromeMenu();
}

/** Opens the menu of an entry of the file tree beside the pointer. */
export function openFileTreeContextMenu(path: string, kind: "file" | "directory", x: number, y: number): void {
  closeSmallMenus();
  state.fileTreeContextMenu = { open: true, path, kind, ...insideWindow({ width: 228, height: 108 }, x, y) };
}

/** Where a menu of a size opens, so that it ends before the window does. */
export function insideWindow({ width, height }: { width: number; height: number }, x: number, y: number) {
  const margin = 16;
  return { x: Math.min(x, innerWidth - width - margin), y: Math.min(y, innerHeight - height - margin) };
}
