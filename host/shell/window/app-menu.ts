import type { Menu, MenuItem } from "../../../desktop/desktop-runtime.ts";
import type { MenuAction } from "../../../shared/window/menu-action.ts";

const separator: MenuItem = { kind: "separator" };
const system = (...roles: string[]): MenuItem[] => roles.map((role) => ({ kind: "system", role }));

/** The application menu; its own items are carried out by the page. */
export function buildAppMenuTemplate(platform: NodeJS.Platform, send: (action: MenuAction) => void): Menu[] {
  const isMac = platform === "darwin";
  const item = (label: string, action: MenuAction, shortcut?: string): MenuItem => ({
    kind: "action",
    label,
    shortcut,
    run: () => send(action),
  });
  const settings = item("Settings...", "open-settings", ",");
  const logOut: MenuItem = { kind: "action", label: "Log Out", disabled: true, run: () => undefined };
  const ownMenu: Menu = {
    label: "Corvanta",
    items: [
      ...system("about"),
      separator,
      settings,
      separator,
      ...system("services"),
      separator,
      ...system("hide", "hide-others", "show-all"),
      separator,
      ...system("quit"),
    ],
  };
  return [
    ...(isMac ? [ownMenu] : []),
    {
      label: "File",
      items: [
        item("New Thread", "new-thread", "N"),
        item("Open Folder...", "open-folder", "O"),
        separator,
        ...(isMac
          ? [...system("close"), separator, logOut]
          : [settings, separator, logOut, { kind: "system", role: "quit", label: "Exit" } as const]),
      ],
    },
    {
      label: "Edit",
      items: [...system("undo", "redo"), separator, ...system("cut", "copy", "paste", "select-all")],
    },
    {
      label: "View",
      items: [
        item("Toggle Left Sidebar", "toggle-left-rail", "B"),
        item("Toggle Harness Rail", "toggle-harness-rail", "\\"),
        separator,
        // The system's own would lose what the page's panels haven't saved. Its forced one also helps a stuck page.
        item("Reload", "reload", "R"),
        ...system("force-reload"),
        separator,
        ...system("zoom-in", "zoom-out", "reset-zoom"),
      ],
    },
    {
      label: "Window",
      items: [
        ...system("minimize", "zoom"),
        ...(isMac ? [separator, ...system("bring-all-to-front")] : system("close")),
      ],
    },
    {
      label: "Help",
      items: [
        item("Documentation", "open-help"),
        item("Keyboard Shortcuts", "show-shortcuts"),
        item("Open Logs", "open-logs"),
        item("Recovery Center", "open-recovery"),
        separator,
        item("About Corvanta", "open-about"),
      ],
    },
  ];
}
