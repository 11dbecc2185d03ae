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

/** Opens the menu of an entry of the file tree beside the pointer, inside the window. */
export function openFileTreeContextMenu(
  path: string,
  kind: "file" | "directory",
  clientX: number,
  clientY: number,
): void {
  closeSmallMenus();
  const [width, height, margin] = [228, 108, 16];
  const x = Math.min(clientX, innerWidth - width - margin);
  const y = Math.min(clientY, innerHeight - height - margin);
  state.fileTreeContextMenu = { open: true, path, kind, x, y };
}
